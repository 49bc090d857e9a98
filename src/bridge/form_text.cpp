/*
 * Tells whether a form XObject shows text, by descending through its elements, containers and
 * inner forms until the first text is met. The answer leans towards true: reaching a limit or a
 * host error gives true as well.
 */
#include "bridge/form_text.h"

#include "host/atoms.h"
#include "host/content.h"
#include "host/frame.h"
#include "host/made.h"
#include "host/objects.h"
#include "model/cso.h"
#include "model/page_element.h"

namespace {

/// Forms may draw each other, and in a circle. Beyond so many forms and containers in each other, or so many
/// forms in all, there may be text.
constexpr int kMaxDepth = 32;
constexpr int kMostForms = 256;

class TextSearch {
 public:
  bool InElement(HostElem element, int depth) {
    if (depth > kMaxDepth) return true;
    switch (HostElemGetType(element)) {
      case kHostElemText:
        return true;
      case kHostElemContainer:
        return InContent(HostContainerGetContent(element), depth);
      case kHostElemForm:
        // The count runs over the whole search, since forms that each draw several others can be
        // many without nesting deeply.
        return ++m_forms > kMostForms || InForm(element, depth);
      default:
        return false;
    }
  }

 private:
  bool InForm(HostElem form, int depth) {
    ObxObj stream{};
    HostFormElemGetObj(form, &stream);
    const Made content(HostContentFromObj(stream, HostDictGet(stream, SL_Atoms::Resources_K)));
    return InContent(content, depth);
  }

  bool InContent(HostContent content, int depth) {
    const int32_t count = content != nullptr ? HostContentGetNumElems(content) : 0;
    for (int32_t i = 0; i < count; ++i) {
      // Each level adds one: text in a container in the form is found at depth 2.
      if (InElement(HostContentGetElem(content, i), depth + 1)) return true;
    }
    return false;
  }

  int m_forms = 0;
};

}  // namespace

bool IsFormWithText(const zqCSO& object) {
  if (!object.IsOfType(zqTypeFormXObj) || object.m_element == nullptr) return false;
  // Set before the search, which may end in an error without an answer.
  bool found = true;
  hostTry([&] { found = TextSearch().InElement(object.m_element->m_element, 0); });
  return found;
}
