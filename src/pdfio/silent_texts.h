#pragma once

class VylNode;

/// Whether the node has an "ActualText" that is empty: there is nothing to say for what it holds. Programs
/// give the first of several glyphs the text of all, and the others an empty one.
bool SaysNothing(const VylNode& node);
