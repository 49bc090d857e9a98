// The report of a run: what a reader of the tagged document should look at, page by page, and how to mend it.
//
// Each page adds its section to a file of sections; the last page of the run makes the report of them. The
// page links go to the host's panel, which shows the page and highlights the area.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>
#include <sstream>
#include <vector>

#include "engine/struct_data.h"
#include "model/container.h"
#include "model/forms/form_iter.h"
#include "model/forms/form_page.h"
#include "model/page.h"
#include "model/walk.h"
#include "run/session.h"

namespace {

constexpr const char* kCounts = "Confidence Count";
constexpr const char* kFigures = "Need AltText Figures";
constexpr uint16_t kSure = 84;  ///< what is surer than this need not be checked

/// A kind of finding, and the texts that belong to it.
struct Hint {
  const char* category;
  zqConfCode name;  ///< the singular; the plural follows
  zqConfCode fix;   ///< the first of four
};

constexpr Hint kTagHints[] = {
    {"Region", confCode("IDS_CONF_NAME_REGION"), confCode("IDS_CONF_FIX_REGION_1")},
    {"Artifact", confCode("IDS_CONF_NAME_ARTIFACT"), confCode("IDS_CONF_FIX_ARTIFACT_1")},
    {"P", confCode("IDS_CONF_NAME_PARAGRAPH"), confCode("IDS_CONF_FIX_PARAGRAPH_1")},
    {"List", confCode("IDS_CONF_NAME_LIST"), confCode("IDS_CONF_FIX_LIST_1")},
    {"LI", confCode("IDS_CONF_NAME_LI"), confCode("IDS_CONF_FIX_LI_1")},
    {"LI_Label", confCode("IDS_CONF_NAME_LI_LABEL"), confCode("IDS_CONF_FIX_LI_LABEL_1")},
    {"LI_Title", confCode("IDS_CONF_NAME_LI_BODY"), confCode("IDS_CONF_FIX_LI_BODY_1")},
    {"Figure", confCode("IDS_CONF_NAME_FIGURE"), confCode("IDS_CONF_FIX_FIGURE_1")},
    {"Table", confCode("IDS_CONF_NAME_TABLE"), confCode("IDS_CONF_FIX_TABLE_1")},
    {"TR", confCode("IDS_CONF_NAME_TROW"), confCode("IDS_CONF_FIX_TROW_1")},
    {"TH", confCode("IDS_CONF_NAME_TCELL_HEADER"), confCode("IDS_CONF_FIX_TCELL_HEADER_1")},
    {"TD", confCode("IDS_CONF_NAME_TCELL_DATA"), confCode("IDS_CONF_FIX_TCELL_DATA_1")},
    {"TOC", confCode("IDS_CONF_NAME_TOC"), confCode("IDS_CONF_FIX_TOC_1")},
    {"TOCI", confCode("IDS_CONF_NAME_TOCI"), confCode("IDS_CONF_FIX_TOCI_1")},
    {"TOCI_Label", confCode("IDS_CONF_NAME_TOCI_LABEL"), confCode("IDS_CONF_FIX_TOCI_LABEL_1")},
    {"TOCI_Title", confCode("IDS_CONF_NAME_TOCI_TITLE"), confCode("IDS_CONF_FIX_TOCI_TITLE_1")},
    {"TOCI_Leader", confCode("IDS_CONF_NAME_TOCI_LEADER"), confCode("IDS_CONF_FIX_TOCI_LEADER_1")},
    {"TOCI_Page", confCode("IDS_CONF_NAME_TOCI_PAGE"), confCode("IDS_CONF_FIX_TOCI_PAGE_1")},
};

/// The kinds of form fields, and the host's tool that makes each.
struct FormHint : Hint {
  const char* tool;
  zqConfCode toolText;
};
constexpr FormHint kFormHints[] = {
    {{"TextField", confCode("IDS_CONF_NAME_TEXT_FIELD"), confCode("IDS_CONF_FIX_TEXT_1")},
     "Tx",
     confCode("IDS_CONF_FIX_TEXT_TOOL")},
    {{"CheckBox", confCode("IDS_CONF_NAME_CHECK_BOX"), confCode("IDS_CONF_FIX_CHECK_1")},
     "CheckBox",
     confCode("IDS_CONF_FIX_CHECK_TOOL")},
    {{"RadioButton", confCode("IDS_CONF_NAME_RADIO_BUTTON"), confCode("IDS_CONF_FIX_RADIO_1")},
     "RadioButton",
     confCode("IDS_CONF_FIX_RADIO_TOOL")},
    {{"Signature", confCode("IDS_CONF_NAME_SIGNATURE"), confCode("IDS_CONF_FIX_SIGNATURE_1")},
     "Sig",
     confCode("IDS_CONF_FIX_SIGNATURE_TOOL")},
};

/// Text of the document or the host, for HTML. Names of fonts and files need not be UTF-8: such bytes are
/// taken one by one.
std::string Escape(std::string_view text) {
  const bool utf8 = zqTmpStr<char>::IsUTF8(text.data(), static_cast<int32_t>(text.size()));
  std::string out;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if (c == '&') {
      out += "&amp;";
    } else if (c == '<') {
      out += "&lt;";
    } else if (c == '>') {
      out += "&gt;";
    } else if (c == '"') {
      out += "&quot;";
    } else if (byte < ' ' || byte == 0x7F) {
      out += ' ';
    } else if (byte < 0x80 || utf8) {
      out += c;
    } else if (byte < 0xA0) {
      out += '?';
    } else {
      out += {static_cast<char>(0xC0 | byte >> 6), static_cast<char>(0x80 | (byte & 0x3F))};
    }
  }
  return out;
}

/// The document's place as a link. A plain path is written as a URL; what is one already keeps its escapes.
std::string LinkPath(std::string_view path) {
  const bool url = path.starts_with("file:");
  std::string out;
  for (const char c : path) {
    const auto byte = static_cast<unsigned char>(c);
    const bool special =
        byte <= ' ' || byte == 0x7F || std::string_view("\"<>#&?").find(c) != std::string_view::npos;
    if (special || (c == '%' && !url)) {
      char code[4];
      std::snprintf(code, sizeof code, "%%%02X", byte);
      out += code;
    } else {
      out += c;
    }
  }
  return out;
}

int32_t Points(HostFixed value) { return static_cast<int32_t>((static_cast<float>(value) + 0x8000) / 65536); }

zqConfCode ConfidenceText(uint16_t confidence) {
  if (confidence > kSure) return confCode("IDS_CONF_CONF_HIGH");
  if (confidence >= 70) return confCode("IDS_CONF_CONF_MEDHIGH");
  if (confidence >= 55) return confCode("IDS_CONF_CONF_MEDIUM");
  if (confidence >= 40) return confCode("IDS_CONF_CONF_MEDLOW");
  return confidence >= 20 ? confCode("IDS_CONF_CONF_LOW") : confCode("IDS_CONF_CONF_NONE");
}

std::string Anchor(const std::string& to, const std::string& text) {
  return "<A HREF=\"#" + to + "\">" + text + "</A>";
}

const Hint* FormKind(uint32_t type) {
  if ((type & zqFormStrings) != 0) return &kFormHints[(type & zqFormDigSig) != 0 ? 3 : 0];
  if ((type & zqFormToggles) != 0) return &kFormHints[(type & zqFormRadioButtons) != 0 ? 2 : 1];
  return nullptr;
}

/// Cuts long names.
std::string FieldName(const zqTmpStr<wchar_t>& name) {
  constexpr int32_t most = 24;
  zqTmpStr<wchar_t> shown = name;
  if (shown.length() > most) {
    shown.TruncateTo(most - 3);
    shown += L"...";
  }
  zqTmpStr<char> text;
  UnicodeToUTF8Str(shown, text);
  return Escape(static_cast<const char*>(text));
}

// Where a page's section begins in the file of sections: the page's number follows. Document text has no such
// character. The heading is written at the end, when it is known which sections there are to go to.
constexpr char kSection = '\1';

}  // namespace

// --- Texts

template <class... Args>
std::string zqStructData::ReportText(zqConfCode code, Args... args) {
  char format[kMessageSize], text[4 * kMessageSize];
  GetResourceStr(code, format);
  if constexpr (sizeof...(Args) == 0) return format;
  formatMessage(text, sizeof text, format, args...);
  return text;
}

/// Begins a link that shows an area of the page.
std::string zqStructData::PageLink(int32_t page, const zqRect& area) const {
  const HostRect r = CSCtoPDF(area.IsValid() ? area : m_session->m_doc.m_pageRect);
  return "<A HREF=\"" + LinkPath(m_documentPath != nullptr ? m_documentPath : "") +
         "#page=" + std::to_string(page + 1) + "&amp;highlight=" + std::to_string(Points(r.left)) + "," +
         std::to_string(Points(r.right)) + "," + std::to_string(Points(r.top)) + "," +
         std::to_string(Points(r.bottom)) + "\">";
}

// --- Pages

bool zqStructData::OutputLogNeed(bool& tagging) const {
  if (m_session == nullptr) return false;
  const int32_t mode = m_session->m_process.m_mode;
  tagging = mode >= zqModeTag && mode < zqModeTable;
  const auto given = [](const char* text) { return text != nullptr && *text != 0; };
  return (tagging || mode == zqModeFindFields) && given(m_documentPath) && given(m_documentName) &&
         given(m_reportPath);
}

zqList* zqStructData::DocumentList(const char* name, bool make) const {
  if (m_session == nullptr) return nullptr;
  zqKeeper& keeper = m_session->m_process.m_keeper;
  const uint32_t index = zqProcessSession::GlobalKeeperIndex(zqKeeperDoc);
  auto* list = static_cast<zqList*>(keeper.Get(index, name));
  if (list == nullptr && make) keeper.NewList(index, name, list);
  return list;
}

bool zqStructData::OutputLogStd(int32_t page, zqCSO* root) {
  bool tagging = false;
  if (!OutputLogNeed(tagging)) return true;
  std::string text;
  const auto item = [&](const zqRect& area, const std::string& shown) {
    text += "<LI>" + PageLink(page, area) + shown + "</A>";
  };
  const auto count = [&](const char* category) {
    zqList* const counts = DocumentList(kCounts, true);
    if (counts == nullptr) return;
    zqListElement* const known = counts->Find(category);
    if (known != nullptr) {
      known->Numeric(known->Numeric() + 1);
    } else {
      counts->Append(1, category, nullptr, zqNotOwned);
    }
  };

  if (tagging) {
    std::map<std::string_view, std::vector<std::pair<uint16_t, zqContainer*>>> found;
    zqTreeWalk walk(root);
    while (zqCSO* object = walk.Next()) {
      if (!object->IsOfType(zqAnyContainer)) continue;
      auto* const container = static_cast<zqContainer*>(object);
      const uint16_t confidence = container->GetConfidence(false, zqTypeOwn);
      // In brackets stands who made it but did not tell how sure he was; what the document had has no record.
      const zqConfidence* const told = container->GetConfElem(zqTypeOwn);
      if (confidence <= kSure || told == nullptr || told->source.starts_with('['))
        found[container->GetTag()].emplace_back(confidence, container);
      if (!container->IsOfType(zqTypeFigure) || container->HasDirectKey(zqKeyAlternateText) ||
          container->HasDirectKey(zqKeyActualText)) {
        continue;
      }
      if (zqList* const figures = DocumentList(kFigures, true)) {
        constexpr size_t longest = 427;
        const bool linked = std::string_view(m_documentPath).size() <= longest;
        const std::string what = ReportText(confCode("IDS_CONF_NO_ALT_TEXT_ONE"), page + 1) + ".";
        figures->Append(
            0, (linked ? PageLink(page, *container->GetRect(zqPathVisible)) + what + "</A>" : what).c_str(),
            nullptr, zqNotOwned);
      }
    }
    for (const Hint& hint : kTagHints) {
      const auto kind = found.find(hint.category);
      if (kind == found.end()) continue;
      std::stable_sort(kind->second.begin(), kind->second.end(),
                       [](const auto& a, const auto& b) { return a.first < b.first; });
      text += "<LI>" + ReportText(zqConfCode(hint.name + 1)) + " " +
              ReportText(confCode("IDS_CONF_REDUCED_CONF")) + ". " +
              Anchor(hint.category,
                     "(" + ReportText(confCode("IDS_CONF_HOW_TO_FIX_TAGS"), ReportText(hint.name).c_str()) +
                         ")") +
              "\n<OL>\n";
      for (const auto& [confidence, container] : kind->second) {
        count(hint.category);
        item(*container->GetRect(zqPathVisible), ReportText(ConfidenceText(confidence)));
        text += "</LI>\n";
      }
      text += "</OL>\n</LI>\n";
    }
  } else if (m_formPage != nullptr) {
    CalculateMaximumFormTypeLength();
    auto fields = zqFormObjects<zqFormField>(*m_formPage, zqFormStrings | zqFormToggles);
    std::erase_if(fields, [](const zqFormField* f) { return !f->m_permitted; });
    std::stable_sort(fields.begin(), fields.end(),
                     [](const auto* a, const auto* b) { return a->m_confidence < b->m_confidence; });
    for (const zqFormField* field : fields) {
      const Hint& kind = *FormKind(field->m_type);
      count(kind.category);
      item(field->m_rect, FieldName(field->m_wdesc));
      text += " " + Anchor(kind.category, "[" + ReportText(kind.name) + "]") + "</LI>\n";
    }
  }
  return text.empty() || AddSection(page, text);
}

bool zqStructData::OutputLogErr(int32_t page, const char* message) {
  bool tagging = false;
  if (!OutputLogNeed(tagging)) return true;
  return AddSection(page, "<LI>" + Escape(message != nullptr ? message : "") + ".</LI>\n") &&
         OutputLogFinal(page);
}

bool zqStructData::AddSection(int32_t page, const std::string& items) {
  const bool first = m_sectionsFile.empty();
  if (first) {
    zqTmpStr<char> document, name, sections, report;
    GetFileAndLog(document, name, sections, report);
    m_sectionsFile = static_cast<const char*>(sections);
    // A caller may name the report itself.
    if (sections == report) m_sectionsFile += ".pro";
  }
  std::ofstream file(m_sectionsFile, first ? std::ios::trunc : std::ios::app);
  file << kSection << page + 1 << "\n<UL>\n" << items << "</UL>\n";
  file.close();
  if (!file) return false;
  ++m_reportSections;
  return true;
}

// --- The report

bool zqStructData::OutputLogFinal(int32_t page) {
  bool tagging = false;
  if (!OutputLogNeed(tagging)) return true;
  const int32_t last = m_lastPage >= 0 ? m_lastPage : HostDocGetPageCount(m_doc) - 1;
  if (page != last) return true;

  const zqList* const figures = DocumentList(kFigures, false);
  zqList* const counts = DocumentList(kCounts, false);
  zqList fonts;
  m_session->m_doc.CheckDocFonts(&fonts);
  const auto figureCount = static_cast<int32_t>(figures != nullptr ? figures->GetCount() : 0);
  const auto fontCount = static_cast<int32_t>(fonts.GetCount());
  if (m_reportSections == 0 && figureCount == 0 && fontCount == 0) {
    DropLog();
    return true;
  }

  zqTmpStr<char> documentPath, documentName, reportPath, reportHtml;
  GetFileAndLog(documentPath, documentName, reportPath, reportHtml);
  std::string_view name = static_cast<const char*>(documentName);
  name.remove_prefix(name.rfind('/') + 1);
  const std::string title = ReportText(
      tagging ? confCode("IDS_CONF_TAGS_TITLE") : confCode("IDS_CONF_FORM_TITLE"), Escape(name).c_str());
  m_reportFile = static_cast<const char*>(reportHtml);
  std::ofstream out(m_reportFile, std::ios::trunc);
  const auto heading = [&](const char* anchor, const std::string& text) {
    out << "<H2><A name=\"" << anchor << "\">" << text << "</A></H2>\n";
  };
  const auto entry = [&](const char* to, const std::string& text) {
    out << "<LI>" << Anchor(to, text) << "</LI>\n";
  };

  out << "<!-- Generated by Vantor Quorvel. Do not edit this file. -->"
         "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.0 Transitional//EN\" "
         "\"http://www.w3.org/TR/REC-html40/loose.dtd\">\n<HTML>\n<HEAD>\n"
         "<META http-equiv=\"Content-Type\" content=\"text/html; charset=UTF-8\">\n<TITLE>"
      << title << "</TITLE>\n</HEAD>\n<BODY>\n";
  heading("reportTop", title);

  out << "<H2>" << ReportText(confCode("IDS_CONF_SUMMARY")) << "</H2>\n<UL>\n";
  entry("intro", ReportText(confCode("IDS_CONF_INTRODUCTION")));
  if (m_reportSections > 0)
    entry("badPage",
          ReportText(tagging ? confCode("IDS_CONF_SUM_BAD_TAGS") : confCode("IDS_CONF_SUM_GOT_FORM"),
                     m_reportSections));
  if (figureCount > 0) entry("altText", ReportText(confCode("IDS_CONF_SUM_ALT_TEXT"), figureCount));
  if (fontCount > 0) entry("badFont", ReportText(confCode("IDS_CONF_SUM_BAD_FONT"), fontCount));
  if (counts != nullptr) entry("hints", ReportText(confCode("IDS_CONF_HINT_REPAIR")));
  out << "</UL>\n";

  if (m_reportSections > 0) {
    heading("badPage",
            ReportText(tagging ? confCode("IDS_CONF_DETAIL_TAGS") : confCode("IDS_CONF_DETAIL_FORM")));
    std::ifstream sections(m_sectionsFile);
    int32_t section = 0;
    for (std::string line; std::getline(sections, line);) {
      if (line[0] != kSection) {
        out << line << "\n";
        continue;
      }
      out << "<P><A name=\"page" << section << "\">" << ReportText(confCode("IDS_CONF_PAGE")) << " "
          << line.substr(1) << ": </A>";
      const bool next = section + 1 < m_reportSections;
      if (section > 0)
        out << Anchor("page" + std::to_string(section - 1), ReportText(confCode("IDS_CONF_PREV_PAGE")));
      if (section > 0 && next) out << " | ";
      if (next)
        out << Anchor("page" + std::to_string(section + 1), ReportText(confCode("IDS_CONF_NEXT_PAGE")));
      out << "</P>\n";
      ++section;
    }
    if (section != m_reportSections) return false;
    sections.close();
    std::remove(m_sectionsFile.c_str());
    m_sectionsFile.clear();
  }

  if (figureCount > 0 || fontCount > 0) heading("access", ReportText(confCode("IDS_CONF_ACCESS")));
  const auto group = [&](const char* anchor, zqConfCode text, const zqList& list, auto&& show) {
    if (list.GetCount() == 0) return;
    out << "<P><A name=\"" << anchor << "\">" << ReportText(text, static_cast<int32_t>(list.GetCount()))
        << ".</A></P>\n<UL>\n";
    for (const zqListElement* e = list.Head(); e != nullptr; e = e->Next())
      out << "<LI>" << show(*e) << "</LI>\n";
    out << "</UL>\n";
  };
  if (figures != nullptr)
    group("altText", confCode("IDS_CONF_NO_ALT_TEXT_GROUP"), *figures,
          [](const zqListElement& e) { return e.String(); });
  group("badFont", confCode("IDS_CONF_TO_UNICODE_GROUP"), fonts, [&](const zqListElement& e) {
    return ReportText(confCode("IDS_CONF_TO_UNICODE_NOTE"), Escape(e.String()).c_str(),
                      static_cast<int32_t>(e.Numeric()),
                      static_cast<int32_t>(reinterpret_cast<uintptr_t>(e.Private()))) +
           ".";
  });

  out << "\n";
  heading("intro", ReportText(confCode("IDS_CONF_INTRODUCTION")));
  out << "<P>";
  const zqConfCode intro = tagging ? confCode("IDS_CONF_INTRO_TAGS_1") : confCode("IDS_CONF_INTRO_FORM_1");
  for (int32_t i = 0; i < 6; ++i) out << ReportText(zqConfCode(intro + i));
  out << "</P>\n\n";

  if (counts != nullptr) heading("hints", ReportText(confCode("IDS_CONF_HINT_REPAIR")));
  const auto hint = [&](const Hint& h, const std::string& tool, zqConfCode toolText) {
    if (counts == nullptr || counts->Find(h.category) == nullptr) return;
    out << "<A name=\"" << h.category << "\"></A>\n<H4>"
        << ReportText(tagging ? confCode("IDS_CONF_HOW_TO_FIX_TAGS") : confCode("IDS_CONF_HOW_TO_FIX_FORM"),
                      ReportText(h.name).c_str())
        << "</H4>\n<P>";
    for (int32_t i = 0; i < 4; ++i) out << ReportText(zqConfCode(h.fix + i));
    out << Anchor(tool, ReportText(toolText)) << "</P>\n";
  };
  if (tagging) {
    for (const Hint& h : kTagHints) hint(h, "menuItem=VSEditor", confCode("IDS_CONF_FIX_VSE_PRO"));
  } else {
    for (const FormHint& h : kFormHints) hint(h, std::string("toolItem=") + h.tool, h.toolText);
  }
  out << "\n<HR><P align=\"center\">" << Anchor("reportTop", ReportText(confCode("IDS_CONF_GO_TO_TOP")))
      << "</P></BODY>\n</HTML>\n";
  out.close();
  return !out.fail();
}

void zqStructData::AddToReport(const char* remark) {
  if (m_reportFile.empty()) return;
  std::stringstream html;
  html << std::ifstream(m_reportFile).rdbuf();
  std::string text = html.str();
  const size_t end = text.find("</UL>");
  if (end == text.npos) return;
  text.insert(end, "<LI>" + Escape(remark) + "</LI>\n");
  std::ofstream(m_reportFile, std::ios::trunc) << text;
}

void zqStructData::DropLog() {
  for (std::string* file : {&m_sectionsFile, &m_reportFile}) {
    if (!file->empty()) std::remove(file->c_str());
    file->clear();
  }
  m_reportSections = 0;
  if (m_reportPath != nullptr) *m_reportPath = 0;  // callers read an empty path as "no report"
}

void zqStructData::CalculateMaximumFormTypeLength() {
  m_maxFormTypeLength = 0;
  for (const FormHint& hint : kFormHints)
    m_maxFormTypeLength = std::max(m_maxFormTypeLength, static_cast<int32_t>(ReportText(hint.name).size()));
}
