#pragma once
#include <string>
#include <string_view>

#include "model/forms/form_object.h"

/// The name of the global page keeper that owns the zqFormPage.
inline constexpr char kFormObjectsKeeper[] = "FormObjects";

/// The root of the form objects of one page. "Gather Form Data" makes it and leaves it in a keeper, where the
/// other form sources and the writer find it; it goes with the page.
///
/// For work on the recogniser a page can be kept in a text file. Objects refer to each other there by m_id,
/// so the numbers must differ among the lines, among the cells and among the fields.
class zqFormPage : public zqFormGroup {
 public:
  using Spy = bool (*)(zqFormObject* object, void* data);

  explicit zqFormPage(Spy spy = nullptr, void* spyData = nullptr)
      : zqFormGroup(zqFormPageRoot), m_spy(spy), m_spyData(spyData) {}

  /// False when there is no spy.
  bool CallSpy();

  bool Save(const char* path) const;
  /// Appends what the file holds. After a failure the objects read so far stay, without links.
  bool Load(const char* path);
  // The same with the file's text.
  bool SaveText(std::string& text) const;
  bool LoadText(std::string_view text);
  /// Whether resolution, size and coordinates are such as a real page has. The recogniser and the writer
  /// count on that; ask it of a page from a file.
  bool IsPlausible() const;

  zqTmpStr<char> m_pageName;
  zqTmpStr<wchar_t> m_wpageName;
  int32_t m_resolution = 0;  ///< units to the inch
  zqFormColor m_color;

 private:
  /// Puts the file's folder before a page name that is relative.
  bool FixFilePaths(std::string_view path);

  Spy m_spy;
  void* m_spyData;
};
