#pragma once
#include "host/types.h"

class zqFormPage;

/// Viewers visit fields in the order of a page's annotations. This brings the widgets of the permitted fields
/// into the order of the form page; all other annotations keep their order among themselves. After a host
/// error, which is recorded, the order is the old one and the answer false.
bool OrderAnnotsRefs(const zqFormPage& page, ObxObj pageDict);
