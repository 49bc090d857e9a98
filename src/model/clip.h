#pragma once
#include "run/page_session.h"

class zqCSO;

/// What an object is painted through; null without a clip. It stays the page window's.
zqPageWindow::Clip* zqClipOf(const zqCSO& object);
