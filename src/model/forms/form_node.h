#pragma once
#include <cstdint>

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
class zqFormNode : public zqDblListNode {
 public:
  static constexpr uint32_t kAnyDepth = 0xFFFFFFFF;

  explicit zqFormNode(zqFormType type) : m_type(type) {}
  /// Copies take the kind and the scratch word, and nothing of the place or identity.
  zqFormNode(const zqFormNode& other) : zqDblListNode(), m_type(other.m_type), m_temp(other.m_temp) {}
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

  // The scratch word, for marks within one stage. recursive sets all nodes below as well.
  void SetTempBool(bool value, uint16_t bit, bool recursive = false);
  void SetTempShort(int16_t value, uint16_t half, bool recursive = false) {
    SetTempUnsShort(static_cast<uint16_t>(value), half, recursive);
  }
  void SetTempUnsShort(uint16_t value, uint16_t half, bool recursive = false);
  void SetTempLong(int32_t value, bool recursive = false) {
    SetTempUnsLong(static_cast<uint32_t>(value), recursive);
  }
  void SetTempUnsLong(uint32_t value, bool recursive = false);
  void SetTempFloat(float value, bool recursive = false);
  void SetTempPtr(void* value, bool recursive = false);
  bool TempBool(uint16_t bit) const { return m_temp.Bool(bit); }
  int16_t TempShort(uint16_t half) const { return static_cast<int16_t>(m_temp.Half(half)); }
  uint16_t TempUnsShort(uint16_t half) const { return m_temp.Half(half); }
  int32_t TempLong() const { return static_cast<int32_t>(m_temp.Number()); }
  uint32_t TempUnsLong() const { return m_temp.Number(); }
  float TempFloat() const { return m_temp.Float(); }
  void* TempPtr() const { return m_temp.Ptr(); }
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
  template <class Change>
  void ChangeTemp(bool recursive, Change change);

  static inline uint32_t m_serCnt = 0;

  zqFormNode* m_parent = nullptr;
  zqDblList m_kids;
  uint32_t m_order = 0;  // grows from sibling to sibling
  zqScratchWord m_temp;
};
