#pragma once
#include "headless/content/content.h"
#include "headless/content/lexer.h"

namespace headless {

/// Reads the image whose `BI` the lexer has just passed, and moves the lexer behind its end. A name for a
/// colour space stands for an entry of the given ones.
Ref<ObjectElem> readInlineImage(HostDoc, ContentLexer&, QPDFObjectHandle colorSpaces);

}  // namespace headless
