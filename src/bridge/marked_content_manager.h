#pragma once
#include <vector>

#include "bridge/stream_tokens.h"
#include "host/page_holder.h"

/// The decoded text of a content stream.
std::string StreamText(ObxObj stream);
/// A new stream with the text, encoded like the old one.
ObxObj WriteContentToNewStream(ObxObj old, const std::string& text);

/// Edits marked content in the text of a page's content streams, where the rest of the page must stay as it
/// is, byte for byte. Knows one page at a time: ProcessPageStreams takes it up, and everything else refers to
/// it.
///
/// Edits gather in memory until Write, or until another page is taken up: encoding a stream takes longer than
/// all edits of its text. An edit is lost when somebody else has replaced the stream before. Host errors pass
/// to the caller's frame.
class MarkedContentManager {
 public:
  explicit MarkedContentManager(HostDoc document) : m_document(document) {}

  /// Reads the page unless it is the one it knows, with the streams that it knows.
  void ProcessPageStreams(int32_t page);
  /// Puts the edited streams into the page. After an error the others still wait.
  void Write();
  /// Forgets the page, with the edits that were not written.
  void Reset();

  // An MCID that the page does not have changes nothing.
  /// Where the marked content begins in its stream; -1 when there is none.
  int32_t GetPCOrderForMCID(int32_t mcid);
  /// Tags are given with their slash.
  void RenamePDSMC(int32_t mcid, std::string_view tag);
  /// Also puts the properties in the place of the MCID.
  void ReplacePDSMC(int32_t mcid, std::string_view tag, std::string_view properties);
  /// Makes one of two, which keeps the first number. False, and nothing changed, unless the second one
  /// follows the first at once, in the same stream.
  bool CombinePDSMCs(int32_t first, int32_t second);
  /// The same for content of one element; also false when either has a text or language of its own.
  bool JoinPDSMCs(int32_t first, int32_t second);
  void RemoveArtifactIDs();

 private:
  struct Found {
    StreamObj* stream = nullptr;
    MCCTokenObj* mark = nullptr;
  };
  Found FindMCIDContainer(int32_t mcid);
  std::vector<ObxObj> PageStreams() const;
  void PDPageReplaceStream(std::size_t index, ObxObj stream);

  HostDoc m_document;
  CSmartPDPage m_page;
  int32_t m_pageIndex = -1;
  std::vector<StreamObj> m_streams;
};
