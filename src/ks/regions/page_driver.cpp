#include "ks/regions/find_regions.h"
