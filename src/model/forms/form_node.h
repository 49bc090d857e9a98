#pragma once
#include <cstdint>
#include <functional>

#include "foundation/dbllist.h"
#include "model/forms/form_types.h"
#include "model/scratch_word.h"

/// A node of the tree that form recognition works on, beside the tree of content objects.
///
/// It is made as a root, on the heap if it is to become a kid. Linking it anywhere takes it from where it
/// was, and its parent owns it from then on; a node that is destroyed takes its kids with it and leaves its
/// parent.
///
/// Where a query takes levels, 1 is the parent or the kids only, and 0 finds nothing.
class zqFormNode : public zqDblListNode, public zqScratchMarks<zqFormNode> {
 public:
  static constexpr uint32_t kAnyDepth = 0xFFFFFFFF;

  explicit zqFormNode(zqFormType type) : m_type(type) {}
  /// Copies take the kind and the scratch word, and nothing of the place or identity.
  zqFormNode(const zqFormNode& other) : zqDblListNode(), zqScratchMarks(other), m_type(other.m_type) {}
  zqFormNode& operator=(const zqFormNode& other);
  ~zqFormNode() override;
  bool IsLessThan(zqDblListNode* other) override;

  bool IsOfType(uint32_t mask) const { return (m_type & mask) != 0; }
  zqFormNode* Parent() const { return m_parent; }
  zqFormNode* FirstKid() const { return static_cast<zqFormNode*>(m_kids.Head()); }
  zqFormNode* LastKid() const { return static_cast<zqFormNode*>(m_kids.Tail()); }
  zqFormNode* NextSibling() const { return static_cast<zqFormNode*>(Next()); }
  zqFormNode* PrevSibling() const { return static_cast<zqFormNode*>(Prev()); }
  uint32_t NumKids() const { return m_kids.GetCount(); }
  uint32_t Order() const { return m_order; }

  // a.InsertBefore(b) moves b to just before a; beside a root it does nothing.
  void Append(zqFormNode& node);
  void Prepend(zqFormNode& node);
  void InsertBefore(zqFormNode& node);
  void InsertAfter(zqFormNode& node);
  /// The caller owns the node afterwards.
  void Remove();
  /// Two kids change places.
  void Swap(zqFormNode& a, zqFormNode& b);

  /// -1, 0 or 1: whether this node comes before, at or after the other, a parent before its kids.
  int Compare(const zqFormNode& other) const;
  int32_t Depth() const;
  zqFormNode* Up(int32_t n) const;

  bool HasAsc(const zqFormNode& node, uint32_t levels) const;
  bool HasParent(const zqFormNode& node) const { return HasAsc(node, 1); }
  bool HasDesc(const zqFormNode& node, uint32_t levels) const { return node.HasAsc(*this, levels); }
  bool HasKid(const zqFormNode& node) const { return HasDesc(node, 1); }
  /// A kid counts as its own sibling.
  bool HasSibling(const zqFormNode& node) const { return m_parent != nullptr && m_parent == node.m_parent; }

  void ForEachBelow(const std::function<void(zqFormNode&)>& act);

  // The nearest node of one of these kinds.
  zqFormNode* AscNodeOfType(uint32_t mask, uint32_t levels = kAnyDepth) const;
  zqFormNode* ParNodeOfType(uint32_t mask) const { return AscNodeOfType(mask, 1); }
  zqFormNode* FirstNodeOfType(uint32_t mask) const { return FirstDescNodeOfType(mask, 1); }
  zqFormNode* LastNodeOfType(uint32_t mask) const { return LastDescNodeOfType(mask, 1); }
  zqFormNode* PrevNodeOfType(uint32_t mask) const;
  zqFormNode* NextNodeOfType(uint32_t mask) const;
  zqFormNode* SibNodeOfType(uint32_t mask) const;  ///< one before is preferred
  zqFormNode* FirstDescNodeOfType(uint32_t mask, uint32_t levels = kAnyDepth) const;
  zqFormNode* LastDescNodeOfType(uint32_t mask, uint32_t levels = kAnyDepth) const;

  bool HasAscOfType(uint32_t mask, uint32_t levels = kAnyDepth) const { return AscNodeOfType(mask, levels); }
  bool HasParentOfType(uint32_t mask) const { return ParNodeOfType(mask); }
  bool HasKidsOfType(uint32_t mask) const { return FirstNodeOfType(mask); }
  bool HasSiblingOfType(uint32_t mask) const { return SibNodeOfType(mask); }
  bool HasDescOfType(uint32_t mask, uint32_t levels = kAnyDepth) const {
    return FirstDescNodeOfType(mask, levels);
  }
  uint32_t NumKidsOfType(uint32_t mask) const { return NumDescOfType(mask, 1); }
  uint32_t NumDescOfType(uint32_t mask, uint32_t levels = kAnyDepth) const;

  void CopyTemp(const zqScratchWord& word) { m_temp = word; }
  void ClearTemp() { m_temp = {}; }

  /// Whether links, counts and order numbers agree.
  bool IsValid(bool deep) const;

  const uint32_t m_serial = ++m_serCnt;  ///< no two nodes of the process have the same
  zqFormType m_type;

 private:
  void Link(zqFormNode& node, zqFormNode* after);
  void SetOrder();
  void InitOrder();
  static inline uint32_t m_serCnt = 0;

  zqFormNode* m_parent = nullptr;
  zqDblList m_kids;
  uint32_t m_order = 0;  // grows from sibling to sibling
};
