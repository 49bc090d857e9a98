// What the engine cannot do yet. Runs over tables and form fields say so by failing; a run leaves no report
// and draws no boxes.

#include "engine/struct_data.h"

ObxObj* zqStructData::GetTableStructure(HostPage, const HostRect*, const HostPoint*, char* error) {
  SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  return nullptr;
}
bool zqStructData::GetTableCells(HostPage, const HostRect*, const HostPoint*, char* error) {
  return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
}
bool zqStructData::FindFormFields(HostDoc, int32_t, const HostRect*, char* error, char*) {
  return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
}
bool zqStructData::OrderFormFields(HostDoc, int32_t, const HostRect*, const ObxObj*, char* error) {
  return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
}
bool zqStructData::SaveTable(zqPage*, int32_t, char* error) {
  return SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), PageLabel());
}
bool zqStructData::SaveFields(zqPage*, int32_t, char* error) {
  return SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), PageLabel());
}
bool zqStructData::SaveOrder(zqPage*, int32_t, char* error) {
  return SetError(error, errCode("IDS_ERR_EXPORT_PAGE"), PageLabel());
}

bool zqStructData::OutputLogStd(int32_t, zqCSO*) { return false; }
bool zqStructData::OutputLogErr(int32_t, const char*) { return false; }
void zqStructData::DropLog() {
  if (m_reportPath != nullptr) *m_reportPath = 0;  // callers read an empty path as "no report"
}
void zqStructData::DrawContainerBoxes(zqCSO*, int32_t) {}
