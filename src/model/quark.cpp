/*
 * Keeps the tree of quarks linked and walks it, and fills in the text, byte and path data of the
 * kinds. Linking ends in InsertBefore, InsertAfter or the empty case of Append, which first call
 * Remove on the quark, so that it hangs in one place only and the kid counts stay right. Forward
 * searches run through Below, which needs no recursion. Lines and containers store no text: they
 * collect it from the runs below them at each call.
 */
#include "model/quark.h"

namespace {

/// Steps through all quarks below a root, a quark before its kids.
template <class Quark>
class Below {
 public:
  explicit Below(Quark* root, int32_t depth = -1) : m_root(root), m_at(root), m_depth(depth) {}

  // Goes down first, else to the next sibling, climbing until there is one. Depth 0 never
  // descends, and -1 never equals the level, so it sets no limit. The climb stops at the root,
  // whose siblings are not visited; after null another call would start over.
  Quark* Next() {
    if (m_level != m_depth && m_at->m_firstKid != nullptr) {
      ++m_level;
      return m_at = m_at->m_firstKid;
    }
    for (; m_at != m_root; m_at = m_at->m_parent, --m_level) {
      if (m_at->m_next != nullptr) return m_at = m_at->m_next;
    }
    return nullptr;
  }

 private:
  Quark* m_root;
  Quark* m_at;
  int32_t m_depth;
  int32_t m_level = 0;
};

// Only text runs have text of their own, so a line or a container is the texts of all runs below it.
template <class Text>
void AppendKids(const zqCSQ& quark, Text append) {
  Below walk(&quark);
  while (const zqCSQ* below = walk.Next()) {
    // A line passed on as well would add its runs a second time.
    if (below->m_type & zqTypeTextRun) append(*below);
  }
}
void AppendKidsText(const zqCSQ& quark, zqTmpStr<char>& text) {
  AppendKids(quark, [&](const zqCSQ& run) { run.AppendTextString(text); });
}
void AppendKidsText(const zqCSQ& quark, zqTmpStr<wchar_t>& text) {
  AppendKids(quark, [&](const zqCSQ& run) { run.AppendUnicodeString(text); });
}

}  // namespace

zqCSQ::zqCSQ(zqCSOType type) : m_type(type) {}
zqCSQ::zqCSQ(const zqCSQ& other) : zqSubClass(), zqScratchMarks(), m_type(other.m_type) { *this = other; }

zqCSQ::~zqCSQ() {
  // The whole subtree is freed here, however deep it is: each quark's kids join this one's before it goes.
  while (zqCSQ* kid = m_firstKid) {
    while (kid->m_lastKid != nullptr) kid->InsertAfter(kid->m_lastKid);
    // Taking the last kid first keeps the order: kids 1, 2, 3 end up behind this one as 1, 2, 3.
    // It is childless by now, so its destructor goes no deeper, and its Remove moves m_firstKid on
    // for the loop.
    delete kid;
  }
  Remove();
}

zqCSQ& zqCSQ::operator=(const zqCSQ& other) {
  // Self-assignment would delete the quark's own kids.
  if (&other == this) return *this;
  while (m_firstKid != nullptr) delete m_firstKid;
  Remove();
  m_type = other.m_type;
  m_rect = other.m_rect;
  m_fillColor = other.m_fillColor;
  m_strokeColor = other.m_strokeColor;
  m_orientation = other.m_orientation;
  m_writingMode = other.m_writingMode;
  m_glyphTypes = other.m_glyphTypes;
  return *this;
}

// --- The tree

void zqCSQ::InitRelatives() {
  m_parent = m_prev = m_next = m_firstKid = m_lastKid = nullptr;
  m_numKids = 0;
}

void zqCSQ::Prepend(zqCSQ* quark) {
  if (m_firstKid != nullptr) {
    m_firstKid->InsertBefore(quark);
  } else {
    Append(quark);
  }
}

void zqCSQ::Append(zqCSQ* quark) {
  if (m_lastKid != nullptr) {
    m_lastKid->InsertAfter(quark);
    return;
  }
  // Reached only without kids. The quark must not be this one or lie above it, or the tree would
  // close into a ring.
  quark->Remove();
  quark->m_parent = this;
  m_firstKid = m_lastKid = quark;
  m_numKids = 1;
}

void zqCSQ::InsertBefore(zqCSQ* quark) {
  if (quark == this) return;
  // Has to come before m_prev is read: if the quark is the previous sibling already, removing it
  // changes that link.
  quark->Remove();
  quark->m_parent = m_parent;
  quark->m_prev = m_prev;
  quark->m_next = this;
  if (m_prev != nullptr) {
    m_prev->m_next = quark;
  } else if (m_parent != nullptr) {
    m_parent->m_firstKid = quark;
  }
  m_prev = quark;
  if (m_parent != nullptr) ++m_parent->m_numKids;
}

void zqCSQ::InsertAfter(zqCSQ* quark) {
  if (quark == this) return;
  quark->Remove();
  quark->m_parent = m_parent;
  quark->m_prev = this;
  quark->m_next = m_next;
  if (m_next != nullptr) {
    m_next->m_prev = quark;
  } else if (m_parent != nullptr) {
    m_parent->m_lastKid = quark;
  }
  m_next = quark;
  if (m_parent != nullptr) ++m_parent->m_numKids;
}

// Only unlinks: the quark keeps its kids, and whoever removes it has to delete it or hang it
// elsewhere. Without parent and neighbours nothing changes.
void zqCSQ::Remove() {
  if (m_prev != nullptr) {
    m_prev->m_next = m_next;
  } else if (m_parent != nullptr) {
    m_parent->m_firstKid = m_next;
  }
  if (m_next != nullptr) {
    m_next->m_prev = m_prev;
  } else if (m_parent != nullptr) {
    m_parent->m_lastKid = m_prev;
  }
  if (m_parent != nullptr) --m_parent->m_numKids;
  m_parent = m_prev = m_next = nullptr;
}

zqCSQ* zqCSQ::GetMy(uint32_t typeMask) const {
  zqCSQ* up = m_parent;
  while (up != nullptr && (up->m_type & typeMask) == 0) up = up->m_parent;
  return up;
}

bool zqCSQ::HasDescendentsOfType(uint32_t typeMask, int32_t depth, const char* aspect) const {
  return FirstDescendentOfType(typeMask, depth, aspect) != nullptr;
}

uint32_t zqCSQ::NumDescendentsOfType(uint32_t typeMask, int32_t depth, const char*) const {
  uint32_t n = 0;
  Below walk(this, depth);
  while (const zqCSQ* quark = walk.Next()) n += (quark->m_type & typeMask) != 0;
  return n;
}

zqCSQ* zqCSQ::FirstDescendentOfType(uint32_t typeMask, int32_t depth, const char*) const {
  Below walk(const_cast<zqCSQ*>(this), depth);
  zqCSQ* quark = walk.Next();
  while (quark != nullptr && (quark->m_type & typeMask) == 0) quark = walk.Next();
  return quark;
}

// Mirrors the walk of Below: kids from last to first, but still a quark before its kids. With kids
// A and B, and b1 under B, the order is B, b1, A, so B wins if all three match.
zqCSQ* zqCSQ::LastDescendentOfType(uint32_t typeMask, int32_t depth, const char*) const {
  const zqCSQ* at = this;
  for (int32_t level = 0;;) {
    if (level != depth && at->m_lastKid != nullptr) {
      ++level;
      at = at->m_lastKid;
    } else {
      for (; at != this && at->m_prev == nullptr; at = at->m_parent) --level;
      if (at == this) return nullptr;
      at = at->m_prev;
    }
    if ((at->m_type & typeMask) != 0) return const_cast<zqCSQ*>(at);
  }
}

// The walk goes on from the quark just handed out, so act must not delete or move it; kids added
// to it are visited too.
void zqCSQ::ForEachBelow(const std::function<void(zqCSQ&)>& act) {
  Below walk(this);
  while (zqCSQ* below = walk.Next()) act(*below);
}

// --- Texts and data of the kinds

void zqTextLineQ::GetTextString(zqTmpStr<char>& text) const { AppendTextString(text.Clear()); }
void zqTextLineQ::GetUnicodeString(zqTmpStr<wchar_t>& text) const { AppendUnicodeString(text.Clear()); }
void zqTextLineQ::AppendTextString(zqTmpStr<char>& text) const { AppendKidsText(*this, text); }
void zqTextLineQ::AppendUnicodeString(zqTmpStr<wchar_t>& text) const { AppendKidsText(*this, text); }

void zqContainQ::GetTextString(zqTmpStr<char>& text) const { AppendTextString(text.Clear()); }
void zqContainQ::GetUnicodeString(zqTmpStr<wchar_t>& text) const { AppendUnicodeString(text.Clear()); }
// No separator is put between lines or runs: "one" and "two" become "onetwo".
void zqContainQ::AppendTextString(zqTmpStr<char>& text) const { AppendKidsText(*this, text); }
void zqContainQ::AppendUnicodeString(zqTmpStr<wchar_t>& text) const { AppendKidsText(*this, text); }

void zqTextRunQ::GetTextString(zqTmpStr<char>& text) const { AppendTextString(text.Clear()); }
void zqTextRunQ::GetUnicodeString(zqTmpStr<wchar_t>& text) const { AppendUnicodeString(text.Clear()); }
void zqTextRunQ::AppendTextString(zqTmpStr<char>& text) const { text += m_text; }
void zqTextRunQ::AppendUnicodeString(zqTmpStr<wchar_t>& text) const { text += m_unicode; }

uint8_t* zqTextRunQ::AllocateBytes(int32_t n) {
  // Bytes are given out once, zeroed. With n of 0 the vector stays empty, so a later call can
  // still allocate.
  if (n < 0 || !m_bytes.empty()) return nullptr;
  m_bytes.resize(static_cast<size_t>(n));
  return m_bytes.data();
}

void zqGraphicQ::SetData(uint32_t count, const int32_t* values) {
  if (values != nullptr) {
    m_data.assign(values, values + count);
  } else {
    m_data.assign(count, 0);
  }
}

int32_t zqTableCellQ::DirectionIndex(zqDirection side) {
  switch (side) {
    case zqDirTop:
      return 0;
    case zqDirBottom:
      return 1;
    case zqDirLeft:
      return 2;
    case zqDirRight:
      return 3;
    default:
      return -1;
  }
}
