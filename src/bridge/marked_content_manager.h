#pragma once
#include "bridge/stream_tokens.h"
#include "host/page_holder.h"

/// Edits marked content in the text of a page's content streams, where the rest of the page must stay as it
/// is, byte for byte. Knows one page at a time: ProcessPageStreams takes it up, and everything else refers to
/// it. Call Reset whenever the page's content was written by other means. Host errors pass to the caller's
/// frame.
class MarkedContentManager {
 public:
  explicit MarkedContentManager(HostDoc document);
  ~MarkedContentManager();
  MarkedContentManager(const MarkedContentManager&) = delete;
  MarkedContentManager& operator=(const MarkedContentManager&) = delete;

  /// Forgets the page's text; with full also which page it was.
  void Reset(bool full);
  /// Does nothing for the page that it already knows.
  void ProcessPageStreams(int32_t page);

  // An MCID that the page does not have changes nothing.
  /// Where the sequence stands in its stream; -1 when there is none.
  int32_t GetPCOrderForMCID(int32_t mcid);
  /// Tags are written with their slash.
  void RenamePDSMC(int32_t mcid, const char* tag);
  /// Also puts the properties in the place of the MCID.
  void ReplacePDSMC(int32_t mcid, const char* tag, const char* properties);
  /// Moves what the second sequence holds to the end of the first. False, and nothing changed, unless they
  /// adjoin.
  bool CombinePDSMCs(int32_t first, int32_t second);
  void RemoveArtifactIDs();

 private:
  bool ProcessStream(ObxObj stream);
  bool FindMCIDContainer(int32_t mcid, MCCTokenObj** record, TokenObj** end);
  StreamObj* FindStreamReference(uint32_t index);

  HostDoc m_document;
  CSmartPDPage m_page;
  int32_t m_pageIndex = -1;
  int32_t m_nextStream = 0;
  zqDblList m_sequences;
  zqDblList m_textObjects;
  zqDblList m_parked;
  zqDblList m_streams;
};
