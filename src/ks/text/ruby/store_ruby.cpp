/*
 * Turns the records of rubies and warichu into containers in the page's tree. Process first maps
 * serial numbers to the runs that exist now, then saves the rubies, joins warichu that were broken
 * over lines, saves those, and at last deletes lines and paragraphs left empty. The map is shared
 * by all these steps, so whatever cuts a line must go through Cut, which keeps it up to date. A
 * record whose runs can no longer be found is not an error: a ruby's line goes back as plain text,
 * and a warichu stays as it is.
 */
#include "ks/text/ruby/store_ruby.h"

#include <algorithm>

#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/paragraphs/paragraph_ks.h"
#include "ks/text/ruby/line_matrix.h"
#include "ks/text/ruby/ruby_records.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_run.h"

namespace {

constexpr uint16_t kConfidence = 90;
constexpr int64_t kSameEdge = 5;  // so little of a line beyond the base text is not cut off
constexpr int64_t kMargin = 800;  // what stands this close to the page's side ends or begins its line

/// A new container at the end of another; null when it finds no place.
zqContainer* AppendPart(zqContainer& whole, const char* tag) {
  return zqPlace(zqNewContainer(tag), whole, &zqCSO::Append);
}

// Falls back to the page, so that a ruby's line finds a place even when its region is gone.
zqCSO& RegionOr(zqCSO& page, uint32_t serial) {
  zqObjBag_It<zqCSO> regions(page, zqTypeRegion);
  while (zqCSO* region = regions++) {
    if (region->m_serial == serial) return *region;
  }
  return page;
}

}  // namespace

zqSaveRubyWarichu::zqSaveRubyWarichu(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqRunOnEveryPage);
  m_changes[zqModifyCreated] = zqTypeContainer | zqTypeAnnot;
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqSaveRubyWarichu::ShouldProcess(zqCSO* page) {
  // What the page knows of its glyphs may be that of another layer, and a ruby must come back in any case.
  return page == nullptr || page->HasGlyphType(zqGlyphsFarEast) ||
         GetKeeper(zqKeeperPage, zqRubyKeeper) != nullptr;
}

bool zqSaveRubyWarichu::Process(zqCSO* page) {
  m_pageRect = page->m_visRect;
  for (zqTextRun* run : zqAllRunsOf(*page)) m_runs[run->m_serial] = run;
  bool good = true;
  // Rubies come before notes because cutting their base lines may replace runs that the notes look
  // up later. After a failure the remaining records are skipped.
  for (zqRubyWarichuStruct* ruby : RecordsOf(zqRubyKeeper)) good = good && SaveRuby(*page, *ruby);
  const std::vector<zqRubyWarichuStruct*> notes = RecordsOf(zqWarichuKeeper);
  CombineWarichus(notes);
  for (const zqRubyWarichuStruct* note : notes) good = good && SaveWarichu(*note);
  // Emptied before the cleaning deletes anything, so that no pointers outlive the pass.
  m_runs = {};
  if (good) CleanUpEmptyKids(*page);
  return good;
}

std::vector<zqRubyWarichuStruct*> zqSaveRubyWarichu::RecordsOf(const char* keeper) const {
  std::vector<zqRubyWarichuStruct*> records;
  for (auto& record : PayloadsOf<zqRubyWarichuStruct>(FindKeeperList(*this, zqKeeperPage, keeper)))
    records.push_back(&record);
  return records;
}

zqTextRun* zqSaveRubyWarichu::FindRun(uint32_t serial) const {
  const auto found = m_runs.find(serial);
  return found != m_runs.end() ? found->second : nullptr;
}

// --- Ruby

bool zqSaveRubyWarichu::SaveRuby(zqCSO& page, zqRubyWarichuStruct& record) {
  if (record.rubyLine == nullptr) return true;
  zqTextLine* base = MakeRubyBaseTLine(record);
  // Without a base text the ruby's line returns as an ordinary one: before the line of the first
  // base run, before that run itself if it has no line, or else at the end of the region.
  if (base == nullptr) {
    zqCSO* place = FindRun(record.firstBaseRun);
    if (zqCSO* line = place != nullptr ? place->GetMy(zqTypeTextLine) : nullptr) place = line;
    zqTextLine* line = record.rubyLine.get();
    if (!(place != nullptr ? place->InsertBefore(line) : RegionOr(page, record.region).Append(line)))
      return false;
    // Ownership passes on only after the tree has taken the line. Until then the record still owns
    // it, also when the insertion fails.
    static_cast<void>(record.rubyLine.release());
    return true;
  }

  // The container is placed while the base line still marks the spot; only then does that line
  // move into it.
  zqContainer* ruby = zqPlace(zqNewContainer("Ruby"), *base, &zqCSO::InsertBefore);
  zqContainer* baseText = ruby != nullptr ? AppendPart(*ruby, "RB") : nullptr;
  if (baseText == nullptr || !baseText->Append(base)) return false;
  zqContainer* rubyText = AppendPart(*ruby, "RT");
  if (rubyText == nullptr || !rubyText->Append(record.rubyLine.get())) return false;
  static_cast<void>(record.rubyLine.release());
  SetConfidence(*ruby, kConfidence);
  ruby->CalculateBounds(true, zqDefaultShift);
  return true;
}

zqTextLine* zqSaveRubyWarichu::MakeRubyBaseTLine(const zqRubyWarichuStruct& ruby) {
  zqTextRun *first = FindRun(ruby.firstBaseRun), *last = FindRun(ruby.lastBaseRun);
  if (first == nullptr || last == nullptr || !first->Parent()->IsOfType(zqTypeTextLine)) return nullptr;
  auto* line = static_cast<zqTextLine*>(first->Parent());
  // Both places are read before any cut, since a cut may replace the runs that first and last
  // point to.
  const int32_t start = first->Start(), end = last->End();
  // For a line from 100 to 500 and a base from 200 to 300, the first cut leaves 200 to 500 and the
  // second 200 to 300. With a base from 104 the first cut is left out, as 105 is not less than
  // 104. If a cut gives no second part, the line is kept as it is.
  if (zqTextLine* piece = line->Start() + kSameEdge < start ? Cut(*line, start) : nullptr) line = piece;
  if (end + kSameEdge < line->End()) Cut(*line, end);
  return line;
}

zqTextLine* zqSaveRubyWarichu::Cut(zqTextLine& line, int32_t at) {
  // A compressed run that is cut may be replaced.
  for (const zqTextRun* run : zqAllRunsOf(line)) m_runs.erase(run->m_serial);
  zqTextLine* rest = zqCutLine(line, at, line.EffectiveWritingMode() != zqWriteTbRl);
  for (zqTextLine* part : {&line, rest}) {
    // Even when nothing was split off, the runs of the line itself must be entered again, for they
    // were erased above.
    if (part == nullptr) continue;
    for (zqTextRun* run : zqAllRunsOf(*part)) m_runs[run->m_serial] = run;
  }
  return rest;
}

// --- Warichu

bool zqSaveRubyWarichu::IsWhole(const zqRubyWarichuStruct& note) const {
  // Serial number 0 stands for a bracket that was not found and does not make a note incomplete. A
  // number that leads to no run does.
  const auto isThere = [this](uint32_t serial) { return serial == 0 || FindRun(serial) != nullptr; };
  return !note.runs.empty() && std::all_of(note.runs.begin(), note.runs.end(), isThere) &&
         isThere(note.openingRun) && isThere(note.closingRun);
}

void zqSaveRubyWarichu::CombineWarichus(const std::vector<zqRubyWarichuStruct*>& notes) const {
  constexpr int32_t kSlack = 20;  // units
  const auto goesOn = [this](const zqRubyWarichuStruct& note, const zqRubyWarichuStruct& next) {
    // IsWhole must be asked before the rectangles are read, because FindRun may answer null.
    if (note.closingRun != 0 || next.openingRun != 0 || !IsWhole(next)) return false;
    const zqRect &last = FindRun(note.runs.back())->m_visRect, &first = FindRun(next.runs.front())->m_visRect;
    const int64_t gap = int64_t{first.top} - last.bottom;
    // The note must end near the right side of the page and go on near the left, a little lower.
    // If the next run is 100 high, its top may lie up to 220 below the bottom of the last one.
    return int64_t{m_pageRect.right} - last.right <= kMargin &&
           int64_t{first.left} - m_pageRect.left <= kMargin && gap > 0 &&
           gap <= 2 * int64_t{first.Height()} + kSlack;
  };
  for (auto at = notes.begin(); at != notes.end();) {
    zqRubyWarichuStruct& note = **at++;
    if (note.openingRun == 0 || !IsWhole(note)) continue;
    // Each part taken over extends the note, so the next is compared with the newest end. A
    // closing bracket taken over ends the chain. The parts are emptied, which makes IsWhole false
    // and keeps SaveWarichu from saving them twice.
    for (; at != notes.end() && goesOn(note, **at); ++at) {
      note.runs.insert(note.runs.end(), (*at)->runs.begin(), (*at)->runs.end());
      note.closingRun = (*at)->closingRun;
      (*at)->runs.clear();
    }
  }
}

bool zqSaveRubyWarichu::SaveWarichu(const zqRubyWarichuStruct& note) {
  if (!IsWhole(note)) return true;
  // Placed before the first run of the text while that is still in its line; the runs are then
  // moved in, which may leave their lines empty.
  zqContainer* warichu =
      zqPlace(zqNewContainer("Warichu"), *FindRun(note.runs.front()), &zqCSO::InsertBefore);
  const auto add = [&](const char* tag, const std::vector<uint32_t>& runs) {
    // No bracket, so its part is left out and this counts as success.
    if (runs.front() == 0) return true;
    zqContainer* part = AppendPart(*warichu, tag);
    return part != nullptr &&
           std::all_of(runs.begin(), runs.end(), [&](uint32_t run) { return part->Append(FindRun(run)); });
  };
  // The order of these calls is the order of the parts in the container.
  if (warichu == nullptr || !add("WP", {note.openingRun}) || !add("WT", note.runs) ||
      !add("WP", {note.closingRun}))
    return false;
  SetConfidence(*warichu, kConfidence);
  warichu->CalculateBounds(true, zqDefaultShift);
  return true;
}

void zqSaveRubyWarichu::CleanUpEmptyKids(zqCSO& page) {
  if (!page.IsOfType(zqTypePage)) return;
  for (zqParagraph* paragraph : zqParagraphKS::ParagraphsOf(page)) {
    // Lines go before their paragraph is counted, since deleting them may be what empties it.
    for (zqTextLine* line : zqLinesOf(*paragraph)) {
      if (line->NumKids(true) == 0) zqCSO::Delete(line, false);
    }
    if (paragraph->NumKids(true) == 0) zqCSO::Delete(paragraph, false);
  }
}
