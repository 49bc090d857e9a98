/*
 * Prepares a tree of containers for the work of the engine and reports on the document when a
 * conversion ends. InitializeContainers removes empty objects, then sets bounds, baselines and
 * order, and takes over the texts kept in attributes. BreakArrays splits very long lists of kids
 * into groups. InitializeConvert clears the caller's messages at the start, and FinalizeConvert
 * fills them from what the session knows of fonts and pages.
 */
#include <vector>

#include "bridge/kvl_server.h"
#include "engine/actual_texts.h"
#include "engine/entries.h"
#include "engine/struct_data.h"
#include "model/graphic.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/session.h"

namespace {

constexpr uint32_t kMostKids = 1024;

/// Deletes the objects of this kind that turned out to show nothing.
template <class Object>
bool DeleteEmpty(zqCSO* root, uint32_t kind, bool Object::*empty) {
  // Collected first and deleted afterwards, since the walk must not stand on an object that goes
  // away.
  std::vector<zqCSO*> found;
  zqTreeWalk walk(root, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    // kind must be the type that belongs to Object, as nothing else guards the cast.
    if (object->IsOfType(kind) && static_cast<Object*>(object)->*empty) found.push_back(object);
  }
  for (zqCSO* object : found) {
    if (!zqCSO::Delete(object, true)) return false;
  }
  return true;
}

void SetBaselines(zqCSO* root) {
  // Runs on over all paragraphs: with 3 lines in the first and 2 in the second, their m_firstLine
  // is 0 and 3, and a third starts at 5.
  int32_t lines = 0;
  zqObjBag_It<zqCSO> paragraphs(*root, zqTypeParagraph);
  while (zqCSO* object = paragraphs++) {
    auto& paragraph = static_cast<zqParagraph&>(*object);
    paragraph.m_firstLine = lines;
    zqObjBag_It<zqCSO> below(paragraph, zqTypeTextLine);
    for (bool first = true; zqCSO* at = below++; first = false, ++lines) {
      auto& line = static_cast<zqTextLine&>(*at);
      // A line without a text run keeps the baseline it had, and a first line passes that on to
      // its paragraph.
      if (zqCSO* run = line.FirstDescendentOfType(zqTypeTextRun))
        line.m_baseline = static_cast<float>(static_cast<zqTextRun*>(run)->BaseLine(false));
      if (first) paragraph.m_baseline = line.m_baseline;
    }
  }
}

/// What a group of such a node's kids has to be.
const char* GroupTag(const zqCSO& node) {
  // A group must be a kid that its parent may have: rows go into a TBody, and lists and tables of
  // contents may nest in their own kind.
  if (node.IsOfType(zqTypeTable)) return "TBody";
  zqTmpStr<char> tag;
  node.TagName(tag);
  if (tag == "L") return "L";
  return tag == "TOC" ? "TOC" : "Div";
}

}  // namespace

bool zqStructData::MeasureSpaces(zqCSO* root) {
  zqTreeWalk walk(root, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    if (object->IsOfType(zqTypeTextRun) && !GetTextSpaceWidth(static_cast<zqTextRun*>(object))) return false;
  }
  return true;
}

bool zqStructData::InitializeContainers(zqCSO* root, bool whole) {
  if (m_bridge != nullptr) m_bridge->StartTiming("Initialize Containers (structLib)");
  if (whole) {
    // Deletion comes first, so that bounds, baselines and order are taken from what remains.
    if (!DeleteEmpty(root, zqTypeGraphic, &zqGraphic::m_dataReleased) ||
        !DeleteEmpty(root, zqTypeTextRun, &zqTextRun::m_loaded)) {
      return false;
    }
    root->CalculateBounds(true, zqDefaultShift);
    SetBaselines(root);
  }
  root->SetOrderIndex(true);

  HostAtom keys[zqNumDirectKeys];
  // The atoms are looked up once, ahead of the walk, and not again for each container.
  for (int32_t key = 0; key < zqNumDirectKeys; ++key) keys[key] = HostAtomFromString(StructLibTextKey(key));
  zqTreeWalk walk(root, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    if (!object->IsOfType(zqAnyContainer)) continue;
    for (int32_t key = 0; key < zqNumDirectKeys; ++key) {
      ObxObj value{};
      zqTmpStr<wchar_t> text;
      if (object->GetAttribute(keys[key], value, kHostNoAtom) && UniStringValue(value, text))
        static_cast<zqContainer*>(object)->SetDirectKey(static_cast<zqDirectKey>(key), text, false);
    }
  }
  if (root->IsOfType(zqTypePage)) NoteActualTexts(static_cast<zqPage&>(*root), m_session->m_doc);
  m_session->m_process.m_createdTypes = 0;
  if (m_bridge != nullptr) m_bridge->FinishTiming("Initialize Containers (structLib)");
  return true;
}

bool zqStructData::BreakArrays(zqCSO* root) {
  std::vector<zqCSO*> large;
  // The root is tested by itself, before the walk over what lies below it.
  if (root->NumKids(true) >= kMostKids) large.push_back(root);
  zqTreeWalk walk(root, zqAnyDepth, true);
  while (zqCSO* node = walk.Next()) {
    if (node->NumKids(true) >= kMostKids) large.push_back(node);
  }
  for (zqCSO* node : large) {
    const uint32_t count = node->NumKids(true);
    // Both divisions round up, so that the groups are nearly equal and none exceeds kMostKids.
    // 2500 kids give 3 groups of up to 834: 834, 834 and 832. The count is at least 1024 here, so
    // count - 1 cannot wrap.
    const uint32_t groups = (count - 1) / kMostKids + 1;
    const uint32_t size = (count - 1) / groups + 1;
    const char* const tag = GroupTag(*node);
    for (zqCSO* kid = node->FirstKid(true); kid != nullptr;) {
      zqObjList<zqCSO> group;
      zqCSO* last = kid;
      // kid moves on to the start of the next group before the tree is changed. The new container
      // goes in behind last, so the loop does not meet it.
      for (uint32_t n = 0; n < size && kid != nullptr; ++n, kid = kid->Next(true)) {
        group.add(*kid);
        last = kid;
      }
      auto container = std::make_unique<zqContainer>(tag, zqTypeContainer, true);
      if (!last->InsertAfter(container.get())) return false;
      // After InsertAfter the tree holds the container, hence the release. Until then the
      // unique_ptr frees it on failure.
      if (!group.MoveUnder(container.release(), false, false)) return false;
    }
  }
  return true;
}

bool zqStructData::CheckPageValidity(zqPage* page, char* error) {
  return page->IsValid(zqCheckBeforeSave) || SetError(error, errCode("IDS_ERR_PAGE_SAVE"), PageLabel());
}

bool zqStructData::InitializeConvert(char* error, char* warning) {
  if (error != nullptr) *error = 0;
  if (warning != nullptr) *warning = 0;
  return true;
}

bool zqStructData::FinalizeConvert(char* error, char* warning) {
  if (m_session == nullptr) return true;
  zqList fonts;
  const bool readable = m_session->m_doc.CheckDocFonts(&fonts);
  char detail[kMessageSize] = "";
  if (fonts.GetCount() > 0) {
    int32_t unknown = 0, glyphs = 0, named = 0;
    std::string names;
    for (const zqListElement* font = fonts.Head(); font != nullptr; font = font->Next()) {
      unknown += static_cast<int32_t>(font->Numeric());
      // Private carries a number in the pointer, not an address.
      glyphs += static_cast<int32_t>(reinterpret_cast<uintptr_t>(font->Private()));
      // Three names are enough for the message, but the loop goes on, because the totals cover all
      // the fonts.
      if (named == 3) continue;
      names += (named++ > 0 ? ", " : "") + std::string(font->String());
    }
    if (named == 3) names += " ...";
    char format[kMessageSize];
    GetResourceStr(warnCode("IDS_WARN_GLYPHS_UNKNOWN"), format);
    formatMessage(detail, kMessageSize, format, unknown, glyphs);
    if (!names.empty()) SL_SafeStrCat(detail, (" (" + names + ")").c_str());
  }
  // Unreadable fonts fail the conversion unless zqOptionUnknownGlyphsWarn is set. The error is
  // written only when both tests before it are false.
  const bool good = readable || (m_session->m_process.m_options & zqOptionUnknownGlyphsWarn) != 0 ||
                    SetError(error, errCode("IDS_ERR_FONT_ENCODING"), detail);

  zqTmpStr<char> pages;
  // At most one warning is given: pages that failed to load come before difficult pages, and those
  // before fonts.
  if (!CheckFailedToLoadPages(pages)) {
    SetError(warning, warnCode("IDS_WARN_PAGE_FAILED_TO_LOAD"), pages);
  } else if (!CheckDifficultPages(pages)) {
    // Built in a buffer of its own, because the report gets it even when the caller wants no
    // warning.
    char remark[kMessageSize];
    SetError(remark, warnCode("IDS_WARN_PAGE_DIFFICULT"), pages);
    AddToReport(remark);
    if (warning != nullptr) SL_SafeStrCpy(warning, remark);
  } else if (fonts.GetCount() > 0) {
    SetError(warning, warnCode("IDS_WARN_FONT_ENCODING"), detail);
  }
  return good;
}
