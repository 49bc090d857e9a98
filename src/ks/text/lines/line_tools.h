#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/ks.h"
#include "model/cso.h"
#include "run/run_types.h"

class zqParagraph;
class zqTextLine;
class zqTextRun;

/// A form as a whole, from its look to its structure. No command asks for it.
inline constexpr auto zqModeForm = static_cast<zqRecognitionMode>(2);

/// For a source that puts text back: it runs whatever has been found out about the page since the text was
/// taken away.
inline constexpr uint32_t zqRunOnEveryPage = zqRunOnPartlyLoaded | zqRunOnUserProperties | zqRunOnDifficult;

/// The text runs below an object in document order, without those inside objects of the excluded kinds.
std::vector<zqTextRun*> zqRunsOf(zqCSO& object, uint32_t excludeMask = 0);
/// Every one of them, whatever holds it and whichever layers are shown: for who puts text back.
std::vector<zqTextRun*> zqAllRunsOf(zqCSO& object);
/// The same as zqRunsOf for text lines.
std::vector<zqTextLine*> zqLinesOf(zqCSO& object, uint32_t excludeMask = 0);

/// The Unicode text without white space at its ends.
zqTmpStr<wchar_t> zqStrippedText(const zqCSO& object);

// These hand a new object over to the tree, and answer it. Null, and the object gone, when it finds no place.
template <class T>
T* zqInsertBefore(zqCSO& place, std::unique_ptr<T> made) {
  return place.InsertBefore(made.get()) ? made.release() : nullptr;
}
template <class T>
T* zqInsertAfter(zqCSO& place, std::unique_ptr<T> made) {
  return place.InsertAfter(made.get()) ? made.release() : nullptr;
}

/// Sorts a line's kids by where they start along it; kids that start together keep their order. False when
/// one cannot be moved.
bool zqSortAlongLine(zqTextLine& line);

/// Whether a line ends although the next one's first word would have fitted before the end of the text flow:
/// there ends a paragraph, or an author wanted the break.
bool zqEndsEarly(zqTextLine& line, zqTextLine& next, int32_t flowEnd);

/// Whether the last word of a line ends a sentence, or leads to what follows as a colon does.
bool zqEndsSentence(const zqTextLine& line);

/// A new paragraph of these lines, at least one. It goes to the place of the first line, or right after an
/// object. Null when the lines cannot be moved.
zqParagraph* zqMakeParagraph(const std::vector<zqTextLine*>& lines, zqCSO* after = nullptr);
