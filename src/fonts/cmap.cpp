/*
 * Turns CMap text into table entries: glyph numbers and code lengths for an encoding map, or text
 * for a Unicode table. The text comes from a file in the host's CMap folder or from a PDF stream;
 * either way ParseCMapText hands it to ParseCMapToken one token at a time. Operators choose a
 * section there, and takeElement steps through the entries of that section by a numbered state. A
 * CMap that another one uses is read in the middle of it, into the same target but with its own
 * state. Nested readings share one budget, so circular references come to an end.
 */
#include "fonts/cmap.h"

#include <cstring>

#include "fonts/font_atoms.h"
#include "fonts/font_lib.h"
#include "fonts/glyph_names.h"
#include "fonts/streams.h"
#include "host/object_read.h"
#include "host/viewer.h"

namespace {

/// An open CMap file, closed on every way out.
class OpenFile {
 public:
  explicit OpenFile(HostFile file) : file_(file) {}
  ~OpenFile() {
    if (file_ && HostFileClose) HostFileClose(file_);
  }
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;
  HostFile get() const { return file_; }

 private:
  HostFile file_;
};

std::int32_t CMapFileReadProc(void* file, void* buffer, std::int32_t count) {
  return HostFileRead(buffer, 1, count, static_cast<HostFile>(file));
}

/// Names come from the PDF file and become part of a path.
bool plainName(std::string_view name) {
  const auto plain = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '-' ||
           c == '_' || c == '.';
  };
  // Without slashes and leading dots, neither ".." nor "../x" passes, while "UniJIS-UTF16-H" does.
  // An empty name is refused too.
  return !name.empty() && name[0] != '.' && std::all_of(name.begin(), name.end(), plain);
}

HostFile OpenCMapFile(std::string* folder, std::string_view name, std::int32_t* err) {
  if (folder->empty()) {
    CMapGetDirectory(folder, err);
    if (*err < 0) return nullptr;
  }
  // 25 is the length of the longest of the three middle parts below, so no path exceeds 511
  // characters.
  if (plainName(name) && folder->size() + name.size() + 25 <= 511) {
    std::string_view base = *folder;
    if (base.ends_with('/')) base.remove_suffix(1);
    for (const char* below : {"/CMap/", "/CMaps/", "/../../Fonts/Reqrd/CMaps/"}) {
      const std::string text = std::string(base) + below + std::string(name);
      const HostFileSys fileSys = HostFileSysGetDefault();
      const HostPath path = HostPathFromDIPath(fileSys, text.c_str(), nullptr);
      if (!path) continue;
      HostFile file = nullptr;
      const std::int32_t status = HostFileOpen(fileSys, path, kHostFileReadMode, &file);
      HostPathRelease(fileSys, path);
      if (status == 0) return file;
    }
  }
  *err = kFontNoCMap;
  return nullptr;
}

bool isOperator(const _t_StmToken& token, std::string_view text) {
  return token.kind == kStmOperator && token.text == text;
}

/// A code as a CMap writes it: the big-endian value of at most four bytes, or an integer.
std::uint32_t codeOf(const _t_StmToken& token) {
  if (token.kind == kStmInteger) return static_cast<std::uint32_t>(token.value);
  std::uint32_t code = 0;
  // The string <8140> gives 0x8140. The length is lost: <20> and <0020> are the same code, and an
  // empty string is 0.
  for (const char c : std::string_view(token.text).substr(0, 4))
    code = code << 8 | static_cast<std::uint8_t>(c);
  return code;
}

void StoreUniEntry(UniTable* table, std::uint32_t code, std::string_view bytes, CMapBudget* budget) {
  if (code > 0xFFFF || budget->stores-- <= 0) return;
  _t_UVs sequence{};
  BytesToUVs(&sequence, reinterpret_cast<const std::uint8_t*>(bytes.data()),
             static_cast<std::int32_t>(bytes.size()));
  table->store(static_cast<std::uint16_t>(code), sequence.value, sequence.count);
}

/// One element of a section's entry; moves the state on to the next.
void takeElement(const _t_StmToken& token, CMapParseState* state) {
  EncodingMap* const encoding = state->target.encoding;
  UniTable* const unicode = state->target.unicode;
  const bool isString = token.kind == kStmString;
  const bool isInteger = token.kind == kStmInteger;
  // States 1-2 read code space ranges, 3-4 bfchar, 5-7 bfrange with 18 inside its array, 8-9
  // cidchar, 10-12 cidrange, 13-14 notdefchar and 15-17 notdefrange. An entry's last element leads
  // back to the first state of its section; 18 stays until the array closes. State 0 ignores
  // elements, such as the entry count in front of a "begin" operator.
  switch (state->state) {
    case 1:
      if (!isString) return;
      // 0x100 lies above every possible last byte, so an empty start makes the loop of state 2 do
      // nothing.
      state->low = token.text.empty() ? 0x100 : static_cast<std::uint8_t>(token.text[0]);
      state->state = 2;
      return;
    case 2:
      if (!isString) return;
      if (encoding && !token.text.empty()) {
        const std::uint32_t last = static_cast<std::uint8_t>(token.text[0]);
        // The first byte alone decides the length of a code: <8140> <9FFC> gives the length 2 to
        // the bytes 0x81 to 0x9F.
        for (std::uint32_t byte = state->low; byte <= last; ++byte) {
          encoding->codeLength[byte] =
              static_cast<std::uint8_t>(std::min<std::size_t>(token.text.size(), 255));
        }
      }
      state->state = 1;
      return;

    case 3:
    case 5:
      if (!isString) return;
      [[fallthrough]];
    case 8:
    case 10:
    case 13:
    case 15:
      state->low = state->currentCode = codeOf(token);
      ++state->state;
      return;

    case 4:
      if (!isString) return;
      if (unicode) StoreUniEntry(unicode, state->low, token.text, state->budget);
      state->state = 3;
      return;

    case 6:
      if (!isString) return;
      state->high = codeOf(token);
      state->state = 7;
      return;
    case 7:
      if (!isString) return;
      if (unicode) {
        std::string text(token.text);
        // The entry <0003> <0005> <0041> stores 0041, 0042 and 0043 for the codes 3, 4 and 5. The
        // check of the budget ends a long range early.
        for (std::uint32_t code = state->low; code <= std::min(state->high, 0xFFFFu); ++code) {
          if (state->budget->stores <= 0) break;
          StoreUniEntry(unicode, code, text, state->budget);
          AdvanceRangeText(text);
        }
      }
      state->state = 5;
      return;
    case 18:
      if (!isString) return;
      // Strings of an array go to successive codes, beginning with the low one that state 5 put
      // into currentCode.
      if (unicode) StoreUniEntry(unicode, state->currentCode, token.text, state->budget);
      ++state->currentCode;
      return;

    case 9:
    case 14:
      if (isInteger && encoding && state->low <= 0xFFFF && state->budget->stores-- > 0) {
        std::uint16_t& cid = encoding->cids.at(static_cast<std::uint16_t>(state->low));
        // A notdef entry fills only a code that still has glyph number 0, while a cidchar entry
        // overwrites what is there.
        if (state->state == 9 || cid == 0) cid = static_cast<std::uint16_t>(token.value);
      }
      --state->state;
      return;

    case 11:
    case 16:
      state->high = codeOf(token);
      ++state->state;
      return;
    case 12:
    case 17:
      if (isInteger && encoding) {
        for (std::uint32_t code = state->low; code <= std::min(state->high, 0xFFFFu); ++code) {
          if (state->budget->stores-- <= 0) break;
          std::uint16_t& cid = encoding->cids.at(static_cast<std::uint16_t>(code));
          if (state->state == 12) {
            // The entry <20> <7e> 1 gives 1 to code 0x20 and 95 to code 0x7e. A notdef range
            // instead gives one number to all its codes that are still 0.
            cid = static_cast<std::uint16_t>(static_cast<std::uint32_t>(token.value) + (code - state->low));
          } else if (cid == 0) {
            cid = static_cast<std::uint16_t>(token.value);
          }
        }
      }
      state->state -= 2;
      return;
    default:
      return;
  }
}

struct Section {
  const char* name;
  std::int32_t state;
};
// A "begin" operator sets the first state of its section, even in the middle of an entry; an "end"
// operator sets 0.
constexpr Section kSections[] = {
    {"begincodespacerange", 1}, {"beginbfchar", 3},      {"beginbfrange", 5},      {"begincidchar", 8},
    {"begincidrange", 10},      {"beginnotdefchar", 13}, {"beginnotdefrange", 15}, {"endcodespacerange", 0},
    {"endbfchar", 0},           {"endbfrange", 0},       {"endcidchar", 0},        {"endcidrange", 0},
    {"endnotdefchar", 0},       {"endnotdefrange", 0},
};

}  // namespace

void CMapGetDirectory(std::string* folder, std::int32_t* err) {
  HostFileSys fileSys = nullptr;
  HostPath path = nullptr;
  constexpr std::int32_t kCategory = 1;
  constexpr std::int32_t kCMapFolder = 13;
  if (!HostAppGetSpecialFolder || HostAppGetSpecialFolder(kCategory, kCMapFolder, 0, &fileSys, &path) != 0) {
    *err = kFontNoCMap;
    return;
  }
  char* const text = HostPathToDIPath(fileSys, path, nullptr);
  HostPathRelease(fileSys, path);
  if (!text) {
    *err = kFontNoCMap;
    return;
  }
  folder->assign(text, strnlen(text, 511));
  HostMemFree(text);
}

bool ParseCMapToken(_t_FTData* document, const CMapWindow& window, CMapParseState* state, std::int32_t* err) {
  const _t_StmToken& token = window.back(0);
  const _t_StmToken& before = window.back(1);
  EncodingMap* const encoding = state->target.encoding;
  if (token.kind == kStmString || token.kind == kStmInteger) {
    takeElement(token, state);
    return state->budget->stores > 0;
  }
  // Operands stand before their operator, so "/WMode 1 def" is recognised at "def" by looking two
  // tokens back. Name tokens keep their slash.
  if (isOperator(token, "def") && before.kind == kStmInteger && window.back(2).kind == kStmName &&
      window.back(2).text == "/WMode") {
    if (encoding) encoding->writingMode = before.value;
  } else if (isOperator(token, "usecmap") && before.kind == kStmName) {
    // The used CMap may set a writing mode too; the one of this CMap is kept and put back. Its
    // entries are stored at once, so cidchar and cidrange entries that follow here overwrite them.
    const std::int32_t writingMode = encoding ? encoding->writingMode : 0;
    if (state->budget->references-- > 0) {
      ParseCMapFile(document, std::string_view(before.text).substr(1), state->target, state->budget, err);
    }
    if (encoding) encoding->writingMode = writingMode;
  } else if (isOperator(token, "usefont") && before.kind == kStmInteger) {
    state->fontNumber = before.value;
  } else if (token.kind == kStmArrayOpen) {
    // Only after both ends of a bfrange does a bracket open a list of destinations; in other
    // states it changes nothing.
    if (state->state == 7) state->state = 18;
  } else if (token.kind == kStmArrayClose) {
    if (state->state == 18) state->state = 5;
  } else if (token.kind == kStmOperator) {
    for (const Section& section : kSections) {
      if (token.text == section.name) state->state = section.state;
    }
  }
  return *err >= 0;
}

void ParseCMapText(_t_FTData* document, StmReadProc read, void* context, CMapTarget target,
                   CMapBudget* budget, std::int32_t* err) {
  const auto tokenizer = CreateStmTokenizer(read, context);
  if (!tokenizer) {
    *err = kFontNoMemory;
    return;
  }
  const auto window = std::make_unique<CMapWindow>();
  CMapParseState state;
  state.target = target;
  state.budget = budget;
  // The index moves on only after the token was acted on, so back(0) is the newest. At the first
  // token back(1) wraps round to slot 7, which still holds a default token.
  while (NextStmToken(tokenizer.get(), &window->tokens[window->index % 8]) == kStmOk &&
         ParseCMapToken(document, *window, &state, err)) {
    ++window->index;
  }
}

void ParseCMapFile(_t_FTData* document, std::string_view name, CMapTarget target, CMapBudget* budget,
                   std::int32_t* err) {
  const OpenFile file(OpenCMapFile(&document->folder, name, err));
  if (file.get()) ParseCMapText(document, &CMapFileReadProc, file.get(), target, budget, err);
}

void ParseCMapStream(_t_FTData* document, ObxObj stream, EncodingMap* encoding, CMapBudget* budget,
                     std::int32_t* err) {
  const ObxObj dict = HostStreamGetDict(stream);
  const ObxObj base = HostDictGet(dict, FT_UseCMap_K);
  const std::int32_t writingMode = encoding->writingMode;
  // The base is read first, so that the stream's own cidchar and cidrange entries replace those of
  // the base. A stream that names itself stops when the references are used up.
  if (budget->references-- > 0) {
    if (hostIs(base, kHostName)) {
      ParseCMapFile(document, hostAtomText(HostObjGetName(base)), {encoding, nullptr}, budget, err);
    } else if (hostIs(base, kHostStreamObj)) {
      ParseCMapStream(document, base, encoding, budget, err);
    }
  }
  encoding->writingMode = writingMode;
  if (*err < 0) return;
  // The dictionary's mode replaces the earlier one, and a "/WMode" in the text, which is read
  // afterwards, replaces both.
  if (const auto mode = hostInteger(HostDictGet(dict, FT_WMode_K))) encoding->writingMode = *mode;
  const OpenStream open(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  ParseCMapText(document, &StmHostStreamRead, open.get(), {encoding, nullptr}, budget, err);
}

// Both maps are made once and shared by all callers, hence const. No glyph numbers are filled in,
// only the identity flag is set, and every first byte starts a two-byte code.
std::shared_ptr<const EncodingMap> SetIdentityCMap(std::string_view name) {
  const auto make = [](std::int32_t writingMode) {
    const auto map = std::make_shared<EncodingMap>();
    map->writingMode = writingMode;
    map->codeLength.fill(2);
    map->identity = true;
    return map;
  };
  static const std::shared_ptr<const EncodingMap> horizontal = make(0);
  static const std::shared_ptr<const EncodingMap> vertical = make(1);
  if (name == "Identity-H") return horizontal;
  if (name == "Identity-V") return vertical;
  return nullptr;
}
