#include "ks/catalogue.h"

#include "engine/factory.h"

// One block for each folder, in its own order; the rows below likewise.

#include "ks/text/spy.h"

namespace {

// A row gives a source the name that scripts call it by. After adding one, run tools/script_lines.
constexpr zqKSMaker kSources[] = {
    // text
    {"Spy", &zqMakeKS<zqSpyKS>},
};

}  // namespace

std::span<const zqKSMaker> zqKSCatalogue() { return kSources; }
