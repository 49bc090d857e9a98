#pragma once
#include <span>

struct zqKSMaker;

/// Every knowledge source of this system. Whoever starts the engine hands the table to it first:
/// `zqKSFactory::Add(zqKSCatalogue())`.
std::span<const zqKSMaker> zqKSCatalogue();
