#pragma once
#include <array>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/script.h"

/// A script as text, and the tables that are made of it: this reads one, and writes the tables as source
/// code.
///
/// It needs nothing else of the engine, for the program that makes the built-in tables is built before the
/// engine.
class zqScriptText {
 public:
  zqScriptText();

  /// False: see Error. A pass without a group is an error.
  bool Read(const std::string& path);
  /// The same from a text; complete is false for one that need not name every pass.
  bool ReadText(std::string_view text, bool complete);
  /// No file is left behind when this fails.
  bool Write(const std::string& path);

  const std::string& Error() const { return m_error; }
  /// One group for each pass; good as long as this object.
  zqScriptFGD_tag* const* Passes() const { return m_passes.data(); }
  const std::vector<zqScriptParm>& Params() const { return m_params; }
  uint32_t NumGroups() const { return static_cast<uint32_t>(m_groups.size()); }
  uint32_t NumSources() const { return static_cast<uint32_t>(m_sources.size()); }
  uint32_t NumRefs() const { return m_numRefs; }

  /// The kinds of objects that a word stands for; 0 when it is none.
  static uint32_t GetCSOTypes(std::string_view word);

 private:
  bool Fail(std::string text);
  bool ReadLine(std::string_view line);
  bool SplitWords(std::string_view line);
  bool CheckWord(size_t i, std::string_view keyword) const;
  std::string GetName(size_t from, size_t to) const;
  bool CheckGroupDef();
  bool CheckGroupRef();
  bool CheckClause(size_t from, size_t to, uint32_t& mask, const char*& aspect);
  bool CheckParamDef();
  bool CheckParamRef();
  const char* RetrieveName(const std::string& name);
  zqScriptKSD_tag* RetrieveKSD(const std::string& name);
  zqScriptFGD_tag* RetrieveFGD(const std::string& name);
  zqScriptRef_tag* RetrieveRef();
  bool FindCircle(const zqScriptFGD_tag& group, std::vector<uint8_t>& state);

  void WriteFGD(std::string& out, const zqScriptFGD_tag& group);
  void WriteKSD(std::string& out, const zqScriptKSD_tag& source);
  void WriteRef(std::string& out, const zqScriptRef_tag& ref) const;
  size_t IndexOf(const zqScriptFGD_tag& group) const;
  size_t IndexOf(const zqScriptKSD_tag& source) const;

  std::string m_error;
  uint32_t m_line = 0;
  std::vector<std::string> m_words;
  std::deque<std::string> m_names;
  // These never grow past what they reserve, so that records can point to each other.
  std::vector<zqScriptKSD_tag> m_sources;
  std::vector<zqScriptFGD_tag> m_groups;
  std::unique_ptr<zqScriptRef_tag[]> m_refs;
  uint32_t m_numRefs = 0;
  std::vector<zqScriptParm> m_params;
  std::array<zqScriptFGD_tag*, zqPassCount> m_passes{};
  zqScriptFGD_tag* m_current = nullptr;
  std::vector<bool> m_sourceWritten;
  std::vector<bool> m_groupWritten;
};
