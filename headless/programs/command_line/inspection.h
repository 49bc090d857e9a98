#pragma once
#include <vector>

#include "host/types.h"

// What the program sees for itself in a document, whatever the plug-in says.

enum class Signing {
  none,
  signature,
  /// The author's signature tells which changes are allowed: at most filling in, signing and commenting.
  /// Tags and new fields are never among them.
  certification,
};
Signing signingOf(HostDoc);

enum class Damage {
  none,
  /// The file breaks the rules of the format, and saving writes it as the PDF library understood it.
  repaired,
  /// Which pages it has, or where their content begins, could only be guessed. Other readers guess otherwise,
  /// so that nobody knows what the user saw in it.
  guessed,
};
/// Of the pages as they are, and of what was read since the last call: the library reads objects when they
/// are needed.
Damage damageOf(HostDoc);

/// Whether there is a form field on any page.
bool hasFields(HostDoc);
/// Has the tab key go through all pages by their tags.
void followTags(HostDoc);

/// How much of a tagged document reaches somebody who listens. Pages are counted from 1, and each is in one
/// list at most.
struct Coverage {
  bool anything = false;      ///< Some content or annotation is in the tags.
  std::vector<int> leftOut;   ///< Show something, and have none of it in the tags or declared as decoration.
  std::vector<int> silent;    ///< Show text, all of which was declared as decoration.
  std::vector<int> pictures;  ///< Are pictures without any text.
};
Coverage coverageOf(HostDoc);
