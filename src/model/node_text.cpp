// Edits of the page text that a node covers.

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>

#include "foundation/rect.h"
#include "host/atoms.h"
#include "host/content.h"
#include "host/frame.h"
#include "host/path_split.h"
#include "model/node.h"
#include "model/page_element.h"

namespace {

constexpr int32_t kEditsRefused = 0x40000003;

/// The runs of a text element that a wrapper covers.
struct Runs {
  HostElem text;
  int32_t first;
  int32_t last;
};

bool GetRuns(const VylPDEObj* element, Runs& out) {
  if (element == nullptr || HostElemGetType(element->m_element) != kHostElemText) return false;
  // Leaves through the host's error frame, so callers must not have changed anything before they
  // ask for the runs.
  if ((element->m_flags & VylPDERefuseEdits) != 0) hostRaise(kEditsRefused);
  // A first run of -1 means the whole element: with three runs that is 0 to 2. An element without
  // runs gives a last run of -1 and is turned down below.
  const bool whole = element->m_first == -1;
  out = {element->m_element, whole ? 0 : element->m_first,
         whole ? HostTextElemGetNumRuns(element->m_element) - 1 : element->m_last};
  return out.first >= 0 && out.last >= out.first;
}

/// After runs came or went behind a wrapper's own, the wrappers that follow name theirs anew.
void ShiftOthers(const VylPDEObj* edited, int32_t after, int32_t change) {
  // Example: wrappers cover runs 0 to 1, 2 to 2 and 3 to 4. If the first gains a run, the others
  // become 3 to 3 and 4 to 5. The caller corrects the edited one itself, and one that covers the
  // whole element, with -1, is left alone.
  if (change == 0) return;
  auto* other = reinterpret_cast<VylPDEObj*>(
      HostElemGetClientData(edited->m_element, hostExtension, SL_Atoms::PDETextRef_K));
  for (; other != nullptr; other = other->m_nextSibling) {
    if (other == edited || other->m_first <= after) continue;
    other->m_first += change;
    other->m_last += change;
  }
}

/// Moves a matrix along the axis on which the text advances. A file may set its text at any place, in any
/// size.
void Move(HostMatrix& matrix, const HostPoint& advance, int64_t step) {
  HostFixed& place = advance.h == 0 ? matrix.v : matrix.h;
  // The sum is made in 64 bits and then clamped, so a far-off place cannot overflow.
  place = zqClampCoord(place + step);
}

/// The way that a character takes back, which is as long as the given one, if any.
int64_t StepBack(const HostPoint& advance, HostFixed given) {
  const int64_t step = advance.h == 0 ? advance.v : advance.h;
  if (given == 0) return -step;
  return step < 0 ? std::abs(int64_t{given}) : -std::abs(int64_t{given});
}

std::string Codes(const Runs& runs, int32_t run) {
  // The first call asks for the length alone, the second fills the bytes.
  std::string codes(static_cast<std::size_t>(HostTextElemGetText(runs.text, kHostByRun, run, nullptr)), '\0');
  if (!codes.empty()) HostTextElemGetText(runs.text, kHostByRun, run, codes.data());
  return codes;
}

}  // namespace

// Puts the code into the neighbouring run first, so that it gets that run's font, then splits it
// off as a run of its own and makes it invisible.
bool VylNode::AddChar(uint16_t code, bool atEnd) {
  Runs runs;
  if (!GetRuns(m_element, runs)) return false;
  const int32_t run = atEnd ? runs.last : runs.first;
  const int32_t start = HostTextElemGetCharOffset(runs.text, run);
  // Counted before the change, to tell afterwards whether a character was really gained.
  const int32_t count = HostTextElemGetRunNumChars(runs.text, run);
  std::string added;
  // The font's code length is read off the run's first character. With two bytes, code 0x0041 is
  // added as 00 41, otherwise as 41 alone.
  if (HostTextElemGetNumChars(runs.text, kHostByChar, start) == 2) added += static_cast<char>(code >> 8);
  added += static_cast<char>(code);
  const std::string codes = atEnd ? Codes(runs, run) + added : added + Codes(runs, run);
  HostTextElemReplaceChars(runs.text, kHostByRun, run, codes.data(), static_cast<int32_t>(codes.size()));
  if (!atEnd) {
    // By what the new character really takes, so that the others stay where they are.
    HostMatrix matrix{};
    HostTextElemGetMatrix(runs.text, kHostByRun, run, &matrix);
    HostPoint step{};
    // The new character stands first in the run by now, so start names it.
    HostTextElemGetWritingMode(runs.text, kHostByCharOnPage, start, &step);
    matrix.h = zqClampCoord(int64_t{matrix.h} - step.h);
    matrix.v = zqClampCoord(int64_t{matrix.v} - step.v);
    HostTextElemSetTextMatrix(runs.text, run, &matrix);
  }
  // The code may have fallen in with bytes before it that made no character.
  if (count == 0 || HostTextElemGetRunNumChars(runs.text, run) <= count) return true;

  // With a run that starts at 10 and had 4 characters, the split is before 14 for a blank at the
  // end and before 11 for one in front.
  HostTextElemSplitRun(runs.text, run, start + (atEnd ? count : 1));
  if (m_element->m_last != -1) ++m_element->m_last;
  ShiftOthers(m_element, runs.first, 1);
  HostTextState invisible{};
  invisible.flags = kHostRenderMode;
  invisible.renderMode = kHostInvisibleText;
  // After the split run still names the front part, which is the blank if it was put there; a
  // blank at the end is in the part behind.
  HostTextElemSetTextState(runs.text, atEnd ? run + 1 : run, &invisible);
  return true;
}

bool VylNode::AddChar(HostFont font, uint16_t code, bool atEnd, HostFixed advance, HostFixed hSize,
                      HostFixed vSize) {
  Runs runs;
  if (!GetRuns(m_element, runs)) return false;
  const int32_t run = atEnd ? runs.last : runs.first;
  HostGState state{};
  HostTextElemGetGState(runs.text, kHostByRun, run, &state, sizeof state);
  HostTextState text{};
  HostTextElemGetTextState(runs.text, kHostByRun, run, &text, sizeof text);
  // The width comes from hSize through the matrix, so a scaling taken over from the neighbour
  // would stretch it again.
  text.horizontalScaling = kHostFixedOne;
  text.flags |= kHostRenderMode;
  text.renderMode = kHostInvisibleText;
  HostMatrix matrix{}, second{};
  HostTextElemGetMatrix(runs.text, kHostByRun, run, &matrix);
  HostTextElemGetTextMatrix(runs.text, kHostByRun, run, &second);
  // Of the neighbour's matrix just the place is kept; the size is the caller's.
  matrix = {hSize, 0, 0, vSize, matrix.h, matrix.v};

  HostPoint step{};
  if (atEnd) {
    // The advance of the whole run leads from its start to its end, where the new run begins.
    HostTextElemGetWritingMode(runs.text, kHostByRunOnPage, run, &step);
    for (HostMatrix* const each : {&matrix, &second}) Move(*each, step, step.h == 0 ? step.v : step.h);
  } else {
    HostTextElemGetWritingMode(runs.text, kHostByCharOnPage, HostTextElemGetCharOffset(runs.text, run),
                               &step);
    // In front, the first character mainly gives the direction; the distance is the new
    // character's advance, or that first character's when none is given.
    for (HostMatrix* const each : {&matrix, &second}) Move(*each, step, StepBack(step, advance));
  }
  const char byte = static_cast<char>(code);
  const int32_t before = HostTextElemGetNumRuns(runs.text);
  HostTextElemAdd(runs.text, kHostByRun, atEnd ? runs.last + 1 : runs.first, &byte, 1, font, &state,
                  sizeof state, &text, sizeof text, &matrix, &second);
  // Measured rather than assumed, so that the wrappers follow what the host really did; without
  // growth they stay as they are.
  const int32_t grown = HostTextElemGetNumRuns(runs.text) - before;
  if (m_element->m_last != -1) m_element->m_last += grown;
  ShiftOthers(m_element, runs.first, grown);
  return true;
}

// Works on the last run for both ends. If it starts at 10 and has 5 characters, removing 2 takes
// 13 and 14 from the end, or else 10 and 11.
bool VylNode::RemoveChars(bool fromEnd, int32_t count) {
  Runs runs;
  if (!GetRuns(m_element, runs)) return false;
  const int32_t length = HostTextElemGetRunNumChars(runs.text, runs.last);
  // Keeps the removal within this run, however many characters are asked for.
  count = std::min(count, length);
  if (count <= 0) return true;
  const int32_t before = HostTextElemGetNumRuns(runs.text);
  const int32_t start = HostTextElemGetCharOffset(runs.text, runs.last);
  HostTextElemRemove(runs.text, kHostByChar, fromEnd ? start + length - count : start, count);
  // Fewer runs mean that the host dropped the emptied one, so the numbers have to follow.
  if (HostTextElemGetNumRuns(runs.text) >= before) return true;
  if (m_element->m_last != -1) --m_element->m_last;
  if (runs.first == runs.last) m_element->m_flags |= VylPDEEmptied;
  ShiftOthers(m_element, runs.first, -1);
  return true;
}

bool VylNode::SplitAt(int32_t index, VylNode& other) {
  // An index of 0 would leave the first part empty.
  if (index <= 0 || m_element == nullptr || (m_contentKind != VylCntPath && m_contentKind != VylCntText))
    return false;
  const HostElem element = m_element->m_element;
  const int32_t kind = HostElemGetType(element);
  std::unique_ptr<VylPDEObj> second;

  if (m_contentKind == VylCntPath) {
    if (kind != kHostElemPath) return false;
    const auto owner = reinterpret_cast<HostContent>(
        HostElemGetClientData(element, hostExtension, SL_Atoms::ContentOwner_K));
    if (owner == nullptr || HostElemGetType(owner) != kHostElemContent) return false;
    const HostElem rest = PDEPathSplit(owner, element, index);
    if (rest == nullptr || rest == element) return false;
    // The rest carries the same owner, so it can be split again in its turn.
    HostElemSetClientData(rest, hostExtension, SL_Atoms::ContentOwner_K,
                          reinterpret_cast<std::uintptr_t>(owner));
    second = std::make_unique<VylPDEObj>(rest);
  } else {
    Runs runs;
    if (kind != kHostElemText || (m_element->m_flags & VylPDERuns) == 0 || !GetRuns(m_element, runs))
      return false;
    // The index counts from the wrapper's first character. If that is 20, index 5 means character
    // 25, and there must be such a character for the second part.
    const int64_t at = int64_t{HostTextElemGetCharOffset(element, runs.first)} + index;
    const int32_t end =
        HostTextElemGetCharOffset(element, runs.last) + HostTextElemGetRunNumChars(element, runs.last);
    if (at >= end) return false;
    const auto character = static_cast<int32_t>(at);
    const int32_t run = HostTextElemGetRunForChar(element, character);
    // At the start of a run nothing needs cutting: the second part begins with this run and the
    // first ends one before. That leaves at least one run in front, as the character lies behind
    // the first run's start.
    if (HostTextElemGetCharOffset(element, run) == character) {
      second = std::make_unique<VylPDEObj>(element, run, runs.last, VylPDERuns);
      m_element->m_last = run - 1;
    } else {
      // One run becomes two: the first part ends with run, the second starts at run + 1 and ends
      // one later than before.
      HostTextElemSplitRun(element, run, character);
      ShiftOthers(m_element, runs.first, 1);
      second = std::make_unique<VylPDEObj>(element, run + 1, runs.last + 1, VylPDERuns);
      m_element->m_last = run;
    }
    // A wrapper that covered the whole element must name its first run now, or it would claim the
    // second part too.
    m_element->m_first = runs.first;
  }
  // Has to come before the attachment, because the assignment empties other and deletes its page
  // element.
  other = *this;
  // Read before the link is changed, so that the second wrapper goes between the first and its old
  // follower.
  VylPDEObj* next = m_element->m_nextSibling;
  m_element->SetPageSibling(second.get());
  second->SetPageSibling(next);
  other.AttachPDEObject(second.release(), false);
  return true;
}
