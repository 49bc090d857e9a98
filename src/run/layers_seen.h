#pragma once

/// Whether any page has had layers so far. Few documents have any, and walks over objects ask at every step.
inline bool zqLayersSeen = false;
