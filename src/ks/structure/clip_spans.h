#pragma once
#include <cstdint>

#include "engine/ks.h"

/// "Create Clip Spans" groups the neighbours in a figure that are drawn under one clip. The container
/// "ClipSpan" carries the clip; it is written as marked content, so the clip stays with the figure when a
/// reader moves it.
class zqCreateClipSpans : public zqKS {
 public:
  zqCreateClipSpans(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Create Clip Spans"; }
  bool Process(zqCSO* figure) override;

 private:
  bool GroupKids(zqCSO& parent);
  /// Leaves the list empty.
  bool CreateClipNode(zqObjList<zqCSO>& objects, uint32_t clipId);

  uint32_t m_calls = 0;
};
