#pragma once
#include "model/cso_types.h"
#include "pdfio/pdf_base.h"

class zqCSO;
class zqColor;

/// Attribute values of the document's structure: layout values of the engine as PDF objects and back, and the
/// attribute dictionaries of a node, told apart by their owner ("Layout", "List", "Table" …).
///
/// Everything answers false when it could not do it; a getter then leaves its output alone. Distances are
/// engine units in the engine and points in the document. Host errors pass to the caller's frame.
class zqPDFAttr : public virtual zqPDFBase {
 public:
  /// With this precision lengths are written in eighths of a point, whole points as integers.
  static constexpr int32_t kEighths = 8;

  // New direct objects.
  bool MakeLong(int32_t value, ObxObj& out) const;
  bool MakeFloat(float value, ObxObj& out) const;
  bool MakeName(HostAtom name, ObxObj& out) const;
  bool MakeString(const char* bytes, int32_t length, ObxObj& out) const;
  bool MakeDist(float length, int32_t precision, ObxObj& out) const;
  bool MakePoint(const zqPoint& point, ObxObj& out) const;
  bool MakeRect(const zqRect& rect, ObxObj& out) const;     ///< at least one point wide and high
  bool MakeColor(const zqColor& color, ObxObj& out) const;  ///< the null object for an unset colour
  // False for a value that has no name.
  bool MakeArt(zqArtType value, ObxObj& out) const;
  bool MakeAlign(zqAlign value, ObxObj& out) const;
  bool MakePlace(zqPlacement value, ObxObj& out) const;
  bool MakeDeco(zqDecoration value, ObxObj& out) const;
  bool MakeStyle(zqLineStyle value, ObxObj& out) const;
  bool MakeWrtMode(zqWritingMode value, ObxObj& out) const;
  bool MakeListNum(zqListNumberingType value, ObxObj& out) const;
  bool MakeDir(uint32_t sides, ObxObj& out) const;  ///< an array; sides is a mask of zqDirection

  /// The dictionary that takes the node's attributes of this owner, made when missing. With inline elements
  /// it stands in the structure element itself.
  bool SetDictAttr(zqCSO& object, HostAtom owner, ObxObj& out) const;
  bool ClearAttrs(zqCSO& object, HostAtom owner) const;
  bool SetAttr(zqCSO& object, HostAtom owner, HostAtom key, ObxObj value) const;
  bool SetLongAttr(zqCSO& object, HostAtom owner, HostAtom key, int32_t value) const;
  bool SetDistAttr(zqCSO& object, HostAtom owner, HostAtom key, float length, int32_t precision) const;
  bool SetNameAttr(zqCSO& object, HostAtom owner, HostAtom key, HostAtom name) const;
  bool SetRectAttr(zqCSO& object, HostAtom owner, HostAtom key, const zqRect& rect) const;
  bool SetColorAttr(zqCSO& object, HostAtom owner, HostAtom key, const zqColor& color) const;
  bool SetArtAttr(zqCSO& object, HostAtom owner, HostAtom key, zqArtType value) const;
  bool SetAlignAttr(zqCSO& object, HostAtom owner, HostAtom key, zqAlign value) const;
  bool SetPlaceAttr(zqCSO& object, HostAtom owner, HostAtom key, zqPlacement value) const;
  bool SetDecoAttr(zqCSO& object, HostAtom owner, HostAtom key, zqDecoration value) const;
  bool SetWrtModeAttr(zqCSO& object, HostAtom owner, HostAtom key, zqWritingMode value) const;
  bool SetListNumAttr(zqCSO& object, HostAtom owner, HostAtom key, zqListNumberingType value) const;
  bool SetDirAttr(zqCSO& object, HostAtom owner, HostAtom key, uint32_t sides) const;

  bool AddDist(ObxObj dict, HostAtom key, float length, int32_t precision) const;
  bool AddName(ObxObj dict, HostAtom key, HostAtom name) const;
  bool AddAlign(ObxObj dict, HostAtom key, zqAlign value) const;

  static bool GetLongAttr(ObxObj dict, HostAtom key, int32_t& out);
  bool GetDistAttr(ObxObj dict, HostAtom key, float& out) const;
  bool GetRectAttr(ObxObj dict, HostAtom key, zqRect& out) const;
  bool GetPointAttr(ObxObj dict, HostAtom key, zqPoint& out) const;
  static bool GetColorAttr(ObxObj dict, HostAtom key, zqColor& out);
  static bool GetArtAttr(ObxObj dict, HostAtom key, zqArtType& out);  ///< zqArtNone for an unknown name
  static bool GetAlignAttr(ObxObj dict, HostAtom key, zqAlign& out);
  static bool GetPlaceAttr(ObxObj dict, HostAtom key, zqPlacement& out);
  static bool GetDecoAttr(ObxObj dict, HostAtom key, zqDecoration& out);
  static bool GetWrtModeAttr(ObxObj dict, HostAtom key, zqWritingMode& out);
  static bool GetListNumAttr(ObxObj dict, HostAtom key, zqListNumberingType& out);
  static bool GetDirAttr(ObxObj dict, HostAtom key, uint32_t& sides);
  // One object.
  bool SetDist(ObxObj value, float& out) const;
  static bool SetColor(ObxObj value, zqColor& out);
  static bool SetStyle(ObxObj value, zqLineStyle& out);

  /// All attributes of this owner that an existing structure element carries, in one dictionary; of equal
  /// keys the first holds. The null object, and false, without any.
  bool GetAttrDict(ObxObj element, ObxObj& out, HostAtom owner) const;
};
