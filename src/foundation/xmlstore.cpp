/*
 * Keeps a tree of tagged values in memory, writes it as indented text and builds it again from
 * such text. Copying, destroying, writing and reading a tree each work with a list of open stores
 * in place of recursion. The searches deliver a child together with its position, and the removals
 * of single children pass both on to RemoveAt. Saving ends in Value, which appends to a text;
 * loading goes through LoadAll and LoadCont to LoadLines, which takes its lines from a text or a
 * file and hangs each new store into the innermost open container.
 */
#include "foundation/xmlstore.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <string_view>

#include "foundation/list.h"

namespace {

constexpr std::size_t kLongestLine = 1021;
// The arrays of sides in AddRect, GetRect and UpdateRectTBLR follow this order; change them
// together.
constexpr const char* kSides[] = {"top", "bottom", "left", "right"};

// A null tag matches any child, which is how the searches work without a tag.
bool HasTag(const zqXmlStore& store, const char* tag) { return !tag || std::strcmp(store.Tag(), tag) == 0; }

template <class T>
void Put(T* out, T value) {
  if (out) *out = value;
}

}  // namespace

// ---- Values -------------------------------------------------------------------------------------------

// A tree may be as deep as the text that it was read from, so nothing here walks it by calling itself.
void zqXmlStore::Become(Data value) {
  // After the swap the parameter holds the old data, and the store already has its new value while
  // the old children are taken apart.
  m_value.swap(value);
  zqXmlCont* kids = std::get_if<zqXmlCont>(&value);
  if (!kids) return;
  zqXmlCont doomed = std::move(*kids);
  while (!doomed.empty()) {
    const std::unique_ptr<zqXmlStore> last = std::move(doomed.back());
    doomed.pop_back();
    // The grandchildren move to the list before their parent dies, so its destructor finds an
    // empty container and goes no deeper.
    if (zqXmlCont* more = last->Kids()) {
      std::move(more->begin(), more->end(), std::back_inserter(doomed));
      more->clear();
    }
  }
}

// Become takes the children apart one by one, so a deep tree does not exhaust the stack here.
zqXmlStore::~zqXmlStore() { Become(std::monostate()); }

zqXmlStore::zqXmlStore(const char* tag, zqXmlType type) : zqXmlStore(tag) {
  switch (type) {
    case zqXmlNull:
      break;
    case zqXmlBool:
      m_value = false;
      break;
    case zqXmlInt:
      // The exact type of the value picks the alternative of the variant, and Type() is nothing
      // but the index of that alternative. The enum and the variant must therefore keep the same
      // order.
      m_value = std::int32_t{0};
      break;
    case zqXmlReal:
      m_value = 0.0;
      break;
    case zqXmlString:
      m_value = std::string();
      break;
    case zqXmlContainer:
      m_value = zqXmlCont();
      break;
  }
}

zqXmlStore::zqXmlStore(const zqXmlStore& other) {
  // Pairs of a source and the store that is to become its copy. The pointers stay good while the
  // vectors of children grow, because each child lies in its own allocation.
  std::vector<std::pair<const zqXmlStore*, zqXmlStore*>> open{{&other, this}};
  while (!open.empty()) {
    const auto [from, to] = open.back();
    open.pop_back();
    to->m_tag = from->m_tag;
    if (from->Type() == zqXmlString) to->SetString(from->String());
    if (from->Type() == zqXmlBool) to->SetBool(from->Boolean());
    if (from->Type() == zqXmlInt) to->SetInt(from->Int());
    if (from->Type() == zqXmlReal) to->SetReal(from->Real());
    if (from->Type() != zqXmlContainer) continue;
    zqXmlCont& copies = to->m_value.emplace<zqXmlCont>();
    for (const auto& child : from->Items()) {
      // The empty copy takes its place among its siblings at once and is filled when its pair
      // comes up, so the order of the children does not depend on the order of the work.
      copies.push_back(std::make_unique<zqXmlStore>());
      open.emplace_back(child.get(), copies.back().get());
    }
  }
}

zqXmlStore& zqXmlStore::operator=(const zqXmlStore& other) {
  zqXmlStore copy(other);  // other may lie below this store
  // The old tag and value leave with the local copy at the end, when the new ones are already in
  // place.
  m_tag.swap(copy.m_tag);
  m_value.swap(copy.m_value);
  return *this;
}

// The pointer leads into the store and holds only until the value changes or the store goes.
const char* zqXmlStore::String() const {
  const std::string* v = std::get_if<std::string>(&m_value);
  return v ? v->c_str() : "";
}

bool zqXmlStore::SetString(const char* v) {
  // The new string is complete before the old value goes, so v may point into this store's own
  // string. Null counts as an empty string.
  Become(std::string(v ? v : ""));
  return true;
}

bool zqXmlStore::SetContain(const zqXmlCont& v) {
  // All copies are made before the old children go, so v may be this store's own list or one below
  // it.
  zqXmlCont copies;
  for (const auto& child : v) copies.push_back(std::make_unique<zqXmlStore>(*child));
  Become(std::move(copies));
  return true;
}

void zqXmlStore::FreeData(bool release) {
  // Numbers, truth values and null have nothing to free and stay as they are.
  if (Type() == zqXmlString) m_value = std::string();
  zqXmlCont* kids = Kids();
  if (!kids) return;
  if (!release)
    for (auto& child : *kids) static_cast<void>(child.release());
  Become(zqXmlCont());
}

// ---- Children -----------------------------------------------------------------------------------------

bool zqXmlStore::Add(std::unique_ptr<zqXmlStore> child) {
  // The child came by value, so one that is refused is destroyed on return.
  if (!child || !Kids()) return false;
  Kids()->push_back(std::move(child));
  return true;
}

bool zqXmlStore::Add(zqXmlCont children) {
  if (!Kids()) return false;
  std::move(children.begin(), children.end(), std::back_inserter(*Kids()));
  return true;
}

bool zqXmlStore::AddAfterIndx(std::uint32_t pos, std::unique_ptr<zqXmlStore> child) {
  // pos must name an existing child, so nothing can be put in front of the first one or into an
  // empty container. The test also covers stores of other types, whose Items() is empty, before
  // Kids() is used. With three children and pos 0, the new one lands at position 1.
  if (!child || pos >= Items().size()) return false;
  Kids()->insert(Kids()->begin() + pos + 1, std::move(child));
  return true;
}

const zqXmlCont& zqXmlStore::Items() const {
  // One empty list shared by all stores that are no containers, so that callers can loop without
  // asking for the type.
  static const zqXmlCont none;
  const zqXmlCont* kids = std::get_if<zqXmlCont>(&m_value);
  return kids ? *kids : none;
}

std::int32_t zqXmlStore::Size(const char* tag) const {
  return static_cast<std::int32_t>(
      std::count_if(Items().begin(), Items().end(), [=](const auto& child) { return HasTag(*child, tag); }));
}

zqXmlStore* zqXmlStore::Item(std::uint32_t n, const char* tag, std::uint32_t* pos) const {
  Put(pos, 0u);
  if (n == 0) return nullptr;
  const zqXmlCont& items = Items();
  for (std::size_t i = 0; i < items.size(); ++i) {
    // Only a matching child lowers n, and the one that brings it to 0 is the answer. For the
    // second "a" among a, b, a, n goes from 2 to 1 at the first child, stays at the next and
    // reaches 0 at position 2.
    if (!HasTag(*items[i], tag) || --n) continue;
    Put(pos, static_cast<std::uint32_t>(i));
    return items[i].get();
  }
  return nullptr;
}

zqXmlStore* zqXmlStore::NthItemAfter(std::uint32_t after, std::uint32_t n, const char* tag,
                                     std::uint32_t* pos) const {
  Put(pos, 0u);
  const zqXmlCont& items = Items();
  // At least n children must follow position after, whatever their tags. The sum is taken in 64
  // bits so that it cannot wrap: with five children and after 2, n may be 1 or 2, but 3 gives 5
  // and ends here.
  if (n == 0 || std::uint64_t{after} + n >= items.size()) return nullptr;
  for (std::size_t i = std::size_t{after} + 1; i < items.size(); ++i) {
    if (!HasTag(*items[i], tag) || --n) continue;
    Put(pos, static_cast<std::uint32_t>(i));
    return items[i].get();
  }
  return nullptr;
}

zqXmlStore* zqXmlStore::LastItem(const char* tag, std::uint32_t* pos) const {
  Put(pos, 0u);
  const zqXmlCont& items = Items();
  // Testing before the decrement lets the unsigned index reach 0 without wrapping, and an empty
  // list skips the loop.
  for (std::size_t i = items.size(); i-- > 0;) {
    if (!HasTag(*items[i], tag)) continue;
    Put(pos, static_cast<std::uint32_t>(i));
    return items[i].get();
  }
  return nullptr;
}

// Takes the outcome of a search on this same store. pos is 0 after a failed search too, so only
// found tells whether there is something to remove; if there is, the store must be a container.
bool zqXmlStore::RemoveAt(const zqXmlStore* found, std::uint32_t pos, bool release) {
  if (!found) return false;
  const auto child = Kids()->begin() + pos;
  // Letting go before the erase leaves an empty pointer in the list, so the erase destroys
  // nothing.
  if (!release) static_cast<void>(child->release());
  Kids()->erase(child);
  return true;
}

bool zqXmlStore::RemoveItem(std::uint32_t n, const char* tag, bool release) {
  std::uint32_t pos;
  // The search stands in a statement of its own because it fills pos, and the order in which
  // arguments are evaluated is not fixed.
  const zqXmlStore* found = Item(n, tag, &pos);
  return RemoveAt(found, pos, release);
}

bool zqXmlStore::RemoveNthItemAfter(std::uint32_t after, std::uint32_t n, const char* tag, bool release) {
  std::uint32_t pos;
  const zqXmlStore* found = NthItemAfter(after, n, tag, &pos);
  return RemoveAt(found, pos, release);
}

bool zqXmlStore::RemoveLastItem(const char* tag, bool release) {
  std::uint32_t pos;
  const zqXmlStore* found = LastItem(tag, &pos);
  return RemoveAt(found, pos, release);
}

template <class Gone>
static std::int32_t RemoveIf(zqXmlCont* kids, Gone gone, bool release) {
  if (!kids) return 0;
  std::erase_if(*kids, [&](std::unique_ptr<zqXmlStore>& child) {
    if (!gone(*child)) return false;
    if (!release) static_cast<void>(child.release());
    return true;
  });
  // The number of children that stay, not of those removed.
  return static_cast<std::int32_t>(kids->size());
}

std::int32_t zqXmlStore::RemoveItems(const char* tag, bool release) {
  if (tag)
    return RemoveIf(
        Kids(), [=](const zqXmlStore& child) { return HasTag(child, tag); }, release);
  // Counted first, since nothing is left to count afterwards.
  const std::int32_t count = Size();
  // Without this test FreeData would empty a string as well.
  if (Kids()) FreeData(release);
  return count;
}

// Looks at the direct children in a single pass: a container that holds only empty containers
// stays.
std::int32_t zqXmlStore::CompactIt(bool release) {
  return RemoveIf(
      Kids(), [](const zqXmlStore& child) { return child.Type() == zqXmlContainer && child.Items().empty(); },
      release);
}

// ---- Rectangles and layout ----------------------------------------------------------------------------

zqXmlStore* zqXmlStore::AddRect(const zqRect& r) {
  auto rect = std::make_unique<zqXmlStore>("rect", zqXmlContainer);
  const std::int32_t values[] = {r.top, r.bottom, r.left, r.right};
  for (int i = 0; i < 4; ++i) rect->Add(std::make_unique<zqXmlStore>(kSides[i], values[i]));
  // The address is taken before the ownership moves on; it is returned only if this store is a
  // container and took the child.
  zqXmlStore* added = rect.get();
  return Add(std::move(rect)) ? added : nullptr;
}

bool zqXmlStore::GetRect(zqRect& r) const {
  // Exactly four children, with each side found among them, means that no side is missing or
  // doubled; their order does not matter. On failure r may already hold some of the sides.
  if (!IsRect() || Size() != 4) return false;
  std::int32_t* const values[] = {&r.top, &r.bottom, &r.left, &r.right};
  for (int i = 0; i < 4; ++i) {
    const zqXmlStore* side = Item(1, kSides[i]);
    if (!side || side->Type() != zqXmlInt) return false;
    *values[i] = side->Int();
  }
  return true;
}

bool zqXmlStore::UpdateRectTBLR(const std::int32_t* top, const std::int32_t* bottom, const std::int32_t* left,
                                const std::int32_t* right) {
  if (!IsRect() || Size() != 4) return false;
  const std::int32_t* const values[] = {top, bottom, left, right};
  for (int i = 0; i < 4; ++i) {
    // A null pointer leaves its side as it is. When a later side is missing or no integer, the
    // earlier ones have already been changed.
    if (!values[i]) continue;
    zqXmlStore* side = Item(1, kSides[i]);
    if (!side || side->Type() != zqXmlInt) return false;
    side->SetInt(*values[i]);
  }
  return true;
}

zqXmlStore* zqXmlStore::LocateTagInXmlTree(const char* tag, bool create) {
  const std::string_view wanted = tag ? tag : "";
  if (wanted != "headerPattern" && wanted != "footerPattern" && wanted != "separatorSet") return nullptr;
  zqXmlStore* layout = Item(1, "layout");
  // Add appends, so the new child is the last one. If this store takes no children, layout stays
  // null.
  if (!layout && create && Add(std::make_unique<zqXmlStore>("layout", zqXmlContainer))) layout = LastItem();
  return layout;
}

// ---- Writing ------------------------------------------------------------------------------------------

// Thirteen decimals, rounded, without the zeros at the end; independent of the locale.
static void AppendReal(zqTmpStr<char>& out, double v) {
  // Infinity and NaN have no digits to write and become 0.
  if (!std::isfinite(v)) v = 0;
  if (v < 0) {
    out += '-';
    v = -v;
  }
  double whole;
  // Half a unit of the thirteenth decimal is added first, so that cutting off after thirteen
  // digits rounds.
  double rest = std::modf(v + 5e-14, &whole);
  // The largest double has 309 digits before the point.
  char digits[320];
  std::snprintf(digits, sizeof digits, "%.0f", whole);
  out += digits;
  // The point is written even when no decimals follow: 2.0 becomes "2.", which SetFromText reads
  // back as a real and not as an integer.
  out += '.';
  std::string decimals;
  for (int i = 0; i < 13; ++i) {
    rest = std::modf(rest * 10, &whole);
    decimals += static_cast<char>('0' + static_cast<int>(whole));
  }
  // If all decimals are zeros the search fails, and npos + 1 is 0, which erases the whole string.
  decimals.erase(decimals.find_last_not_of('0') + 1);
  out += decimals.c_str();
}

void zqXmlStore::Value(zqTmpStr<char>& out, std::uint32_t step, std::uint32_t depth, bool compactRect) const {
  // A container whose opening line is written, and the index of its next child.
  struct Open {
    const zqXmlStore* store;
    std::size_t next;
  };
  std::vector<Open> open;
  // The open containers give the level: with step 4, depth 1 and one container open, a line starts
  // with 8 blanks.
  const auto pad = [&] { out += std::string((depth + open.size()) * step, ' ').c_str(); };
  const auto tag = [&](const zqXmlStore& store, const char* begin, const char* end) {
    ((out += begin) += store.Tag()) += end;
  };
  // Writes a line, and opens a container whose children follow.
  const auto write = [&](const zqXmlStore& store) {
    pad();
    zqRect r;
    // A "rect" that does not have four integer sides falls through to the ordinary form.
    if (compactRect && store.GetRect(r)) {
      ((out += "<rect> (t:b, l:r)=(") += r.top) += ":";
      ((((out += r.bottom) += ", ") += r.left) += ":") += r.right;
      out += ") </rect>\n";
      return;
    }
    tag(store, "<", ">");
    switch (store.Type()) {
      case zqXmlNull:
        break;
      case zqXmlBool:
        out += store.Boolean() ? "true" : "false";
        break;
      case zqXmlInt:
        out += store.Int();
        break;
      case zqXmlReal:
        AppendReal(out, store.Real());
        break;
      case zqXmlString:
        out += store.String();
        break;
      case zqXmlContainer:
        out += "\n";
        // The closing line is left to the loop below, once the children are written.
        open.push_back({&store, 0});
        return;
    }
    tag(store, "</", ">\n");
  };
  write(*this);
  while (!open.empty()) {
    Open& last = open.back();
    if (last.next < last.store->Items().size()) {
      // The index moves on before the call, because write may add to open and so invalidate last.
      write(*last.store->Items()[last.next++]);
    } else {
      const zqXmlStore& store = *last.store;
      // Taken off before the padding, so that the closing line stands as far in as the opening
      // one.
      open.pop_back();
      pad();
      tag(store, "</", ">\n");
    }
  }
}

bool zqXmlStore::Save(zqTmpStr<char>& out, std::uint32_t n, const zqXmlStore* const* stores,
                      std::uint32_t step, std::uint32_t depth, bool compactRect) {
  // Value only appends, so the earlier content has to go first; the stores then follow one another
  // as several trees.
  out.Clear();
  for (std::uint32_t i = 0; i < n; ++i) stores[i]->Value(out, step, depth, compactRect);
  return true;
}

bool zqXmlStore::SaveToFile(std::FILE* f, std::uint32_t n, const zqXmlStore* const* stores,
                            std::uint32_t step, std::uint32_t depth) {
  if (!f) return false;
  zqTmpStr<char> text;
  Save(text, n, stores, step, depth, false);
  return std::fputs(text, f) >= 0;
}

bool zqXmlStore::SaveToFile(const char* path, std::uint32_t n, const zqXmlStore* const* stores,
                            std::uint32_t step, std::uint32_t depth) {
  std::FILE* f = path ? std::fopen(path, "w") : nullptr;
  if (!f) return false;
  const bool written = SaveToFile(f, n, stores, step, depth);
  // The file is closed even after a failed write, and the closing counts too, since buffered text
  // may only then reach the disk.
  return std::fclose(f) == 0 && written;
}

// ---- Reading ------------------------------------------------------------------------------------------

namespace {

/// Walks along one line. Every step answers whether the line went on as expected.
class LineReader {
 public:
  explicit LineReader(std::string_view line) : m_rest(line) {}

  // In a line of nothing but blanks the search gives npos, which the minimum turns into the whole
  // rest.
  void SkipBlanks() { m_rest.remove_prefix(std::min(m_rest.find_first_not_of(" \t"), m_rest.size())); }
  // Needs the line feed itself, so a line that was cut short is never at its end.
  bool AtEnd() const { return m_rest == "\n"; }
  bool Skip(char c) {
    if (m_rest.empty() || m_rest[0] != c) return false;
    m_rest.remove_prefix(1);
    SkipBlanks();
    return true;
  }
  /// What comes before the next c, which is passed together with the blanks behind it.
  bool Take(char c, std::string_view& text) {
    const std::size_t at = m_rest.find(c);
    if (at == std::string_view::npos) return false;
    text = m_rest.substr(0, at);
    m_rest.remove_prefix(at + 1);
    SkipBlanks();
    return true;
  }
  // Cuts blanks only at the end; those in front were passed by the step before. A text of blanks
  // becomes empty.
  static std::string_view Trimmed(std::string_view text) {
    return text.substr(0, text.find_last_not_of(" \t") + 1);
  }

 private:
  std::string_view m_rest;
};

// Finds the type from the look of the text. Nothing at all leaves the store null, as it was
// created; otherwise truth values are tried first, then numbers, and the rest is a string.
void SetFromText(zqXmlStore& store, std::string_view text) {
  if (text.empty()) return;
  if (text == "true" || text == "false") return store.SetBool(text == "true");
  text = LineReader::Trimmed(text);
  // There is a first character: Take passed the blanks in front, so a text that is not empty
  // begins with something else.
  const bool negative = text[0] == '-';
  const std::string_view digits = text.substr(negative);
  // Without a point this is the length of the digits, which leaves the decimals empty and marks an
  // integer further down.
  const std::size_t point = std::min(digits.find('.'), digits.size());
  const std::string_view decimals = digits.substr(std::min(point + 1, digits.size()));
  constexpr const char* kDigits = "0123456789";
  // Only digits may stand on either side of the first point, so "1.2.3", "1e5" and "+7" become
  // strings.
  if (digits.substr(0, point).find_first_not_of(kDigits) != std::string_view::npos ||
      decimals.find_first_not_of(kDigits) != std::string_view::npos) {
    store.SetString(std::string(text).c_str());
    return;
  }
  const char* end = text.data() + text.size();
  if (point < digits.size()) {
    double v = 0;
    // Out of range is a number with too many digits before the point, or too many zeros behind it.
    const bool large = digits.substr(0, point).find_first_not_of('0') != std::string_view::npos;
    if (std::from_chars(text.data(), end, v).ec == std::errc::result_out_of_range)
      v = !large ? 0 : negative ? std::numeric_limits<double>::lowest() : std::numeric_limits<double>::max();
    store.SetReal(v);
  } else {
    std::int32_t v = 0;
    // from_chars leaves v alone when the number does not fit, so the nearest limit is set here:
    // 3000000000 becomes 2147483647.
    if (std::from_chars(text.data(), end, v).ec == std::errc::result_out_of_range)
      v = negative ? INT32_MIN : INT32_MAX;
    store.SetInt(v);
  }
}

}  // namespace

template <class NextLine>
bool zqXmlStore::LoadLines(NextLine next, zqXmlStore& parent) {
  // The containers still open, the innermost last. The parent lies at the bottom, so its own
  // closing line ends the reading.
  std::vector<zqXmlStore*> open{&parent};
  for (std::string_view text; next(text);) {
    LineReader line(text);
    line.SkipBlanks();
    if (line.AtEnd()) continue;
    std::string_view before, name, value, closing;
    if (!line.Take('<', before)) return false;
    const bool closes = line.Skip('/');
    if (!line.Take('>', name)) return false;
    name = LineReader::Trimmed(name);
    if (closes) {
      // Only the innermost container can be closed, and nothing may follow on the line.
      if (!line.AtEnd() || name != open.back()->m_tag) return false;
      open.pop_back();
      // The parent is closed; the lines behind it are left unread for the caller.
      if (open.empty()) return true;
      continue;
    }
    // A tag alone on its line opens a container; "<a></a>" on one line is a null value.
    const bool container = line.AtEnd();
    auto child =
        std::make_unique<zqXmlStore>(std::string(name).c_str(), container ? zqXmlContainer : zqXmlNull);
    if (!container) {
      if (!line.Take('<', value) || !line.Skip('/') || !line.Take('>', closing)) return false;
      if (!line.AtEnd() || LineReader::Trimmed(closing) != name) return false;
      SetFromText(*child, value);
    }
    // The address is kept because the ownership moves into the parent, and a container must still
    // be opened for the lines that follow.
    zqXmlStore* added = child.get();
    if (!open.back()->Add(std::move(child))) return false;
    if (container) open.push_back(added);
  }
  // The input may end while containers are open; what was read counts as sound.
  return true;
}

bool zqXmlStore::LoadCont(zqTmpStr<char>& text, zqXmlStore& parent) {
  const std::string_view all(text, static_cast<std::size_t>(text.length()));
  std::size_t read = 0;
  const auto next = [&](std::string_view& line) {
    const std::size_t end = all.find('\n', read);
    // A line without its end, or one that is too long, is not consumed and stays in the text.
    if (end == std::string_view::npos || end - read > kLongestLine) return false;
    line = all.substr(read, end + 1 - read);
    read = end + 1;
    return true;
  };
  const bool sound = LoadLines(next, parent);
  // The lines are views into the text, so it may be shortened only after LoadLines is done. A
  // malformed line that stopped the reading is taken out as well.
  text.StripLeadingCharacters(static_cast<std::int32_t>(read));
  return sound;
}

bool zqXmlStore::LoadCont(std::FILE* f, zqXmlStore& parent) {
  char buffer[kLongestLine + 3];
  return LoadLines(
      [&](std::string_view& line) {
        if (!std::fgets(buffer, sizeof buffer, f)) return false;
        // The view holds until the next call overwrites the buffer; LoadLines copies what it
        // keeps.
        line = buffer;
        return true;
      },
      parent);
}

template <class Source>
std::int32_t zqXmlStore::LoadAll(Source& source, zqXmlCont& stores) {
  // Reading goes into a container of its own, so that the values read before an error are dropped
  // with it and stores stays empty.
  zqXmlStore root("", zqXmlContainer);
  stores.clear();
  if (LoadCont(source, root)) stores.swap(*root.Kids());
  return static_cast<std::int32_t>(stores.size());
}

std::int32_t zqXmlStore::Load(zqTmpStr<char>& text, zqXmlCont& stores) { return LoadAll(text, stores); }

std::int32_t zqXmlStore::LoadFromFile(std::FILE* f, zqXmlCont& stores) {
  stores.clear();
  return f ? LoadAll(f, stores) : 0;
}

std::int32_t zqXmlStore::LoadFromFile(const char* path, zqXmlCont& stores) {
  std::FILE* f = path ? std::fopen(path, "r") : nullptr;
  const std::int32_t count = LoadFromFile(f, stores);
  if (f) std::fclose(f);
  return count;
}

bool zqXmlStore::GetXmlTreeFromKeeperList(const zqList* list, std::unique_ptr<zqXmlStore>* tree,
                                          zqTmpStr<char>** text) {
  // The type is spelled out because it cannot be deduced from nullptr.
  Put<zqTmpStr<char>*>(text, nullptr);
  tree->reset();
  if (!list || !list->Head()) return false;
  auto* kept = static_cast<zqTmpStr<char>*>(list->Head()->Private());
  // The caller gets the list's own text, not a copy, and does so even if the reading below fails.
  Put(text, kept);
  if (!kept) return true;
  // Load takes the lines it reads out of its text, so it works on a copy and the list keeps its
  // own.
  zqTmpStr<char> copy(*kept);
  zqXmlCont stores;
  if (Load(copy, stores) > 1) return false;
  if (!stores.empty()) *tree = std::move(stores.front());
  return true;
}
