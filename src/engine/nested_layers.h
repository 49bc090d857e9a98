#pragma once

class zqCSO;

/// Gives each object of a freshly loaded page the layer that it is drawn in. An object can name only one, so
/// for a layer within another the page gets one more, which shows while both do.
void SpreadLayers(zqCSO& page);
