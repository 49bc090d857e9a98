#pragma once
#include "ks/regions/graphics/collecting.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/frames.h"
#include "ks/regions/graphics/stage/graphics_stage.h"
#include "model/graphic.h"
#include "tests/ks/regions/cuts/cut_page.h"

inline std::string Box(const zqRect& r, const std::string& more = "fill=black") {
  return At("GraphicRect", r, more);
}
inline std::string Rule(const zqRect& r, const std::string& more = "") {
  return At(r.Width() > r.Height() ? "HorzLine" : "VertLine", r, more);
}
/// One filled path of several rectangles.
inline std::string Polygons(const std::vector<zqRect>& parts, const std::string& more = "") {
  zqRect all;
  std::string data;
  for (const zqRect& r : parts) {
    all.Enclose(r);
    for (int32_t value : {0, r.top, r.left, 1, r.top, r.right, 1, r.bottom, r.right, 1, r.bottom, r.left, 6})
      data += (data.empty() ? "" : ",") + std::to_string(value);
  }
  return At("Graphic", all, "fill=black path=" + data + " " + more);
}

/// A letter page whose graphics are collected as region finding does it.
struct GraphicsPage : CutPage {
  explicit GraphicsPage(const std::string& objects) : CutPage(objects, "y0..6600 x0..5100") {
    // A page as text gives every object its rectangle; these paths get the shape that they paint.
    for (zqCSO* kid = page.cso->FirstKid(); kid != nullptr; kid = kid->Next()) {
      const bool outline = kid->IsOfType(zqTypeRect) && !kid->m_fillColor.IsSet();
      if (outline || kid->IsOfType(zqTypeGraphic)) static_cast<zqGraphic*>(kid)->GenerateOutline(0, true);
    }
  }

  GraphicsPage& Collect() {
    EXPECT_EQ(CollectAllGraphics(page), zqStatusOK);
    return *this;
  }
  GraphicsPage& Process() {
    Collect();
    EXPECT_EQ(InitFrames(page), zqStatusOK);
    EXPECT_EQ(ProcessGraphics(page), zqStatusOK);
    EXPECT_EQ(UpdateFigureLocations(page), zqStatusOK);
    return *this;
  }

  /// A frame as "Find Frames" leaves it.
  const zqComplex& Frame(zqRect rect, int32_t thickness) {
    auto* ring = new zqComplex;
    ring->Set(rect);
    rect.Inflate(-thickness, -thickness);
    *ring -= rect;
    page.frameList = &frames;
    frames.Append(0, nullptr, ring, zqOwned);
    return *ring;
  }

  /// The first element of the object called @name; null when it has none any more.
  zqGraphicElem* Find(const std::string& name) const {
    for (const zqListElement* e = page.graphicList->Head(); e != nullptr; e = e->Next()) {
      if (zqGraphicElem::Of(e)->cso == tree[name]) return zqGraphicElem::Of(e);
    }
    return nullptr;
  }
  zqGraphicElem& operator[](const std::string& name) const {
    zqGraphicElem* element = Find(name);
    return element != nullptr ? *element : throw std::logic_error("no element of " + name);
  }
  /// A field of each principal element.
  Counts Elements(int32_t zqGraphicElem::*field) const {
    Counts values;
    for (const zqGraphicElem& element : Principals(page)) values.push_back(element.*field);
    return values;
  }
  Counts Kinds() const { return Elements(&zqGraphicElem::grType); }
  Counts Sizes() const { return Elements(&zqGraphicElem::componentCount); }
  bool InArtifact(const std::string& name) const { return tree[name]->Parent()->IsOfType(zqTypeArtifact); }

  zqList frames;
};
