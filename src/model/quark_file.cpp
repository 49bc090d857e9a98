#include "model/quark_file.h"

#include <cerrno>
#include <cmath>
#include <cstdio>
#include <memory>

#include "model/quark.h"

bool zqQuarkWriter::operator()(const zqColor& color) {
  uint8_t r = 0, g = 0, b = 0;
  if (!color.GetRGB(r, g, b)) return (*this)(false);
  return (*this)(true) && (*this)(r) && (*this)(g) && (*this)(b);
}

bool zqQuarkReader::operator()(zqColor& color) {
  uint8_t set = 0, r = 0, g = 0, b = 0;
  if (!(*this)(set)) return false;
  if (set == 0) {
    color.SetInvalid();
    return true;
  }
  if (!(*this)(r) || !(*this)(g) || !(*this)(b)) return false;
  color.SetRGB(r, g, b);
  return true;
}

// Each kind of quark lists its fields once, for the reader and the writer: first its own, then those of a
// container, last those of every quark.
namespace {

bool Base(auto& file, auto& q) {
  return file(q.m_orientation) && file(q.m_writingMode) && file(q.m_glyphTypes) && file(q.m_rect.top) &&
         file(q.m_rect.bottom) && file(q.m_rect.left) && file(q.m_rect.right) && file(q.m_strokeColor) &&
         file(q.m_fillColor);
}

bool Container(auto& file, auto& q) {
  if (!file(q.m_tag) || !file(q.m_area)) return false;
  for (auto& text : q.m_directKeys) {
    if (!file(text)) return false;
  }
  return Base(file, q);
}

bool TextRun(auto& file, auto& q) {
  return file(q.m_text) && file(q.m_unicode) && file(q.m_decoration) && file(q.m_visible) &&
         file(q.m_hSize) && file(q.m_vSize) && file(q.m_angle) && file(q.m_angleSum) &&
         file(q.m_spaceWidth) && file(q.m_baseline.x) && file(q.m_baseline.y) && file(q.m_advance) &&
         file(q.m_glyphOrient) && file(q.m_reversedChars) && Base(file, q);
}

bool Paint(auto& file, auto& q) {
  return file(q.m_dashStyle) && file(q.m_filled) && file(q.m_stroked) && file(q.m_evenOdd) &&
         file(q.m_buttCap) && file(q.m_lineWidth);
}

bool Annot(auto& file, auto& q) {
  return file(q.m_kind) && file(q.m_objectNumber) && file(q.m_hidden) && file(q.m_maxLength) &&
         file(q.m_fieldGroup) && file(q.m_fullName) && file(q.m_shortDesc) && file(q.m_exportValue) &&
         Base(file, q);
}

bool Artifact(auto& file, auto& q) { return file(q.m_edges) && file(q.m_kind) && Container(file, q); }

bool Placement(auto& file, auto& q) {
  uint32_t unused = 0;
  return file(q.m_vertAlign) && file(q.m_horzAlign) && file(q.m_placement) && file(unused) &&
         file(q.m_point.y) && file(q.m_point.x) && file(q.m_leftMargin) && file(q.m_rightMargin) &&
         file(q.m_spaceBefore) && file(q.m_spaceAfter) && file(q.m_indent) && file(q.m_leading) &&
         Container(file, q);
}

bool TableCell(auto& file, auto& q) {
  if (!file(q.m_header) || !file(q.m_rowSpan) || !file(q.m_colSpan) || !file(q.m_width) ||
      !file(q.m_height) || !file(q.m_vertAlign) || !file(q.m_horzAlign) || !file(q.m_background)) {
    return false;
  }
  for (auto& border : q.m_borders) {
    if (!file(border.color) || !file(border.style) || !file(border.width)) return false;
  }
  return Container(file, q);
}

/// A record without a single field of its own: kind, what every quark has, and the number of kids.
constexpr size_t kSmallestRecord = 38;

std::unique_ptr<zqCSQ> MakeQuark(uint32_t kind) {
  const auto type = static_cast<zqCSOType>(kind);
  if (kind & zqTypeTextLine) return std::make_unique<zqTextLineQ>();
  if (kind & zqTypeTextRun) return std::make_unique<zqTextRunQ>();
  if (kind & zqAnyPath) return std::make_unique<zqGraphicQ>(type);
  if (kind & zqTypeAnnot) return std::make_unique<zqAnnotQ>();
  if (kind & zqTypeTableCell) return std::make_unique<zqTableCellQ>("");
  if (kind & zqTypeArtifact) return std::make_unique<zqArtifactQ>("");
  if (kind & (zqTypeParagraph | zqAnyDiagram)) return std::make_unique<zqPlacementQ>("", type);
  if (kind & zqAnyContainer) return std::make_unique<zqContainQ>("", type);
  return std::make_unique<zqCSQ>(type);
}

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

}  // namespace

bool zqCSQ::Read(zqQuarkReader& file) { return Base(file, *this); }
bool zqCSQ::Write(zqQuarkWriter& file) const { return Base(file, *this); }

bool zqTextLineQ::Read(zqQuarkReader& file) {
  int32_t baseline = 0;
  if (!file(baseline)) return false;
  m_baseline = static_cast<float>(baseline);
  return Base(file, *this);
}
bool zqTextLineQ::Write(zqQuarkWriter& file) const {
  return file(zqClampCoord(std::round(static_cast<double>(m_baseline)))) && Base(file, *this);
}

bool zqTextRunQ::Read(zqQuarkReader& file) { return TextRun(file, *this); }
bool zqTextRunQ::Write(zqQuarkWriter& file) const { return TextRun(file, *this); }

bool zqGraphicQ::Read(zqQuarkReader& file) {
  int32_t n = 0;
  if (!Paint(file, *this) || !file(n) || n < 0 || static_cast<size_t>(n) > file.Left() / sizeof(int32_t))
    return false;
  m_data.resize(static_cast<size_t>(n));
  for (int32_t& value : m_data) file(value);
  return Base(file, *this);
}
bool zqGraphicQ::Write(zqQuarkWriter& file) const {
  Paint(file, *this);
  file(static_cast<int32_t>(m_data.size()));
  for (const int32_t value : m_data) file(value);
  return Base(file, *this);
}

bool zqAnnotQ::Read(zqQuarkReader& file) { return Annot(file, *this); }
bool zqAnnotQ::Write(zqQuarkWriter& file) const { return Annot(file, *this); }
bool zqContainQ::Read(zqQuarkReader& file) { return Container(file, *this); }
bool zqContainQ::Write(zqQuarkWriter& file) const { return Container(file, *this); }
bool zqArtifactQ::Read(zqQuarkReader& file) { return Artifact(file, *this); }
bool zqArtifactQ::Write(zqQuarkWriter& file) const { return Artifact(file, *this); }
bool zqPlacementQ::Read(zqQuarkReader& file) { return Placement(file, *this); }
bool zqPlacementQ::Write(zqQuarkWriter& file) const { return Placement(file, *this); }
bool zqTableCellQ::Read(zqQuarkReader& file) { return TableCell(file, *this); }
bool zqTableCellQ::Write(zqQuarkWriter& file) const { return TableCell(file, *this); }

// --- Trees, however deep they are

bool zqCSQ::Export(zqQuarkWriter& file) const {
  for (const zqCSQ* at = this;;) {
    if (!file(at->m_type) || !at->Write(file) || !file(at->m_numKids)) return false;
    if (at->m_firstKid != nullptr) {
      at = at->m_firstKid;
      continue;
    }
    while (at != this && at->m_next == nullptr) at = at->m_parent;
    if (at == this) return true;
    at = at->m_next;
  }
}

std::unique_ptr<zqCSQ> zqCSQ::Import(zqQuarkReader& file) {
  std::unique_ptr<zqCSQ> root;
  std::vector<std::pair<zqCSQ*, uint32_t>> open;  // quarks that still wait for kids, and for how many
  do {
    uint32_t type = 0, kids = 0;
    if (!file(type)) return nullptr;
    std::unique_ptr<zqCSQ> quark = MakeQuark(type);
    if (!quark->Read(file) || !file(kids) || kids > file.Left() / kSmallestRecord) return nullptr;
    zqCSQ* made = quark.get();
    if (root == nullptr) {
      root = std::move(quark);
    } else {
      open.back().first->Append(quark.release());
      --open.back().second;
    }
    open.emplace_back(made, kids);
    while (!open.empty() && open.back().second == 0) open.pop_back();
  } while (!open.empty());
  return root;
}

// --- Files

std::unique_ptr<zqCSQ> zqCSQ::ImportFile(const char* path) {
  const File file(std::fopen(path, "rb"));
  if (file == nullptr) return nullptr;
  std::vector<uint8_t> bytes;
  uint8_t block[1 << 14];
  while (const size_t n = std::fread(block, 1, sizeof block, file.get()))
    bytes.insert(bytes.end(), block, block + n);
  if (std::ferror(file.get())) return nullptr;
  zqQuarkReader reader(bytes.data(), bytes.size());
  return Import(reader);
}

bool zqCSQ::ExportFile(const char* path) const {
  zqQuarkWriter writer;
  if (!Export(writer)) return false;
  File file(std::fopen(path, "wb"));
  if (file == nullptr) return false;
  const std::vector<uint8_t>& bytes = writer.Bytes();
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size();
  if (std::fclose(file.release()) == 0 && written) return true;
  std::remove(path);  // a full disk leaves half a file
  return false;
}

bool zqCSQ::RemoveFile(const char* path) { return std::remove(path) == 0; }
