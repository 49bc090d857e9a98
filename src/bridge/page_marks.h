#pragma once
#include <string>

#include "host/doc_model.h"

// The mark that this program leaves on every page that it wrote, under "PieceInfo". A document whose pages
// all carry it, with the revision of new structure, needs no preparing. Host errors pass to the caller's
// frame.

inline constexpr std::uint32_t kNewStructureRevision = 7000;

/// The page's private data under the key; the null object when there are none and create is not set.
ObxObj PDPageGetPieceInfo(HostPage page, HostAtom key, bool create);
/// Answers what was there, or the null object.
ObxObj PDPageRemovePieceInfo(HostPage page, HostAtom key);
void PDPageUpdatePieceInfoLastModified(HostPage page, HostAtom key);
void PDPageUpdatePieceInfoPrivate(HostPage page, HostAtom key, ObxObj value);
/// Whether the page carries this program's mark; the revision is left alone without one.
bool PDPagePreviousProcessed(HostPage page, std::uint32_t& revision);
/// Sets the revision to 0 unless the answer is true. Host errors end the search, quietly.
bool PDDocPreviouslyProcessed(HostDoc document, std::uint32_t& revision);

/// The ID of the structure element that holds all structure of a page.
std::string PageRootLabel(std::int32_t page, std::uint32_t revision);
