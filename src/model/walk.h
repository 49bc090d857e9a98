#pragma once
#include "model/cso.h"

/// Steps through all objects below a root, an object before its kids, however deep the tree is.
///
/// The object in hand may be changed, and deleted after Skip has stepped past it; what lies ahead must stay.
class zqTreeWalk {
 public:
  explicit zqTreeWalk(const zqCSO* root, uint32_t depth = zqAnyDepth, bool all = false)
      : m_root(root), m_at(root), m_depth(depth), m_all(all) {}

  /// The next object; null at the end. Without enter the kids of the object in hand are left out.
  zqCSO* Next(bool enter = true) {
    if (enter && m_level < m_depth) {
      if (zqCSO* kid = m_at->FirstKid(m_all)) {
        ++m_level;
        m_at = kid;
        return kid;
      }
    }
    for (; m_at != m_root; m_at = m_at->Parent(), --m_level) {
      if (zqCSO* next = m_at->Next(m_all)) {
        m_at = next;
        return next;
      }
    }
    return nullptr;
  }

  /// 1 for the root's kids.
  uint32_t Level() const { return m_level; }

 private:
  const zqCSO* m_root;
  const zqCSO* m_at;
  uint32_t m_depth;
  uint32_t m_level = 0;
  bool m_all;
};
