/*
 * Holds the decoded content streams of one page, changes marked content in them by its MCID, and
 * writes changed streams back. ProcessPageStreams chooses the page and has to come first, as
 * without it no mark is found. The editing methods look up the mark and leave the change of text
 * to the stream that holds it. The page itself is not touched before Write, which also runs when
 * another page is chosen.
 */
#include "bridge/marked_content_manager.h"

#include <algorithm>
#include <utility>

#include "fonts/streams.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "host/objects.h"

namespace {

HostAtom contentsKey() {
  static const HostAtom key = HostAtomFromString("Contents");
  return key;
}

}  // namespace

std::string StreamText(ObxObj stream) {
  std::int32_t length = 0;
  const HostBytes bytes = StreamToChar(stream, &length);
  return {reinterpret_cast<const char*>(bytes.get()), static_cast<std::size_t>(length)};
}

ObxObj WriteContentToNewStream(ObxObj old, const std::string& text) {
  static const HostAtom parametersKey = HostAtomFromString("DecodeParms");
  const HostObjDoc document = HostObjGetDoc(old);
  // Dictionary and decode parameters are copied, so the old stream object is not altered by making
  // the new one.
  const ObxObj attributes = HostObjCopy(HostStreamGetDict(old), document, 0);
  ObxObj parameters = HostDictGet(attributes, parametersKey);
  if (!hostIs(parameters, kHostNull)) parameters = HostObjCopy(parameters, document, 0);
  const OpenStream source(HostStreamOpenMemory(text.data(), static_cast<std::int32_t>(text.size())));
  return HostObjNewStream(document, 1, source.get(), 0, 1, attributes, parameters, -1);
}

// Gives one entry for each slot of the array, whether it holds a stream or not, so that an index
// here is also the index in PDPageReplaceStream.
std::vector<ObxObj> MarkedContentManager::PageStreams() const {
  const ObxObj contents = HostDictGet(HostPageGetObj(m_page.page), contentsKey());
  if (hostIs(contents, kHostStreamObj)) return {contents};
  std::vector<ObxObj> streams;
  for (int32_t i = 0, count = hostArrayLength(contents); i < count; ++i)
    streams.push_back(HostArrayGet(contents, i));
  return streams;
}

void MarkedContentManager::ProcessPageStreams(int32_t page) {
  if (page == m_pageIndex) {
    const auto same = [](const StreamObj& known, ObxObj now) {
      return HostObjEqual(known.m_object, now) != 0;
    };
    const std::vector<ObxObj> now = PageStreams();
    // Same page and same stream objects: the texts in memory stand, with changes not yet written.
    // A different number of streams also counts as a difference.
    if (std::equal(m_streams.begin(), m_streams.end(), now.begin(), now.end(), same)) return;
  }
  // Write needs the old page and its streams, so it precedes Reset. The page index is set last: if
  // loading breaks off, it stays -1 and the next call loads again.
  Write();
  Reset();
  m_page = CSmartPDPage(HostDocAcquirePage(m_document, page));
  std::vector<StreamObj> streams;
  for (const ObxObj stream : PageStreams()) {
    // A slot that is no stream gets an empty text, to keep the indices in line.
    streams.emplace_back(hostIs(stream, kHostStreamObj) ? StreamText(stream) : std::string());
    streams.back().m_object = stream;
  }
  m_streams = std::move(streams);
  m_pageIndex = page;
}

void MarkedContentManager::Write() {
  for (std::size_t i = 0; i < m_streams.size(); ++i) {
    StreamObj& stream = m_streams[i];
    if (!stream.m_changed) continue;
    const std::vector<ObxObj> now = PageStreams();
    // If the page has meanwhile got other streams, the text in memory no longer belongs to it. The
    // change is then dropped, not written over the newer content.
    if (now.size() == m_streams.size() && HostObjEqual(now[i], stream.m_object)) {
      const ObxObj written = WriteContentToNewStream(stream.m_object, stream.Text());
      PDPageReplaceStream(i, written);
      // Without this, the next comparison would take our own new stream for a foreign one.
      stream.m_object = written;
    }
    stream.m_changed = false;
  }
}

void MarkedContentManager::PDPageReplaceStream(std::size_t index, ObxObj stream) {
  const ObxObj page = HostPageGetObj(m_page.page);
  const ObxObj contents = HostDictGet(page, contentsKey());
  if (hostIs(contents, kHostArray))
    HostArrayPut(contents, static_cast<int32_t>(index), stream);
  else
    HostDictPut(page, contentsKey(), stream);
}

void MarkedContentManager::Reset() {
  m_streams.clear();
  m_pageIndex = -1;
  m_page.reset();
}

// The first stream with the number wins. The pointers lead into m_streams and are void once it is
// cleared or loaded again.
MarkedContentManager::Found MarkedContentManager::FindMCIDContainer(int32_t mcid) {
  for (StreamObj& stream : m_streams)
    if (MCCTokenObj* const mark = stream.Find(mcid)) return {&stream, mark};
  return {};
}

int32_t MarkedContentManager::GetPCOrderForMCID(int32_t mcid) {
  const Found found = FindMCIDContainer(mcid);
  // An unknown mark gives -1, since 0 is a possible offset.
  return found.mark == nullptr ? -1 : static_cast<int32_t>(found.mark->offset);
}

void MarkedContentManager::RenamePDSMC(int32_t mcid, std::string_view tag) {
  const Found found = FindMCIDContainer(mcid);
  if (found.mark != nullptr) found.stream->Rename(*found.mark, tag);
}

void MarkedContentManager::ReplacePDSMC(int32_t mcid, std::string_view tag, std::string_view properties) {
  const Found found = FindMCIDContainer(mcid);
  if (found.mark != nullptr) found.stream->Replace(*found.mark, tag, properties);
}

bool MarkedContentManager::CombinePDSMCs(int32_t first, int32_t second) {
  const Found a = FindMCIDContainer(first), b = FindMCIDContainer(second);
  // Both marks must lie in the same stream, because Combine works within one stream's text.
  return a.mark != nullptr && b.mark != nullptr && a.stream == b.stream &&
         a.stream->Combine(*a.mark, *b.mark);
}

// A stricter CombinePDSMCs: it refuses if either mark is missing or says more, or if the first
// ends with another. Both marks are checked before anything is changed, so a refusal leaves the
// text as it was.
bool MarkedContentManager::JoinPDSMCs(int32_t first, int32_t second) {
  for (const int32_t mcid : {first, second})
    if (const Found found = FindMCIDContainer(mcid);
        found.mark == nullptr || found.stream->SaysMore(*found.mark) ||
        (mcid == first && found.stream->EndsWithAnother(*found.mark)))
      return false;
  return CombinePDSMCs(first, second);
}

void MarkedContentManager::RemoveArtifactIDs() {
  for (StreamObj& stream : m_streams) stream.RemoveArtifactIDs();
}
