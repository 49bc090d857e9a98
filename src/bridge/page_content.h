#pragma once
#include "bridge/bridge_types.h"
#include "host/path_split.h"

// Page content for writing: taking it up, filling it, and putting it into the page.

/// A page's content while it is written anew.
struct _t_VylPDEPage {
  ObxObj page{};  ///< the null object when the page could not be read
  HostContent content = nullptr;
  int32_t filterCount = 0;  ///< 0 to 2: the first filters of the old content, for the new one
  HostAtom filters[2] = {};
  uint32_t flags = 0;  ///< the host's own
};

// These record a host error and then answer false.

/// Fresh gives an empty content, which the caller frees. False when the page cannot be read; nothing is held
/// then.
bool PDPageAcquirePDEPage(HostPage page, _t_VylPDEPage* out, bool fresh,
                          const zqStructLibProcessCallbacks* callbacks);
bool ObxStreamFromPDEPage(const _t_VylPDEPage& page, ObxObj* stream, ObxObj* resources);
/// Replaces the page's content and resources, or changes nothing.
bool PDPageSetFromPDEPage(HostPage page, const _t_VylPDEPage& content);
bool PDEContentClear(HostContent content);

// Host errors pass to the caller's frame.

/// Content that came from a caller's own procedure is marked so, and stays the caller's.
void PDEContentMarkUserSupplied(HostContent content);
/// Releases the content, unless it is a caller's.
void PDPageFreePDEContent(HostPage page, HostContent content);
/// The resources of the page, or those that it inherits; the null object for none.
ObxObj GetInheritedResources(ObxObj page);
/// The place of the container with this number among the content's own elements; -1 for none.
int32_t PDEContentFindPDSMCPos(HostContent content, int32_t mcid);
/// A clip whose parts stand in marked content "Clip"; null for an empty one. The caller releases it.
HostClip PDEClipGenerateMarkedClipSequence(HostClip clip);
/// Appends the element, or a copy of it, under the clip; null is none. With marked set the clip's parts stand
/// in marked content, which elements with the same clip share: lastClip and markedClip carry it from call to
/// call, beginning as null, and the caller releases markedClip at the end. An element that is not copied
/// passes from the caller to the content, after an error it is released. Answers the element that was added.
HostElem PDEContentAddElemAndClip(HostContent content, HostElem element, bool copy, HostClip clip,
                                  HostClip& lastClip, HostClip& markedClip, bool marked);
