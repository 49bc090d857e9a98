#include "model/form_containers.h"

#include "host/atoms.h"

zqID::zqID(const char* tag, bool created) : zqContainer(tag, zqTypeID, created) {
  m_mappedRole = SL_Atoms::Span_K;
}

zqName::zqName(const char* tag, bool created) : zqContainer(tag, zqTypeName, created) {
  m_mappedRole = SL_Atoms::Span_K;
}

zqInstruction::zqInstruction(const char* tag, bool created) : zqContainer(tag, zqTypeInstruction, created) {
  m_mappedRole = SL_Atoms::Note_K;
}

zqSection::zqSection(const char* tag, bool created) : zqContainer(tag, zqTypeSection, created) {
  m_mappedRole = SL_Atoms::Section_K;
}

zqField::zqField(const char* tag, bool created) : zqContainer(tag, zqTypeField, created) {
  m_mappedRole = SL_Atoms::Paragraph_K;
}

zqFieldGroup::zqFieldGroup(const char* tag, bool created) : zqContainer(tag, zqTypeFieldGroup, created) {
  m_mappedRole = SL_Atoms::Division_K;
}
