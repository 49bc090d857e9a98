#pragma once
#include <cstdint>

#include "model/cso_types.h"

class zqCSO;
class zqCSQ;

/// A filter's answer for an object that passed the masks.
enum zqFilterResponse : int32_t {
  zqFilterTake = 0,
  zqFilterSkip = 1,   ///< not this one, but what lies below it
  zqFilterPrune = 2,  ///< nor what lies below it
};

enum zqPostOp : int32_t { zqPostNone = 0, zqPostForward = 1, zqPostBackward = 2 };

/// Walks the objects below a root in document order, an object before its kids, and hands out those that
/// pass.
///
/// An object passes when its kind is in the include mask and not in the exclude mask; whatever is excluded
/// hides its whole subtree. An aspect narrows a mask to objects that have it, a descendant mask to those that
/// hold such an object. A depth of 0 is no limit, 1 the kids only. The root is never handed out.
///
///     zqObjBag_It<zqCSO> lines(*page, zqTypeTextLine, zqAnyDiagram);
///     while (zqCSO* line = lines++) ...
///
/// The iterator already stands on the next match when it hands one out. The object in hand may be moved, and
/// deleted unless the next match lies below it; nothing ahead may be deleted.
template <class T>
class zqObjBag_It {
 public:
  using Filter = zqFilterResponse (*)(T* object, void* data);

  explicit zqObjBag_It(T& root, uint32_t includeMask = zqAllTypes, uint32_t excludeMask = 0,
                       bool forward = true, int32_t depth = 0, Filter filter = nullptr, void* data = nullptr);
  zqObjBag_It(T& root, uint32_t includeMask, const char* includeAspect, uint32_t includeDescMask,
              const char* includeDescAspect, uint32_t excludeMask, const char* excludeAspect,
              uint32_t excludeDescMask, const char* excludeDescAspect, bool forward = true, int32_t depth = 0,
              Filter filter = nullptr, void* data = nullptr);
  virtual ~zqObjBag_It() = default;

  /// To the first match, or to the last.
  void restart(bool forward);
  /// Hands out the current object and moves on; null at the end.
  T* operator++(int);
  T* operator--(int);
  // These move first.
  T* operator++();
  T* operator--();
  T* current(zqPostOp op = zqPostNone);
  explicit operator bool() const { return m_current != nullptr; }
  /// Stands on this object, whatever it is.
  void reset(T* object) { m_current = object; }
  /// n steps from this object; null when the walk ends before.
  T* forward(T* object, int32_t n);
  T* backward(T* object, int32_t n);
  /// How many objects are left, the current one included.
  int32_t count(bool forwards);
  /// Whether a walk from here meets the object; with fromStart, a forward walk begins at the first match.
  /// Backwards without that flag the answer is no.
  bool Contains(T* object, bool forwards, bool fromStart);

 private:
  struct Pattern {
    uint32_t mask = 0;
    const char* aspect = nullptr;
    uint32_t descMask = 0;
    const char* descAspect = nullptr;

    /// Whether the kind of an object does not settle it.
    bool NeedsMore() const { return aspect != nullptr || descMask != 0; }
  };

  bool Match(T* object, const Pattern& pattern) const;
  bool WithinReach(T* object) const;
  zqFilterResponse TestNode(T* object) const;
  /// The next object that the test takes.
  template <class Test>
  T* Find(T* from, Test test) const;
  T* GetNextNode(T* from) const;
  T* GetPrevNode(T* from) const;
  T* GetLastNode(T* from) const;

  T* m_root;
  T* m_current = nullptr;
  int32_t m_depth;
  Pattern m_include;
  Pattern m_exclude;
  Filter m_filter;
  void* m_data;
  bool m_byKindOnly;  // as most walks are
};
