#pragma once
#include <vector>

class zqCSO;
class zqFormField;

/// Gives each field a "Form" container in the page's tree: beside its label, in its table cell, or beside the
/// nearest text. The widget of an old field moves into it; that of a new one follows when it has been
/// written.
bool AddStructure(zqCSO& page, const std::vector<zqFormField*>& fields);

/// Whether the object lies in marked content that is no structure element, and so can hold none.
bool IsInMarkedContent(const zqCSO& object);
