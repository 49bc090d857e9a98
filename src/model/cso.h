#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/on_demand.h"
#include "foundation/outline.h"
#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "model/color.h"
#include "model/cso_types.h"
#include "model/edges.h"
#include "model/node.h"
#include "model/scratch_word.h"
#include "run/layers_seen.h"

class OneDSet;
class zqAlignData;
class zqCSO;
class zqLayoutData;
class zqMarginData;
class zqPlacementData;
class zqPolygon;
class zqSpaceData;
struct zqFontData;
enum zqModifyType : int32_t;
template <class T>
class zqObjList;
template <>
class zqObjList<zqCSO>;

/// The objects that overlap another one and are painted on one side of it, over or under. The pairs in which
/// the upper object covers what is below come first; removing an entry moves the last one into its place.
class zqZOrderList {
 public:
  uint32_t Size() const { return static_cast<uint32_t>(m_partners.size()); }
  uint32_t NumCovering() const { return m_covering; }
  zqCSO* Get(uint32_t i) const { return i < m_partners.size() ? m_partners[i] : nullptr; }

  void Add(zqCSO* partner, bool covering);
  bool Remove(const zqCSO* partner);
  /// The first place of the partner; -1 when it is not here.
  int32_t Find(const zqCSO* partner) const;
  void Reserve(uint32_t n) { m_partners.reserve(n); }
  /// The list is empty afterwards.
  std::vector<zqCSO*> Take();
  void Set(std::vector<zqCSO*> partners, uint32_t covering);

 private:
  void Put(uint32_t i, zqCSO* partner);
  void Forget(uint32_t i);
  void BuildIndex();

  std::vector<zqCSO*> m_partners;
  uint32_t m_covering = 0;
  // A page's background can lie under everything on it, so a long list knows the places of its partners.
  std::unique_ptr<std::unordered_multimap<const zqCSO*, uint32_t>> m_index;
};

/// A content object: anything on a page that the analysis reasons about, from a single text run to a table,
/// and the page itself.
///
/// Page import makes the leaves, in the order in which they are painted. The knowledge sources group them
/// under text lines, paragraphs and other containers, move, cut and merge them, and take away what is only
/// decoration; at the end the bridge writes the tree that is left. An object lives on the heap, in the kid
/// list of its parent, and goes with it. One that hangs in no tree cannot take kids: insert it first.
///
/// Walks leave out objects whose layer is switched off, unless all is true. Whoever asks "is it empty?"
/// before a deletion must pass true.
class zqCSO : public VylNode, public zqScratchMarks<zqCSO> {
 public:
  /// created reports a new object to the run; page import and the bridge pass false.
  zqCSO(zqCSOType type, bool created);
  zqCSO(const zqCSO&) = delete;
  ~zqCSO() override;
  /// Takes over shapes, colours, directions and partners in the drawing order, and what VylNode's assignment
  /// does; not the origin and the scratch word. The kids of this object go.
  zqCSO& operator=(const zqCSO& other);

  // --- What the classes define

  /// The object's line in the dump of a page; with textOnly only its text. Appends to both, the same in two
  /// forms.
  virtual bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly);
  /// The same for the dump of the document's structure, at most width characters wide when that is not 0.
  virtual bool GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t width, bool textOnly);
  // The text as Windows-1252 and as Unicode. Objects without text leave the string alone.
  virtual void GetTextString(zqTmpStr<char>& text) const {}
  virtual void AppendTextString(zqTmpStr<char>& text) const {}
  virtual void GetUnicodeString(zqTmpStr<wchar_t>& text) const {}
  virtual void AppendUnicodeString(zqTmpStr<wchar_t>& text) const {}
  /// Something is to be written back.
  virtual bool NeedToSynchronize() const { return false; }
  /// The class's name in dumps.
  virtual const char* Nickname() const { return ""; }
  /// The structure type; false, and the text untouched, for objects that have none.
  virtual bool TagName(zqTmpStr<char>& text) const { return false; }
  /// A property that recognition scripts know by name.
  virtual bool HasAspect(const char* name);
  virtual bool IsOptionalContentEnabled() const;
  virtual bool IsOptionalContentModifiable() const;
  virtual bool IsVisible() const { return true; }
  virtual bool IsBackgroundArtifact(uint8_t& gray) const { return false; }
  /// Hides what lies below it.
  virtual bool IsCoveringObject() const { return false; }
  // The live shape of a kind, to read or to change in place.
  virtual zqOutline* GetOutline(zqPathType kind);
  virtual zqComplex* GetComplex(zqPathType kind);
  virtual zqPolygon* GetPolygon(zqPathType kind);
  /// Written as a reference to an object, not as content.
  virtual bool NeedsOBJR() const { return false; }
  /// Takes over the kids of other, an object of the same kind, and takes that one out of the tree.
  virtual bool Combine(zqCSO& other, bool reorder);
  virtual bool Reorder() { return true; }
  /// Whether an object of any of these kinds may be a kid. Walks use it to skip subtrees; no edit checks it.
  virtual bool AllowedKids(uint32_t typeMask) const = 0;
  /// With all: every part is at least this light; without: some part is.
  virtual bool IsWhite(uint8_t threshold, bool all) const { return false; }
  virtual void CalculateRect(bool deep);
  virtual void CalculateOutline(bool deep, int32_t shift);
  /// Of one of the two values, the exact one or the nearest quarter turn. Asks the kids once, then remembers.
  virtual zqOrientation Orientation(bool nearest);
  virtual void SetWritingMode(zqWritingMode mode, bool modified);
  /// Reports the parts that this object stands for as deleted, unless quiet.
  virtual void MarkCompressedKidsAsDeleted(bool quiet) {}
  /// Sorts the object into one of the lists: before or after a cut, or straddling it; then its kids are
  /// sorted too.
  virtual bool SplitAmong(int32_t at, bool vertical, bool atWordGap, zqObjList<zqCSO>* straddling,
                          zqObjList<zqCSO>* before, zqObjList<zqCSO>* after);

  // --- Shape

  /// The live rectangle of a kind, to read or to change in place; a shared unset one for an object without
  /// clip.
  zqRect* GetRect(zqPathType kind);
  zqOutline& OwnOutline() { return m_outlines.Edit().own; }
  const zqOutline& OwnOutline() const { return m_outlines.Get().own; }
  zqOutline& VisOutline() { return m_outlines.Edit().visible; }
  const zqOutline& VisOutline() const { return m_outlines.Get().visible; }
  int16_t GetFlatness(zqPathType kind);
  void SetRect(const zqRect& rect, zqPathType kind);
  void SetOutline(const zqOutline& outline, zqPathType kind);
  void SetOutline(const zqComplex& area, zqPathType kind);
  void SetOutline(const zqRect& rect, zqPathType kind);
  void ClearOutline(zqPathType kind);
  /// Rectangle and outline from the kids, or from the object's own data. shift coarsens the outline to a grid
  /// of 2^shift; below 0 it is the run's default.
  void CalculateBounds(bool deep, int32_t shift);

  // --- What the run is told

  void SetCreate(bool created, bool recurse, uint32_t typeMask);
  bool CheckCreate(bool deep) const;
  void SetModifyType(zqModifyType kind, bool set);
  /// Whether the walks below leave anything out. anyWindow also counts pages that are not the current one.
  bool CheckOptionalContent(bool anyWindow) const;
  bool SetOptionalContentInfo();
  /// Only for objects of the kind "opaque".
  void SetRenameType(HostAtom role);
  bool IsValid(zqCheckStructLevel) const { return true; }
  bool ValidateNoKids(uint32_t) const { return true; }

  // --- Around in the tree

  void ForEachBelow(const std::function<void(zqCSO&)>& act);
  zqCSO* Parent() const { return static_cast<zqCSO*>(m_parent); }
  zqCSO* Next(bool all = false) const { return Shown(zqDblListNode::Next(), true, all); }
  zqCSO* Prev(bool all = false) const { return Shown(zqDblListNode::Prev(), false, all); }
  zqCSO* FirstKid(bool all = false) const { return Shown(m_kids.Head(), true, all); }
  zqCSO* LastKid(bool all = false) const { return Shown(m_kids.Tail(), false, all); }
  uint32_t NumKids(bool all = false) const;
  int32_t Depth() const;
  zqCSO* Up(int32_t n) const;
  /// The nearest ancestor of one of these kinds.
  zqCSO* GetMy(uint32_t typeMask) const;
  /// Whether the object hangs under this one; with null: under any document or page.
  bool IsInTree(const zqCSO* ancestor) const;

  /// -1, 0 or 1: whether this object comes before, at or after other in document order.
  int Compare(const zqCSO& other) const;
  /// The same in the order in which the page painted them; pieces of a split object keep its place.
  int SerialNumberCompare(const zqCSO& other) const;
  void SetKidOrderIndices(bool recurse);
  void SetOrderIndex(bool recurse);
  bool CheckKidOrderIndices(bool recurse) const;

  // --- Asking for kinds. An aspect narrows the question to objects that have it.

  bool IsOfType(uint32_t typeMask) const { return (m_type & typeMask) != 0; }
  bool IsOfType(uint32_t typeMask, const char* aspect) {
    return IsOfType(typeMask) && (!aspect || HasAspect(aspect));
  }
  bool HasKidsOfType(uint32_t typeMask, const char* aspect = nullptr) const;
  uint32_t NumKidsOfType(uint32_t typeMask, const char* aspect = nullptr) const;
  zqCSO* NthKidOfType(uint32_t typeMask, uint32_t n, const char* aspect = nullptr) const;
  zqCSO* FirstKidOfType(uint32_t typeMask, const char* aspect = nullptr) const;
  zqCSO* LastKidOfType(uint32_t typeMask, const char* aspect = nullptr) const;
  zqCSO* NextSiblingOfType(uint32_t typeMask, const char* aspect = nullptr) const;
  zqCSO* PrevSiblingOfType(uint32_t typeMask, const char* aspect = nullptr) const;
  // depth counts levels: 1 is the kids only, 0 finds nothing.
  bool HasDescendentsOfType(uint32_t typeMask, uint32_t depth = zqAnyDepth,
                            const char* aspect = nullptr) const;
  uint32_t NumDescendentsOfType(uint32_t typeMask, uint32_t depth = zqAnyDepth,
                                const char* aspect = nullptr) const;
  zqCSO* NthDescendentOfType(uint32_t typeMask, uint32_t n, uint32_t depth = zqAnyDepth,
                             const char* aspect = nullptr) const;
  zqCSO* FirstDescendentOfType(uint32_t typeMask, uint32_t depth = zqAnyDepth,
                               const char* aspect = nullptr) const;
  /// Prefers a matching kid to what matches inside it.
  zqCSO* LastDescendentOfType(uint32_t typeMask, uint32_t depth = zqAnyDepth,
                              const char* aspect = nullptr) const;

  // The families of HasAspect. Each answers whether it knows the name.
  bool HasAgeAspect(const char* name, bool& result);
  bool HasRelationAspect(const char* name, bool& result);
  bool HasColorAspect(const char* name, bool& result);
  bool HasDimensionAspect(const char* name, bool& result);
  bool HasZOrderAspect(const char* name, bool& result);
  bool HasDirectionAspect(const char* name, bool& result);
  bool HasOrientationAspect(const char* name, bool& result);
  bool HasLanguageAspect(const char* name, bool& result);

  // --- Moving. a.InsertBefore(b) moves b to just before a. On false nothing has moved, and a new object is
  // still
  // --- the caller's.

  bool Remove();
  bool InsertBefore(zqCSO* object);
  bool InsertAfter(zqCSO* object);
  bool Prepend(zqCSO* object);
  bool Append(zqCSO* object);

  // --- Deleting, always with the whole subtree. quiet leaves no record of it.

  static bool Delete(zqCSO* object, bool quiet);
  static bool DeleteTree(zqCSO* object, bool quiet);
  /// For what a split has replaced: the run does not count it as deleted.
  static bool DeleteFromSplit(zqCSO* object);
  /// Deletes the containers that hold nothing, from the bottom up.
  static bool CleanUpTree(zqCSO* object, bool ignoreSoftKeep, bool quiet);
  zqCSO* RemoveDescendentsOfType(uint32_t typeMask, uint32_t depth, const char* aspect);

  // --- Copying, merging and cutting. vertical cuts at x, else at y.

  /// The same object without kids, in no tree; null for leaves. exact also takes over the identity, and
  /// copies pages and documents.
  std::unique_ptr<zqCSO> Copy(bool exact) const;
  bool SimpleMerge(zqCSO* other);
  bool CanSplit(int32_t at, bool vertical);
  /// Collects the positions at which a cut would touch nothing, keeping this margin.
  bool SplitOK(OneDSet& free, bool vertical, int32_t margin);
  /// Keeps what lies before the cut; the rest goes into a copy that becomes the next sibling. Null when the
  /// cut misses, or leaves one side empty.
  zqCSO* Split(int32_t at, bool vertical, bool kidsAsIs, bool atWordGap);
  /// The leaves become the kids; what held them goes.
  bool FlattenKids();

  // --- Drawing order. List 0 (false) holds what is painted over this object, list 1 (true) what lies under
  // it.
  // --- Content is written in document order, so these pairs must keep their order in the tree.

  static bool AddZOrderObjects(zqCSO& upper, zqCSO& lower);
  static bool RemoveZOrderObjects(zqCSO& upper, zqCSO& lower);
  // One side only.
  bool AddZOrderObject(zqCSO& object, bool list);
  bool RemoveZOrderObject(zqCSO& object, bool list);
  bool AllocateZOrderList(uint32_t n, bool list);
  void FreeZOrderList(bool list);
  bool CopyZOrder(const zqCSO& other, bool list);
  bool CopyZOrders(const zqCSO& other);
  /// Drops the partners that no longer overlap; answers whether there were any.
  bool RecalcZOrder(bool list);
  bool RecalcZOrders();
  uint32_t SizeZOrderList(bool coveringOnly, bool list) const {
    return coveringOnly ? m_zOrder.Get()[list].NumCovering() : m_zOrder.Get()[list].Size();
  }
  zqCSO* GetZOrderObject(uint32_t i, bool list) const { return m_zOrder.Get()[list].Get(i); }
  bool IsInZOrder(const zqCSO& object, bool coveringOnly, bool list) const;
  bool IsValidZOrder(const zqCSO* within, bool onlyWithin) const;
  bool IsValidZOrder(bool onlyWithin) const { return IsValidZOrder(this, onlyWithin); }
  // Whether a move would keep the order. strict also refuses what is out of order already.
  bool CompZOrderOK(const zqCSO* moved, const zqCSO* anchor, bool strict, bool checkInside) const;
  bool InsertBeforeZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const;
  bool InsertAfterZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const;
  bool PrependZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const;
  bool AppendZOrderOK(const zqCSO* moved, bool strict, bool checkInside) const;

  // --- Direction

  void SetOrientation(zqOrientation orientation, bool nearest);
  const char* OrientStr();
  zqWritingMode WritingMode() { return m_writingMode != zqWriteUnknown ? m_writingMode : FindWritingMode(); }
  const char* WrModeStr();
  /// The writing mode as the page shows it: turned by the orientation.
  zqWritingMode EffectiveWritingMode() {
    const zqWritingMode mode = WritingMode();
    const zqOrientation known = m_orientation[true];
    if (known == zqOrientUpright) return mode;
    return CalcEffectiveWritingMode(mode, known != zqOrientUnknown ? known : Orientation(true));
  }
  static zqWritingMode CalcEffectiveWritingMode(zqWritingMode mode, zqOrientation orientation);
  zqOrientation CalculateOriginalOrientation(zqWritingMode mode);
  /// Merges the other's mode into a running one; false when they do not go together.
  bool SimilarWritingModes(zqCSO& other, zqWritingMode& mode);
  uint32_t GlyphTypes(bool recalc = false) {
    return IsOfType(zqTypeTextRun) ? m_glyphTypes : FindGlyphTypes(recalc);
  }
  bool HasGlyphType(uint32_t mask, bool recalc = false) { return (GlyphTypes(recalc) & mask) != 0; }
  void SetGlyphTypes(uint32_t mask) { m_glyphTypes = mask; }

  // Edges of a rectangle in this object's direction: before and after from line to line, start and end along
  // the line. No rectangle is the visible one. mirror counts from the far side of the page where the
  // direction runs against its axis, so that before < after and start < end in every mode.
  int32_t Before(const zqRect* rect = nullptr, bool mirror = true);
  int32_t After(const zqRect* rect = nullptr, bool mirror = true);
  int32_t Start(const zqRect* rect = nullptr, bool mirror = true);
  int32_t End(const zqRect* rect = nullptr, bool mirror = true);
  void SetBefore(int32_t value, zqRect* rect = nullptr, bool mirror = true);
  void SetAfter(int32_t value, zqRect* rect = nullptr, bool mirror = true);
  void SetStart(int32_t value, zqRect* rect = nullptr, bool mirror = true);
  void SetEnd(int32_t value, zqRect* rect = nullptr, bool mirror = true);
  int32_t Middle(const zqRect* rect = nullptr, bool mirror = true);  ///< between before and after
  int32_t Block(const zqRect* rect = nullptr, bool mirror = true);   ///< from before to after
  int32_t Center(const zqRect* rect = nullptr, bool mirror = true);  ///< between start and end
  int32_t Inline(const zqRect* rect = nullptr, bool mirror = true);  ///< from start to end
  // 100 percent is the before edge, or the start.
  int32_t PosBlock(int32_t percent, const zqRect* rect = nullptr, bool mirror = true);
  int32_t PosInline(int32_t percent, const zqRect* rect = nullptr, bool mirror = true);
  /// For who asks for many of these.
  zqEdges Edges(bool mirror = true) {
    const zqWritingMode mode = EffectiveWritingMode();
    return mirror && zqEdges::HasMirrored(mode) ? MirroredEdges(mode) : zqEdges(mode, false, 0, 0);
  }
  /// Page coordinates to inline and block coordinates, in place; ActualPosition turns them back.
  void EffectivePosition(int32_t& x, int32_t& y, zqWritingMode mode) const;
  void ActualPosition(int32_t& inlinePos, int32_t& blockPos, zqWritingMode mode) const;

  // --- Colours

  void CopyColor(const zqCSO& other);
  bool OneColor() const;
  bool SameColor(const zqCSO& other, bool fill, bool stroke) const;
  bool SimilarColor(const zqCSO& other, uint8_t tolerance, bool fill, bool stroke) const;
  /// Every colour set on either object is one and the same.
  bool SameDrawColor(const zqCSO& other) const;
  bool CheckWhite(uint8_t threshold) const;
  static const char* Shade(uint8_t level);
  static std::string GetColorCode(uint8_t r, uint8_t g, uint8_t b);
  void GetColorString(zqTmpStr<char>& out) const;

  // --- Descriptions and statistics

  std::string GetSerialNumberString() const;
  std::string GetRectString() const;
  /// Appends the dump of the object and all below it.
  void WritePageStructure(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, uint32_t typeMask, bool textOnly,
                          uint16_t indent, uint16_t level);
  void WriteDocStructure(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, bool nested, uint16_t level);
  // The record that was kept of a paragraph or diagram, cut to maxLen; false when there is none of this
  // number.
  bool GetParagraphString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t index, int32_t maxLen,
                          bool header) const;
  bool GetDiagramString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t index, int32_t maxLen) const;
  /// The number of blanks between words: one less than words.
  uint16_t NumWords() const;
  /// The font of most characters below this object; false, and out untouched, without text.
  bool GetDominantFont(zqFontData* out);

  // --- Data

  zqRect m_visRect;  ///< what is left of the own bounds inside the clip
  zqWritingMode m_writingMode = zqWriteUnknown;
  zqOrientation m_orientation[2] = {zqOrientUnknown, zqOrientUnknown};  ///< exact; nearest quarter turn
  uint32_t m_glyphTypes = 0;
  zqRect m_rect;              ///< own bounds
  uint32_t m_clipIndex = 0;   ///< number of the clip in the page window's cache, 0 none
  bool m_engineMade = false;  ///< a container that did not come with the document
  bool m_created = true;      ///< since the end of the last pass
  HostAtom m_renameType = kHostNoAtom;
  zqColor m_fillColor;
  zqColor m_strokeColor;
  int32_t m_origSerial;       ///< serial number of the object that this one was cut from, or its own
  int32_t m_partNum = 0;      ///< where in that object it began
  uint64_t m_orderIndex = 0;  ///< grows from sibling to sibling, in wide steps

 private:
  /// The object of a chain of siblings, or the nearest beyond whose layer is shown.
  zqCSO* Shown(zqDblListNode* object, bool forward, bool all) const {
    auto* found = static_cast<zqCSO*>(object);
    return all || found == nullptr || !zqLayersSeen || !HasLayers() ? found : FindShown(found, forward);
  }
  static zqCSO* FindShown(zqCSO* object, bool forward);
  bool HasLayers() const;

  zqEdges MirroredEdges(zqWritingMode mode) const;
  zqWritingMode FindWritingMode();
  uint32_t FindGlyphTypes(bool recalc);

  /// What an object without text is asked for again and again: the two orientations, and the writing mode.
  enum DirectionOf { kExact, kNearest, kMode };
  /// Whether nothing below has an answer, as far as is known.
  bool IsKnownToLack(DirectionOf what) const {
    return m_lacksAt == m_additions && (m_lacks >> what & 1) != 0;
  }
  void NoteLack(DirectionOf what) {
    m_lacks = (m_lacksAt == m_additions ? m_lacks : 0) | 1u << what;
    m_lacksAt = m_additions;
  }
  /// Whether an object above could get its direction from this one.
  bool MayGiveDirection() const;
  bool Placed(uint64_t additionsBefore);

  uint64_t m_lacks : 3 = 0;     // a bit for each DirectionOf
  uint64_t m_lacksAt : 61 = 0;  // m_additions when they were noted

  // The document pass holds an object for each element of all pages at once, and those have no shape.
  struct Outlines {
    zqOutline own, visible;
  };
  zqOnDemand<Outlines> m_outlines;
  zqOnDemand<std::array<zqZOrderList, 2>> m_zOrder;
};

// The layout records of an object; null for one that has none, and for no object.
zqAlignData* AlignDataOf(zqCSO* object);  ///< of a paragraph or table cell
zqSpaceData* SpaceDataOf(zqCSO* object);  ///< of a paragraph, figure or table, as the next two
zqMarginData* MarginDataOf(zqCSO* object);
zqPlacementData* PlacementDataOf(zqCSO* object);
zqLayoutData* LayoutDataOf(zqCSO* object);  ///< of a paragraph
