#pragma once
#include <cstdint>
#include <vector>

#include "ks/links/page_rows.h"
#include "model/link_records.h"

class zqKS;

/// A page while "Find TOC Links" reads it. Its rows are judged (page_verdict.h) and read as entries
/// (entry_reading.h); the entries are put right (entry_list.h); the parts of each get containers
/// (entry_lines.h), and each a paragraph of its own (item_paragraphs.h). From the first container on, the
/// lines that the rows name may be gone.
struct zqTocPage : zqPageRows {
  zqTocPage(zqCSO& page, zqKS& source, std::vector<zqLink>& links)
      : zqPageRows(page), source(source), links(links) {}

  zqKS& source;
  std::vector<zqLink>& links;  ///< one for each page number that ends a row
  std::vector<zqTocStructure> tocEntries;
  std::vector<zqRect> columns;  ///< none for a single one
  zqRect bodyRect;              ///< from where the rows begin to where they end, on average
  bool dotLeaders = false;
  bool manyFigures = false;
  int32_t repeatCount = 0;     ///< rows that are nothing but their number
  bool collectedFlag = false;  ///< rows stand so close that they graze each other
};
