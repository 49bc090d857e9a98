#pragma once
#include <cstdint>
#include <memory>

#include "foundation/rect.h"
#include "foundation/subclass.h"
#include "foundation/tmpstr.h"
#include "model/cso_types.h"

class zqAnnot;
class zqCSO;

// What a page loses with its old structure, and gets back with the new one: records in page keepers.

/// A place on the page, and the object that a later step finds for it.
struct zqRectData : zqSubClass {
  zqRect rect;
  zqCSO* match = nullptr;
};

/// An annotation that was taken out of the tree. It goes with its records, unless somebody has put it back.
class zqDetachedAnnot {
 public:
  explicit zqDetachedAnnot(zqAnnot* annot) : m_annot(annot) {}
  zqDetachedAnnot(const zqDetachedAnnot&) = delete;
  ~zqDetachedAnnot();

  zqAnnot* Get() const { return m_annot; }
  /// Call it when the annotation is in a tree again, which owns it from then on.
  void SetReturned() { m_returned = true; }
  bool IsReturned() const { return m_returned; }

 private:
  zqAnnot* const m_annot;
  bool m_returned = false;
};

inline constexpr char kTypedTextsKeeper[] = "TypedTexts";

/// One of the rectangles that a link, a note or a typed text covers: in "LinkAnnots", "NoteAnnots" and
/// "TypedTexts". The keys grow, and their lowest four bits are the kind of annotation.
struct zqAnnotData : zqRectData {
  std::shared_ptr<zqDetachedAnnot> annot;  ///< shared by the records of one annotation
  void* found = nullptr;                   ///< for later steps
};

/// A text that an old container gave to its structure element, in "DirectKeys", with the container's place.
struct zqDirectKeyData : zqRectData {
  zqDirectKey key = zqKeyAny;
  zqTmpStr<wchar_t> text;
  int32_t letters = 0;  ///< how many the text stands for, as zqCountLetters counts them
};

/// The characters of the object's text that are no blanks.
int32_t zqCountLetters(const zqCSO& object);
