#include "ks/regions/flows/text_flow.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/regions/text_line_record.h"
#include "model/cso.h"

void zqFlow::AddLine(zqTxtLn& line, int32_t at) {
  const zqRect& rect = line.cso->m_visRect;
  if (lineCount == 0) {
    static_cast<zqRect&>(*this) = rect;
    orientation = line.orientation;
    firstLine = lastLine = at;
  } else {
    Enclose(rect);
    firstLine = std::min(firstLine, at);
    lastLine = std::max(lastLine, at);
  }
  line.flowNumb = number;
  ++lineCount;
}

void flowSet::Set(zqTxtLn* lines, int32_t count, zqRegCandidate* candidate) {
  m_lines = lines;
  m_lineCount = count;
  m_candidate = candidate;
}

void flowSet::ClearFlows() {
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) Value(i)->complex.reset();
}

bool flowSet::Has(const zqFlow& flow, const zqTxtLn& line) const {
  return line.regCandidate == m_candidate && line.flowNumb == flow.number;
}

void flowSet::Merge(zqFlow* from, zqFlow* into) {
  if (from->firstLine < 0) return;
  const int32_t last = from->lastLine;
  for (int32_t i = from->firstLine; i <= last && i < m_lineCount; ++i) {
    if (Has(*from, m_lines[i])) into->AddLine(m_lines[i], i);
  }
  *from = zqFlow();
}

int16_t flowSet::Validate(bool* changed, int32_t margin) {
  *changed = false;
  for (int32_t a = Head(); a >= 0;) {
    const zqRect first = Inflated(*Value(a), -margin);
    bool grown = false;
    for (int32_t b = NextInd(a); b >= 0;) {
      const int32_t next = NextInd(b);
      if (RectsOverlap(first, Inflated(*Value(b), -margin))) {
        Merge(Value(b), Value(a));
        RemoveFromList(b, b);
        grown = *changed = true;
      }
      b = next;
    }
    a = grown ? Head() : NextInd(a);
  }
  return zqStatusOK;
}
