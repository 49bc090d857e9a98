#include "bridge/page_content.h"

#include <algorithm>
#include <utility>

#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/made.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

bool isUserSupplied(HostContent content) {
  return HostElemGetClientData(content, hostExtension, UserSupplied_K) != 0;
}

/// The filters of the first stream.
void readFilters(ObxObj contents, _t_VylPDEPage& out) {
  const ObxObj stream = hostIs(contents, kHostArray) ? HostArrayGet(contents, 0) : contents;
  if (!hostIs(stream, kHostStreamObj)) return;
  const ObxObj filter = HostDictGet(HostStreamGetDict(stream), Filter_K);
  const int32_t count = hostIs(filter, kHostName) ? 1 : std::min(hostArrayLength(filter), 2);
  for (; out.filterCount < count; ++out.filterCount)
    out.filters[out.filterCount] =
        hostName(hostIs(filter, kHostName) ? filter : HostArrayGet(filter, out.filterCount));
}

}  // namespace

ObxObj GetInheritedResources(ObxObj page) {
  constexpr int deepest = 1000;
  ObxObj resources = HostDictGet(page, Resources_K);
  for (int level = 0; !hostIs(resources, kHostDict) && level < deepest; ++level) {
    page = HostDictGet(page, PageParent_K);
    if (!hostIs(page, kHostDict)) break;
    resources = HostDictGet(page, Resources_K);
  }
  return resources;
}

bool PDPageAcquirePDEPage(HostPage page, _t_VylPDEPage* out, bool fresh,
                          const zqStructLibProcessCallbacks* callbacks) {
  *out = {};
  const bool done = HostGuarded([&] {
    out->page = HostPageGetObj(page);
    const ObxObj contents = HostDictGet(out->page, Contents_K);
    if (fresh) {
      out->content = HostContentNew();
    } else {
      if (callbacks != nullptr && callbacks->pageContent != nullptr)
        out->content = callbacks->pageContent(page, callbacks->client);
      if (out->content != nullptr)
        PDEContentMarkUserSupplied(out->content);
      else
        out->content = HostContentFromObj(contents, GetInheritedResources(out->page));
    }
    HostPageGetContentFlags(page, &out->flags);
    readFilters(contents, *out);
  });
  if (done && out->content != nullptr) return true;
  HostGuarded([&] { PDPageFreePDEContent(page, out->content); });
  *out = {};
  return false;
}

bool ObxStreamFromPDEPage(const _t_VylPDEPage& page, ObxObj* stream, ObxObj* resources) {
  *stream = *resources = HostObjNewNull();
  HostFilters filters{};
  filters.count = page.filterCount;
  for (int32_t i = 0; i < page.filterCount; ++i) filters.entries[i].name = page.filters[i];
  constexpr uint32_t replacesPage = 0x10;
  return HostGuarded([&] {
    HostContentToObj(page.content, page.flags | replacesPage, 0, 0, HostObjGetDoc(page.page), &filters,
                     stream, resources);
  });
}

bool PDPageSetFromPDEPage(HostPage page, const _t_VylPDEPage& content) {
  ObxObj stream, resources;
  if (!ObxStreamFromPDEPage(content, &stream, &resources) || !hostIs(stream, kHostStreamObj)) return false;
  return HostGuarded([&] {
    HostDictPut(content.page, Contents_K, stream);
    HostDictPut(content.page, Resources_K, resources);
    HostPageNotifyContentsChanged(page, 0);
    HostPageReleaseContent(page, hostExtension);
  });
}

void PDEContentMarkUserSupplied(HostContent content) {
  HostElemSetClientData(content, hostExtension, UserSupplied_K, 1);
}

void PDPageFreePDEContent(HostPage, HostContent content) {
  if (content != nullptr && !isUserSupplied(content)) HostElemRelease(content);
}

bool PDEContentClear(HostContent content) {
  return HostGuarded([&] {
    for (int32_t i = HostContentGetNumElems(content) - 1; i >= 0; --i) HostContentRemoveElem(content, i);
  });
}

int32_t PDEContentFindPDSMCPos(HostContent content, int32_t mcid) {
  const int32_t count = content == nullptr || mcid < 0 ? 0 : HostContentGetNumElems(content);
  for (int32_t i = 0; i < count; ++i) {
    const HostElem element = HostContentGetElem(content, i);
    if (HostElemGetType(element) == kHostElemContainer && PDSMCGetMCID(element) == mcid) return i;
  }
  return -1;
}

HostClip PDEClipGenerateMarkedClipSequence(HostClip clip) {
  const int32_t count = clip == nullptr ? 0 : HostClipGetNumElems(clip);
  if (count == 0) return nullptr;
  const Made container(HostContainerNew(Clip_K, nullptr, 0));
  const Made inside(HostContentNew());
  HostContainerSetContent(container, inside);
  for (int32_t i = 0; i < count; ++i) {
    const Made part(HostElemCopy(HostClipGetElem(clip, i), kHostCopyForClip));
    HostContentAddElem(inside, i - 1, part);
  }
  Made marked(HostClipNew());
  HostClipAddElem(marked, kHostClipEnd, container);
  return marked.Keep();
}

HostElem PDEContentAddElemAndClip(HostContent content, HostElem element, bool copy, HostClip clip,
                                  HostClip& lastClip, HostClip& markedClip, bool marked) {
  // Setting a clip may touch the states of these.
  const int32_t kind = HostElemGetType(element);
  const bool keepState = kind == kHostElemImage || kind == kHostElemShading;
  HostGState state{};
  if (keepState && !HostGuarded([&] { HostElemGetGState(element, &state, sizeof state); })) state = {};

  marked = marked && clip != nullptr;
  const Made added(copy ? HostElemCopy(element, marked ? kHostCopyWithoutClip : kHostCopyWithClip) : element);
  if (clip == nullptr || clip != lastClip) {
    if (markedClip != nullptr) HostElemRelease(std::exchange(markedClip, nullptr));
  }
  if (marked && markedClip == nullptr) markedClip = PDEClipGenerateMarkedClipSequence(clip);
  if (marked)
    HostElemSetClip(added, markedClip != nullptr ? markedClip : clip);
  else if (clip != nullptr && !copy)
    HostElemSetClip(added, clip);
  if (keepState) HostElemSetGState(added, &state, sizeof state);
  lastClip = clip;
  HostContentAddElem(content, HostContentGetNumElems(content), added);
  return added;
}
