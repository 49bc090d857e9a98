#pragma once
#include <qpdf/QPDFObjectHandle.hh>

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "headless/content/effort.h"

namespace headless {

/// The list in which a simple font names glyphs for some codes itself; null without one.
QPDFObjectHandle differencesOf(QPDFObjectHandle font);
/// Gives each of these codes the name of its glyph.
void eachDifference(QPDFObjectHandle font, const std::function<void(std::size_t, const std::string&)>& give);

/// How a composite font cuts strings into codes and maps them to character ids.
class CMap {
 public:
  /// A CMap by name, from the files that PDF readers share; null for an unknown one. Read once.
  static std::shared_ptr<const CMap> named(const std::string& name);
  /// One that is embedded in a document.
  static std::shared_ptr<const CMap> parsed(std::string_view text, int depth = 0);

  /// The length of the code at the start of the text, at least 1 and at most the text's.
  std::size_t codeLength(std::string_view text) const;
  std::uint32_t cid(std::string_view code) const;
  bool vertical() const { return vertical_; }

 private:
  struct Space {
    std::uint32_t length, low, high;
  };
  struct Range {
    std::uint32_t length, low, high, cid;
  };
  void finish();

  bool identity_ = false, vertical_ = false;
  std::vector<Space> spaces_;
  std::vector<Range> ranges_;
  std::shared_ptr<const CMap> base_;
};

/// One character of a string as a font reads it.
struct Glyph {
  std::size_t length;  ///< Bytes of its code.
  double advance;      ///< In ems, along the line; downwards is negative.
  double blank = 0;    ///< What of that lies behind the glyph, where the font tells of no width.
};

/// What the glyphs of a font cover, in their own units. A file may give the sides in any order.
struct GlyphBox {
  double left = 0, bottom = 0, right = 0, top = 0;
  static GlyphBox of(QPDFObjectHandle array);
  bool empty() const { return left == right && bottom == top; }
  void add(double x1, double y1, double x2, double y2);
};

/// The measures of a font as its dictionary gives them, in ems.
class FontMetrics {
 public:
  FontMetrics(QPDFObjectHandle dict, Effort&);

  /// The text must not be empty.
  Glyph next(std::string_view text) const {
    return cmap_ != nullptr ? mapped(text) : Glyph{1, widths_[static_cast<unsigned char>(text.front())]};
  }
  /// Sideways offset of a vertical character's left edge from its origin, and its width.
  std::pair<double, double> acrossOf(std::string_view code) const;

  bool vertical() const { return cmap_ != nullptr && cmap_->vertical(); }
  bool singleByte() const { return cmap_ == nullptr; }
  /// Whether a simple font says that all of its letters are one em wide, which those of none are.
  bool isEmWide() const { return emWide_; }
  /// Its glyphs are page content of their own.
  bool isType3() const { return type3_; }
  /// Of such a font.
  const GlyphBox& box() const { return box_; }
  /// Where a glyph of it begins and ends, from below.
  std::pair<double, double> heightOf(char code) const;
  /// The box that the descriptor of another font gives. Some programs write that of a single letter, which
  /// cannot hold the widest: then it reaches as high and as deep as the font says that its letters do.
  GlyphBox lettersIn(const GlyphBox& described) const;
  double ascent() const { return ascent_; }
  double descent() const { return descent_; }

 private:
  Glyph mapped(std::string_view text) const;
  void readSimple(QPDFObjectHandle dict, QPDFObjectHandle descriptor);
  void readComposite(QPDFObjectHandle dict, Effort&);
  double width(std::uint32_t cid) const;

  bool type3_ = false, emWide_ = false;
  double across_ = 0.001;  ///< of such a font, from the units of its glyphs to ems
  mutable QPDFObjectHandle glyphs_;
  std::unordered_map<std::size_t, std::string> names_;
  mutable std::unordered_map<char, std::pair<double, double>> heights_;
  GlyphBox box_;
  std::array<float, 256> widths_{};
  std::shared_ptr<const CMap> cmap_;
  std::vector<float> cidWidths_;  ///< Below 0: the default.
  /// Of a font that gives no widths, how wide its program draws each glyph.
  std::vector<float> drawnWidths_;
  struct Vertical {
    float advance, x, y;
  };
  std::unordered_map<std::uint32_t, Vertical> verticals_;
  double defaultWidth_ = 1, defaultY_ = 0.88, defaultAdvance_ = -1;
  double ascent_ = 0.75, descent_ = -0.25;
};

}  // namespace headless
