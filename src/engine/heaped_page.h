#pragma once

class zqCSO;

/// Whether a page asks for more work than any that people read. Rules compare what lies over each other, and
/// each field with all others, pair by pair: a small file can ask for billions of these pairs.
bool zqIsHeaped(zqCSO& page);
