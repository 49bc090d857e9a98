/*
 * Builds a page of text runs for tests, on top of host functions that are replaced by small fakes.
 * TextPage swaps in the host tables, opens a session and creates the page; Add then makes a model
 * run together with a HostTexts::Text, whose address serves as the handle of the host element.
 * When the model cuts a run or removes blanks, the fake tables change the run lengths in that
 * Text. Tests can therefore compare the model with what the host still holds, through
 * HostTexts::Of and HostLength.
 */
#pragma once
#include <deque>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "host/content.h"
#include "host/core.h"
#include "host/objects.h"
#include "model/page.h"
#include "model/page_element.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"

/// The text elements of a host: each run is a number of characters.
struct HostTexts {
  struct Text {
    std::vector<int32_t> runs;
    // One word of client data for the element, whatever key the caller passes; 0 means that there
    // is none.
    std::uintptr_t firstWrapper = 0;
  };
  // A handle is the address of a Text, so just handles made by TextPage::Add may come here.
  static Text& Of(const void* element) { return *static_cast<Text*>(const_cast<void*>(element)); }
  // The sum of the runs in front: for {5, 2} the offsets are 0 and 5. A run equal to the number of
  // runs gives the whole length, which HostLength uses.
  static int32_t OffsetOf(const Text& text, int32_t run) {
    return std::accumulate(text.runs.begin(), text.runs.begin() + run, 0);
  }
  // Finds the run whose end lies behind the character: in {5, 2} character 4 is in run 0 and 5 in
  // run 1. Emptied runs are passed over. The character must lie inside the text, or the sum would
  // run past the last entry.
  static int32_t RunFor(const Text& text, int32_t character) {
    int32_t run = 0;
    while (OffsetOf(text, run + 1) <= character) ++run;
    return run;
  }

  // The table is built once and shared by the pages, as its functions capture nothing and find
  // their state through the handle. Acquire and release do nothing, because TextPage owns the
  // texts.
  static HostTable Read() {
    static const auto table =
        HostTableImpl<ContentReadTable>()
            .provide(HostElemGetType, [](auto) { return std::int32_t{kHostElemText}; })
            .provide(HostElemAcquire, [](auto) {})
            .provide(HostElemRelease, [](auto) {})
            .provide(HostTextElemGetNumRuns,
                     [](HostElem e) { return static_cast<int32_t>(Of(e).runs.size()); })
            .provide(HostTextElemGetRunForChar, [](HostElem e, int32_t c) { return RunFor(Of(e), c); })
            .provide(HostTextElemGetCharOffset, [](HostElem e, int32_t run) { return OffsetOf(Of(e), run); })
            .provide(HostTextElemGetRunNumChars,
                     [](HostElem e, int32_t run) { return Of(e).runs[static_cast<std::size_t>(run)]; });
    return table.slots();
  }
  static HostTable Write() {
    static const auto table =
        HostTableImpl<ContentWriteTable>()
            .provide(HostElemGetClientData, [](auto e, auto, auto) { return Of(e.object).firstWrapper; })
            .provide(HostElemSetClientData,
                     [](auto e, auto, auto, std::uintptr_t data) { Of(e.object).firstWrapper = data; })
            .provide(HostElemRemoveClientData, [](auto e, auto, auto) { Of(e.object).firstWrapper = 0; })
            .provide(HostTextElemSplitRun,
                     [](HostElem e, int32_t run, int32_t character) {
                       auto& runs = Of(e).runs;
                       // The character counts from the start of the element, not of the run.
                       // Cutting run 0 of {3, 2} at 1 gives {1, 2, 2}. The tail must be worked out
                       // before the head overwrites the old length.
                       const int32_t head = character - OffsetOf(Of(e), run);
                       const int32_t tail = runs[static_cast<std::size_t>(run)] - head;
                       runs[static_cast<std::size_t>(run)] = head;
                       runs.insert(runs.begin() + run + 1, tail);
                     })
            .provide(HostTextElemRemove, [](HostElem e, int32_t, int32_t character, int32_t count) {
              // The whole count is taken from the run that holds the first character. A run that
              // becomes empty stays in the list, so the numbers of later runs do not shift.
              Of(e).runs[static_cast<std::size_t>(RunFor(Of(e), character))] -= count;
            });
    return table.slots();
  }
};

/// A page of text runs in a run of the analysis. Its one font is 10 points high, each character 20 units
/// wide.
class TextPage {
 public:
  // The comma makes sure that the session exists before the page is created. The host tables are
  // members declared earlier, so they are already in place when the session starts.
  TextPage() : page((m_session = zqSession::NewSession(m_id, m_previous), new zqPage(true))) {
    page->SetRect({0, 6600, 0, 5100}, zqPathBoth);
    zqFontAttrsStruct font;
    // The first font in the cache gets the id 1, which Add gives to its runs.
    font.host.name = 1;
    m_session->m_doc.AddToFontCache(&font);
  }
  // The page goes first, while its session, the host texts and the tables still exist; the members
  // are destroyed after this body.
  ~TextPage() {
    zqCSO::Delete(page, true);
    zqSession::EndSession(m_id);
    zqSession::FreeSession(m_id, m_previous);
  }
  // A copy would delete the same page and end the same session twice.
  TextPage(const TextPage&) = delete;
  TextPage& operator=(const TextPage&) = delete;

  /// counts says how many characters each code stands for; without it, each stands for one. Backwards the
  /// first character stands at the right.
  zqTextRun* Add(const std::string& text, int32_t left, const std::string& counts = "",
                 bool backwards = false, zqCSO* parent = nullptr) {
    auto* run = new zqTextRun(false);
    const auto length = static_cast<int32_t>(text.size());
    run->SetText(text.c_str(), length, false);
    const std::wstring wide(text.begin(), text.end());
    run->SetUnicodeText(wide.c_str(), length);
    // One decimal digit for each code. A ligature for "fi" has the digit 2, so the digits must add
    // up to the length of the text.
    run->m_codeTextCounts = counts.empty() ? std::string(text.size(), '1').c_str() : counts.c_str();
    run->m_codeUnicodeCounts = run->m_codeTextCounts;
    const int32_t codes = run->m_codeTextCounts.length();
    run->m_codeByteCounts = std::string(static_cast<std::size_t>(codes), '1').c_str();
    std::fill_n(run->AllocateBytes(codes), codes, uint8_t{'x'});
    // In a text of nothing but blanks both searches find nothing: the last position becomes -1,
    // the blanks count as trailing, and leading blanks and content are 0.
    const std::size_t blanks = std::min(text.find_first_not_of(' '), text.size());
    run->m_trailBlanks = length - 1 - static_cast<int32_t>(text.find_last_not_of(' '));
    run->m_leadBlanks = blanks == text.size() ? 0 : static_cast<int32_t>(blanks);
    run->m_contentChars = length - run->m_leadBlanks - run->m_trailBlanks;
    run->m_spaceWidth = kWidth;
    run->m_hSize = run->m_vSize = 10;
    run->m_fontId = 1;
    run->m_visible = true;
    run->m_baseline = {130, left};
    run->SetWritingMode(zqWriteLrTb, false);
    zqRect bounds;
    zqRect* rects = run->AllocateRects(length);
    for (int32_t i = 0; i < length; ++i) {
      // Backwards, four letters from 1000 stand at 1060, 1040, 1020 and 1000.
      const int32_t x = left + kWidth * (backwards ? length - 1 - i : i);
      rects[i] = {100, 140, x, x + kWidth};
    }
    run->CheckForInvalidCharRects();
    // The array has one entry more than there are letters, and the box takes it in too.
    for (int32_t i = 0; i <= length; ++i) bounds.Enclose(rects[i]);
    run->SetRect(bounds, zqPathBoth);
    run->SetOutline(bounds, zqPathBoth);
    run->CalculateGlyphTypes();
    run->m_contentKind = VylCntText;
    // The host counts codes and not letters, so a ligature is one character there.
    m_texts.push_back({{codes}});
    run->AttachPDEObject(new VylPDEObj(reinterpret_cast<HostElem>(&m_texts.back()), 0, 0, VylPDERuns), false);
    (parent ? parent : page)->Append(run);
    return run;
  }

  std::string Text() const {
    zqTmpStr<char> text;
    page->GetTextString(text);
    return static_cast<const char*>(text);
  }
  /// How many characters the page still has.
  int32_t HostLength() const {
    int32_t length = 0;
    for (const auto& text : m_texts)
      length += HostTexts::OffsetOf(text, static_cast<int32_t>(text.runs.size()));
    return length;
  }
  zqSessionData& Session() { return *m_session; }

  static constexpr int32_t kWidth = 20;

 private:
  static HostTable Core() {
    static const auto table = HostTableImpl<CoreTable>()
                                  .provide(HostErrorPushHandler, [](void*, HostErrorHandler) {})
                                  .provide(HostErrorPopHandler, [] {})
                                  .provide(HostAtomGetString, [](HostAtom) { return "Times"; });
    return table.slots();
  }
  static HostTable Objects() {
    static const auto table =
        HostTableImpl<ObxTable>().provide(HostObjIsIndirect, [](ObxObj) { return HostBool{0}; });
    return table.slots();
  }
  const HostTableSwap<CoreTable> m_core{Core()};
  const HostTableSwap<ObxTable> m_objects{Objects()};
  const HostTableSwap<ContentReadTable> m_read{HostTexts::Read()};
  const HostTableSwap<ContentWriteTable> m_write{HostTexts::Write()};
  // A deque keeps the addresses of its elements when more are pushed to the end; the handles
  // depend on that.
  std::deque<HostTexts::Text> m_texts;
  uint32_t m_id = 0, m_previous = 0;
  zqSessionData* m_session;

 public:
  // Must stay declared after m_session, which its initializer assigns.
  zqPage* const page;
};
