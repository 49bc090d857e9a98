/*
 * Goes through the form XObjects in the resources of each page, inner forms first, and replaces
 * those whose marked content carries numbers that nothing owns. One FormSweep serves all pages, so
 * a form shared between them is rewritten once and each place gets the same successor. An error on
 * one page does not keep the others from being swept.
 */
#include "bridge/form_marks.h"

#include <map>
#include <utility>

#include "bridge/marked_content_manager.h"
#include "bridge/parent_tree.h"
#include "host/atoms.h"
#include "host/frame.h"
#include "host/object_read.h"

using namespace SL_Atoms;

namespace {

constexpr int32_t kDeepestForm = 32;

/// The host cannot change a stream's data, so a form gets a successor, which takes its place in the
/// resources.
class FormSweep {
 public:
  void Visit(ObxObj pageOrForm, int32_t depth) {
    const ObxObj resources = HostDictGet(pageOrForm, m_resourcesKey);
    const ObxObj named = hostIs(resources, kHostDict) ? HostDictGet(resources, m_objectsKey) : resources;
    if (!hostIs(named, kHostDict) || depth > kDeepestForm) return;
    using Entries = std::vector<std::pair<HostAtom, ObxObj>>;
    // Copied out first, because the loop below replaces values in the dictionary.
    Entries entries;
    HostObjEnum(
        named,
        [](ObxObj key, ObxObj value, void* data) -> HostBool {
          static_cast<Entries*>(data)->emplace_back(hostName(key), value);
          return 1;
        },
        &entries);
    for (const auto& [name, form] : entries) {
      if (!hostIs(form, kHostStreamObj) || hostName(HostDictGet(form, Subtype_K)) != m_formName) continue;
      // The form stands for itself until it is done; that ends the recursion when forms draw each
      // other in a circle. The reference stays valid while deeper calls add to the map.
      const auto [known, fresh] = m_successors.try_emplace(form, form);
      ObxObj& successor = known->second;
      if (fresh) {
        Visit(form, depth + 1);
        hostTry([&, form = form] { successor = WithoutDeadMarks(form); });
        // A successor met again needs no further work.
        m_successors.try_emplace(successor, successor);
      }
      if (!HostObjEqual(successor, form)) HostDictPut(named, name, successor);
    }
  }

 private:
  static ObxObj WithoutDeadMarks(ObxObj form) {
    if (HostDictKnown(form, StructParent_K)) return form;  // the structure names this very object
    // One dictionary among the owners is enough to keep the whole form.
    const ObxObj owners = GetParentTreeEntryForContainer(form, StructParents_K);
    for (int32_t i = 0; i < hostArrayLength(owners); ++i) {
      if (hostIs(HostArrayGet(owners, i), kHostDict)) return form;
    }
    std::string text = StreamText(form);
    // Spares the parsing of streams without numbers.
    if (text.find("/MCID") == std::string::npos) return form;
    StreamObj stream(std::move(text));
    for (MCCTokenObj& mark : stream.MarkedContent()) {
      if (mark.mcid >= 0) stream.RemoveNumber(mark);
    }
    if (!stream.m_changed) return form;
    const ObxObj successor = WriteContentToNewStream(form, stream.Text());
    RemoveEmptyNumTreeEntry(successor, StructParents_K);
    return successor;
  }

  const HostAtom m_resourcesKey = HostAtomFromString("Resources");
  const HostAtom m_objectsKey = HostAtomFromString("XObject");
  const HostAtom m_formName = HostAtomFromString("Form");
  std::map<ObxObj, ObxObj, ObxObjLess> m_successors;
};

}  // namespace

void RemoveDeadFormMarks(const std::vector<ObxObj>& pages) {
  FormSweep sweep;
  for (const ObxObj page : pages) hostTry([&] { sweep.Visit(page, 0); });
}
