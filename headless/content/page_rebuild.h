#pragma once
#include <vector>

#include "host/content.h"
#include "host/core.h"
#include "host/doc_model.h"
#include "host/objects.h"

// Takes a page apart through the content tables and puts it together anew, text run by run, the rest copied.
// Nothing may change on the page. Host errors pass.

namespace headless {

/// Releases what it owns at the end of a scope, also when a host error passes.
template <class Handle>
class Owned {
 public:
  explicit Owned(Handle handle) : handle_(handle) {}
  ~Owned() {
    if (handle_ != nullptr) HostElemRelease(handle_);
  }
  Owned(const Owned&) = delete;
  Owned& operator=(const Owned&) = delete;
  operator Handle() const { return handle_; }

 private:
  Handle handle_;
};

inline void appendElement(HostContent content, HostElem element) {
  HostContentAddElem(content, HostContentGetNumElems(content), element);
}

/// From nothing but the codes, the font, the states and the matrices of each run.
inline void appendText(HostContent content, HostElem from) {
  const Owned<HostElem> text(HostTextElemNew());
  std::vector<char> codes;
  for (std::int32_t run = 0, count = HostTextElemGetNumRuns(from); run < count; ++run) {
    const std::int32_t bytes = HostTextElemGetText(from, kHostByRun, run, nullptr);
    codes.resize(static_cast<std::size_t>(bytes) + 1);
    HostTextElemGetText(from, kHostByRun, run, codes.data());
    HostGState state;
    HostTextState textState;
    HostMatrix matrix, second;
    HostTextElemGetGState(from, kHostByRun, run, &state, sizeof state);
    HostTextElemGetTextState(from, kHostByRun, run, &textState, sizeof textState);
    HostTextElemGetMatrix(from, kHostByRun, run, &matrix);
    HostTextElemGetTextMatrix(from, kHostByRun, run, &second);
    HostTextElemAdd(text, kHostByRun, HostTextElemGetNumRuns(text), codes.data(), bytes,
                    HostTextElemGetFont(from, kHostByRun, run), &state, sizeof state, &textState,
                    sizeof textState, &matrix, &second);
  }
  HostElemSetClip(text, HostElemGetClip(from));
  appendElement(content, text);
}

/// An empty container like this one, put into the content, which goes on owning it.
inline HostContent appendContainer(HostContent content, HostElem from) {
  const HostAtom mcid = HostAtomFromString("MCID");
  ObxObj properties;
  HostBool isInline = 0;
  const bool has = HostContainerGetDict(from, &properties, &isInline) != 0;
  const Owned<HostElem> container(
      HostContainerNew(HostContainerGetTag(from), has ? &properties : nullptr, has ? isInline : 1));
  if (has && isInline && HostDictKnown(properties, mcid)) {
    // A new container has no identifier; here it stands for the old one in the structure.
    ObxObj own;
    HostContainerGetDict(container, &own, nullptr);
    HostDictPut(own, mcid, HostDictGet(properties, mcid));
  }
  const Owned<HostContent> inner(HostContentNew());
  HostContainerSetContent(container, inner);
  appendElement(content, container);
  return inner;
}

inline void rebuildContent(HostContent from, HostContent to) {
  struct Level {
    HostContent from, to;
    std::int32_t next;
  };
  std::vector<Level> levels{{from, to, 0}};
  while (!levels.empty()) {
    Level& level = levels.back();
    if (level.next == HostContentGetNumElems(level.from)) {
      levels.pop_back();
      continue;
    }
    const HostElem element = HostContentGetElem(level.from, level.next++);
    const std::int32_t kind = HostElemGetType(element);
    if (kind == kHostElemText) {
      appendText(level.to, element);
    } else if (kind == kHostElemContainer) {
      const HostContent inner = appendContainer(level.to, element);
      levels.push_back({HostContainerGetContent(element), inner, 0});
    } else {
      const Owned<HostElem> copy(HostElemCopy(element, kHostCopyWithClip));
      appendElement(level.to, copy);
    }
  }
}

/// The page's content as elements; the caller releases it.
inline HostContent readPage(HostPage page) {
  const HostAtom resourcesKey = HostAtomFromString("Resources"), parentKey = HostAtomFromString("Parent");
  const ObxObj dict = HostPageGetObj(page);
  ObxObj resources = HostDictGet(dict, resourcesKey), node = dict;
  for (int depth = 0; HostObjGetType(resources) != kHostDict && depth < 500; ++depth) {
    node = HostDictGet(node, parentKey);
    if (HostObjGetType(node) != kHostDict) break;
    resources = HostDictGet(node, resourcesKey);
  }
  return HostContentFromObj(HostDictGet(dict, HostAtomFromString("Contents")), resources);
}

inline void writePage(HostPage page, HostContent content) {
  const ObxObj dict = HostPageGetObj(page);
  std::uint32_t flags = 0;
  HostPageGetContentFlags(page, &flags);
  const HostFilters filters{};
  ObxObj stream, resources;
  HostContentToObj(content, flags | 0x10, 0, 0, HostObjGetDoc(dict), &filters, &stream, &resources);
  HostDictPut(dict, HostAtomFromString("Contents"), stream);
  HostDictPut(dict, HostAtomFromString("Resources"), resources);
  HostPageNotifyContentsChanged(page, 0);
  HostPageReleaseContent(page, nullptr);
}

inline void rebuildPage(HostPage page) {
  const Owned<HostContent> old(readPage(page));
  const Owned<HostContent> content(HostContentNew());
  rebuildContent(old, content);
  writePage(page, content);
}

}  // namespace headless
