#pragma once
#include "ks/cleanup/pagination/doc_data.h"

// Layouts and spacings that several paragraphs share become attribute classes, which the file holds once. The
// global document keepers "ClassMapLayoutData" and "ClassMapSpaceData" list them, each with its number and
// name.

struct zqSubLayoutData : zqSubClass, zqLayoutData {
  explicit zqSubLayoutData(const zqLayoutData& values) : zqLayoutData(values) {}
};

struct zqSubSpaceData : zqSubClass, zqSpaceData {
  explicit zqSubSpaceData(const zqSpaceData& values) : zqSpaceData(values) {}
};

/// "Find ClassMaps": collects the classes from the paragraph records. A class has the mean of its members,
/// and each record is held against the mean so far.
class zqFindClassMaps : public zqDocData {
 public:
  zqFindClassMaps(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find ClassMaps"; }
  bool Process(zqCSO* document) override;

 private:
  bool NewClassList(const char* name, zqList*& list);
};

/// "Create ClassMaps": each paragraph takes the name and the values of the first classes that it matches.
class zqCreateClassMaps : public zqDocData {
 public:
  zqCreateClassMaps(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Create ClassMaps"; }
  bool Process(zqCSO* document) override;
};
