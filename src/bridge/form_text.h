#pragma once

class zqCSO;

/// Whether the object is a form XObject that draws text, itself or through other forms. The analysis does not
/// look into forms, so this reads the content anew. A form that cannot be read may hold anything, and counts.
bool IsFormWithText(const zqCSO& object);
