#include "ks/cleanup/pagination/find_doc_artifacts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <deque>
#include <map>
#include <memory>
#include <set>

#include "ks/cleanup/pagination/candidate_groups.h"
#include "ks/common/directions.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/structure/page_data/page_data.h"
#include "model/cso.h"
#include "run/keeper_names.h"

namespace {

using Members = std::vector<zqArtCandidate>;

template <class Record, class Action>
void ForEachRecord(const zqRecordStore<Record>* records, Action action) {
  for (uint32_t i = 1; records != nullptr && i < records->Num(); ++i) {
    if (const Record* record = records->Get(i)) action(*record);
  }
}

/// What the pages have made artifacts already counts as paragraphs of one line, which are kept in made.
void AddCurrentPageArtifacts(const zqList* artifacts, std::deque<zqPGData>& made, zqCandidateGroups& groups) {
  for (const zqPageArt& artifact : PayloadsOf<zqPageArt>(artifacts)) {
    for (const zqPageArtData& item : artifact.m_items) {
      zqPGData& record = made.emplace_back();
      record.m_lineCount = 1;
      record.m_baseline = static_cast<float>(artifact.m_baseline);
      record.m_orientation = artifact.m_orientation;
      record.m_writingMode = artifact.m_writingMode;
      record.m_page = item.m_page;
      record.m_text = item.m_text;
      record.m_unicode = item.m_unicode;
      record.m_rect = artifact.m_rect;
      groups.AddDataToLists(artifact.m_edges, record);
    }
  }
}

/// In tenths of a point, so that sizes that went through a matrix still compare equal.
int32_t SizeOf(const zqPGData& record) { return zqClampCoord(std::round(10.0 * record.m_font.vSize)); }

/// The size that most characters of the document have.
int32_t BodySize(const zqPgPtrArray* paragraphs) {
  std::map<int32_t, int64_t> characters{{0, 0}};
  ForEachRecord(paragraphs, [&](const zqPGData& record) {
    characters[SizeOf(record)] += int64_t{record.m_unicode.Get().length()} * record.m_font.count;
  });
  return std::max_element(characters.begin(), characters.end(),
                          [](const auto& a, const auto& b) { return a.second < b.second; })
      ->first;
}

/// Several members may stand on one page, as the first lines of its text do. They do not recur for that.
size_t CountPages(const Members& members) {
  size_t pages = 0;
  for (size_t i = 0; i < members.size(); ++i)
    pages += i == 0 || members[i].record->m_page != members[i - 1].record->m_page;
  return pages;
}

/// Whether half of the texts look like one that stood there on the page before, or on the one before that.
bool Repeats(const Members& members) {
  constexpr size_t kLookBack = 4, kLeastRepeats = 3;
  size_t repeats = 0;
  for (size_t i = 0; i < members.size(); ++i) {
    const auto at = members.begin() + static_cast<std::ptrdiff_t>(i);
    repeats += std::any_of(at - static_cast<std::ptrdiff_t>(std::min(i, kLookBack)), at,
                           [&](const zqArtCandidate& earlier) {
                             const int32_t pages = at->record->m_page - earlier.record->m_page;
                             return (pages == 1 || pages == 2) && earlier.shape == at->shape;
                           });
  }
  return repeats >= std::max(members.size() / 2, kLeastRepeats);
}

/// Whether most are larger than the body.
bool AreLarge(const Members& members, int32_t bodySize) {
  return 2 * std::ranges::count_if(
                 members, [&](const zqArtCandidate& member) { return SizeOf(*member.record) > bodySize; }) >
         std::ssize(members);
}

/// The title of a slide stays where it is while the slide is built up, page after page, and then the next one
/// takes its place. A large running head is one text, or one for each side, and that of a chapter stays
/// longer.
bool AreTitlesOfSlides(const Members& members, int32_t bodySize) {
  constexpr size_t kSides = 2, kPagesOfASlide = 6;
  std::set<int32_t> shapes;
  for (const zqArtCandidate& member : members) shapes.insert(member.shape);
  return AreLarge(members, bodySize) && shapes.size() > kSides &&
         kPagesOfASlide * shapes.size() > members.size();
}

/// Whether four of five pages have a text there, whatever it says, as a dictionary has. The titles of slides
/// do so too, but are larger than the body.
bool IsOnMostPages(const Members& members, uint32_t parity, size_t pages, int32_t bodySize) {
  return CountPages(members) >= (parity == zqAllPages ? 4 : 2) * pages / 5 && !AreLarge(members, bodySize);
}

/// Whether each is a number and no more, that counts on with the pages. In a short document there are but
/// two. The numbers of steps or weeks, with a page for each, are set as large as headlines.
bool NumberThePages(const Members& members, int32_t bodySize) {
  constexpr size_t kMostDigits = 4;
  std::set<int32_t> ahead;  // of the page's place in the document
  for (const zqArtCandidate& member : members) {
    const zqTmpStr<char> trimmed = Trimmed(member.record->m_text);
    const std::string_view text = View(trimmed);
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || text.size() > kMostDigits) return false;
    ahead.insert(number - member.record->m_page);
  }
  return ahead.size() == 1 && CountPages(members) > 1 && !AreLarge(members, 3 * bodySize / 2);
}

std::unique_ptr<zqArtTemplate> TemplateOf(const zqCandidateGroups::Taken& group) {
  auto made = std::make_unique<zqArtTemplate>();
  for (const zqArtCandidate& member : group.members) {
    made->m_rect.Enclose(member.rect);
    made->m_maxLines = std::max(made->m_maxLines, member.record->m_lineCount);
  }
  made->m_orientation = group.members.front().record->m_orientation;
  made->m_writingMode = group.members.front().record->m_writingMode;
  made->m_location = zqDocData::GetLocationIndex(zqMatchAll, made->m_rect);
  made->m_match = zqArtTemplate::IsMultiLine(made->m_maxLines) ? zqMatchAll : group.kind;
  return made;
}

bool CreateTemplates(zqCandidateGroups& groups, size_t pages, int32_t bodySize, zqList& templates) {
  constexpr size_t kFew = 4, kShortDocument = 12;
  const size_t least = std::max<size_t>(pages / 3, kFew), fewest = pages < kShortDocument ? 2 : least;
  for (auto group = groups.TakeLargest(); group.members.size() >= fewest; group = groups.TakeLargest()) {
    const bool numbers = NumberThePages(group.members, bodySize);
    if (!numbers && CountPages(group.members) < least) continue;
    uint32_t parity = 0;
    for (const zqArtCandidate& member : group.members) parity |= zqParityOf(member.record->m_page);
    const bool repeats = Repeats(group.members) && !AreTitlesOfSlides(group.members, bodySize);
    if (!numbers && !repeats && !IsOnMostPages(group.members, parity, pages, bodySize)) continue;
    if (!templates.Append(zqArtTemplate::Key(group.edge, parity), nullptr, TemplateOf(group).release(),
                          zqOwnedToo))
      return false;
  }
  return true;
}

/// A paragraph with the room that its leading asks for before and after it.
zqRect WithLeading(const zqPGData& record) {
  const zqWritingMode mode = zqCSO::CalcEffectiveWritingMode(record.m_writingMode, record.m_orientation);
  zqRect rect = record.m_rect;
  if (!zqEdges::IsDirected(mode)) return rect;
  const bool horizontal = IsModeOfRows(mode);
  const int32_t extent = LengthAcross(rect, horizontal);
  const double leading = record.m_placement.m_leading;
  const int32_t room = leading > 0 ? zqClampCoord(record.m_lineCount * leading + 0.5) - extent : extent / 5;
  rect.Inflate(horizontal ? 0 : room, horizontal ? room : 0);
  return rect;
}

/// Draws the limits in to an object that lies beyond the template, seen from its edges.
void ModifyLimits(uint32_t edges, const zqRect& object, const zqRect& found, zqRect& limits) {
  zqRect beyond;
  if ((edges & zqDirTop) != 0 && found.bottom < object.top) beyond.top = object.top;
  if ((edges & zqDirBottom) != 0 && object.bottom < found.top) beyond.bottom = object.bottom;
  if ((edges & zqDirLeft) != 0 && found.right < object.left) beyond.left = object.left;
  if ((edges & zqDirRight) != 0 && object.right < found.left) beyond.right = object.right;
  limits.Enclose(beyond);
}

}  // namespace

zqFindDocArtifacts::zqFindDocArtifacts(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeArtifact;
  SetProcessingOption(zqOptionNoPageData);
}

bool zqFindDocArtifacts::Process(zqCSO* document) {
  if (RecognitionMode() != zqModeTag) return true;
  FindDocKeepers();
  if (m_paragraphData == nullptr) return true;
  if (m_artifactData != nullptr) return SetError(zqStatusNoObject, "ArtifactData already exists");
  if (!NewKeeperList(zqKeeperDoc, kArtifactDataKeeper, m_artifactData)) return SetError(zqStatusNoObject);

  std::deque<zqPGData> ofArtifacts;
  zqCandidateGroups groups;
  AddCurrentPageArtifacts(FindKeeperList(*this, zqKeeperDoc, kDocArtifactDataKeeper), ofArtifacts, groups);
  ForEachRecord(m_paragraphData, [&](const zqPGData& record) {
    if (zqIsPageLocation(record.m_artifactLocation))
      groups.AddDataToLists(zqPageLocations[static_cast<size_t>(record.m_artifactLocation)], record);
  });
  groups.ReduceCandidates();
  const auto pages = static_cast<size_t>(std::max(PageIndex(), 0));
  if (!CreateTemplates(groups, pages, BodySize(m_paragraphData), *m_artifactData))
    return SetError(zqStatusNoMemory);
  FixupTemplates(document->m_visRect);
  return true;
}

void zqFindDocArtifacts::FixupTemplates(const zqRect& page) {
  for (zqListElement* e = m_artifactData->Head(); e != nullptr; e = e->Next()) {
    zqArtTemplate& found = PayloadOf<zqArtTemplate>(e);
    uint32_t edges = zqArtTemplate::EdgesOf(e->Numeric());
    if (CheckIfBetterDirection(page, found.m_rect, edges, found.m_match))
      e->Numeric(zqArtTemplate::Key(edges, e->Numeric() & zqAllPages));
    WidenTowardBody(found, e->Numeric());
  }
}

/// Only where all four sides match does the distance depend on the edge, so only such templates move.
bool zqFindDocArtifacts::CheckIfBetterDirection(const zqRect& page, const zqRect& rect, uint32_t& edges,
                                                zqMatchDir kind) {
  uint32_t best = 0;
  if (kind != zqMatchAll || !GetDist(page, rect, edges, kind, best)) return false;
  const uint32_t before = edges;
  for (const uint32_t location : zqPageLocations) {
    uint32_t distance = 0;
    if (!GetDist(page, rect, location, kind, distance) || distance >= best) continue;
    best = distance;
    edges = location;
  }
  return edges != before;
}

void zqFindDocArtifacts::WidenTowardBody(zqArtTemplate& found, uint32_t key) const {
  const uint32_t edges = zqArtTemplate::EdgesOf(key);
  zqRect body;
  ForEachRecord(m_paragraphData, [&](const zqPGData& record) {
    if (zqArtTemplate::IsOnPage(key, record.m_page))
      ModifyLimits(edges, WithLeading(record), found.m_rect, body);
  });
  ForEachRecord(m_diagramData, [&](const zqDgmData& record) {
    if (zqArtTemplate::IsOnPage(key, record.m_page)) ModifyLimits(edges, record.m_rect, found.m_rect, body);
  });
  if (body.top != zqUnsetCoord) found.m_rect.bottom = body.top;
  if (body.bottom != zqUnsetCoord) found.m_rect.top = body.bottom;
  if (body.left != zqUnsetCoord) found.m_rect.right = body.left;
  if (body.right != zqUnsetCoord) found.m_rect.left = body.right;
}
