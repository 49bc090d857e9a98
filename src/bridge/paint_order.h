#pragma once
#include <unordered_map>
#include <vector>

#include "host/content.h"

class VylNode;

// The nodes below one, in their order; null behind the last.
VylNode* firstKid(const VylNode* node);
VylNode* nextKid(const VylNode* node);

/// In which order a loaded page was painted.
///
/// The structure writer walks the page in reading order. Written like that, a text could end up under the box
/// that it stands on. Unless a knowledge source has already seen to it, the page write-back makes one of
/// these: the writer then joins only what was painted in one go, and the finished content is sorted.
class PaintOrder {
 public:
  /// Splits the marked-content nodes below the root whose parts were not painted one after the other.
  PaintOrder(HostContent loaded, VylNode* root);
  /// Whether the node's content was painted right after what was written last, within the same marked
  /// content.
  bool Continues(const VylNode* node) const;
  void Wrote(const VylNode* node, HostElem element);
  void Restore(HostContent written) const;

 private:
  struct Part {
    VylNode* node;
    int32_t first, last;  ///< places of its content; -1 for none
  };
  void Split(VylNode* node, std::vector<Part>& parts);
  static int32_t FirstPlace(const VylNode* node);

  std::vector<HostElem> m_marks;  ///< by place: the numbered container that held the content; null for none
  std::unordered_map<HostElem, int32_t> m_written;
  int32_t m_last = -1;
};
