#pragma once
#include <cstdint>

#include "model/cso_types.h"

// What several knowledge sources ask of objects: sets of kinds beside those of the model, and whiteness.

inline constexpr uint32_t zqAnyText = zqTypeTextLine | zqTypeTextRun;
/// What is read, one after the other, once there are text lines.
inline constexpr uint32_t zqLinesAndAnnots = zqTypeTextLine | zqTypeAnnot;

inline constexpr uint32_t zqAnyRule = zqTypeHorizontalLine | zqTypeVerticalLine;
inline constexpr uint32_t zqAnyStraightLine = zqAnyRule | zqTypeGraphicLine;
/// The drawings that have neither pen nor fill.
inline constexpr uint32_t zqAnyPicture = zqTypeImage | zqTypeFormXObj | zqTypeCompressed;

/// Whatever holds other objects, below the page.
inline constexpr uint32_t zqAnyGrouping = zqAnyContainer | zqTypeTextLine;
/// What follows each other down a column.
inline constexpr uint32_t zqAnyBlock = zqTypeParagraph | zqAnyDiagram;
/// What lies in these has its place, and is no part of the running text.
inline constexpr uint32_t zqBesideText = zqAnyDiagram | zqTypeArtifact;

/// The gray level from which on a colour does not show on white paper.
inline constexpr uint8_t zqWhiteLimit = 216;
