/*
 * Checks which versions GetRequestedHFT asks a host for, in which order, and what it hands back.
 * The fixture swaps in two tables whose entries are the functions here: atomOf and tableOf play
 * the host and note each request, versionOf tells the version of a table found. What they share
 * lies in globals, which the fixture clears before each test.
 */
#include "host/tables.h"

#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "host/support.h"

// Fetching tables from hosts of several ages.

namespace {

struct Offer {
  std::uint32_t version;
  HostEntry entries[1] = {};
};

std::map<std::string, Offer> offers;
std::vector<std::string> names;
std::vector<std::uint32_t> asked;  // for the last name

HostAtom atomOf(const char* text) {
  names.push_back(text);
  asked.clear();
  // Atoms count from 1, so tableOf takes one off to find the name again.
  return static_cast<HostAtom>(names.size());
}
HostTable tableOf(HostAtom name, std::uint32_t version) {
  asked.push_back(version);
  const auto found = offers.find(names[name - 1u]);
  return found != offers.end() && found->second.version >= version ? found->second.entries : nullptr;
}
std::uint32_t versionOf(HostTable table) {
  for (const auto& [name, offer] : offers)
    if (table == offer.entries) return offer.version;
  return 0;
}

class Tables : public testing::Test {
 protected:
  Tables() : coreSwap_(core_.slots()), supportSwap_(support_.slots()) {
    core_.provide(HostAtomFromString, atomOf).provide(HostTableGet, tableOf);
    support_.provide(HostTableGetVersion, versionOf);
    offers.clear();
    names.clear();
  }
  // The version is a global that outlives the fixture, so it is set back for the tests that
  // follow.
  ~Tables() override { hostVersion<SupportTable> = 0; }

 private:
  HostTableImpl<CoreTable> core_;
  HostTableImpl<SupportTable> support_;
  HostTableSwap<CoreTable> coreSwap_;
  HostTableSwap<SupportTable> supportSwap_;
};

TEST_F(Tables, AreSoughtInEarlierVersionsToo) {
  const std::uint32_t now = 0x60000, old = 0x50000;
  // With an old support table the request for 0x50000 tries 0x50001 first, which the offer is too
  // low for, and then finds 0x50000. A minimum above that table's own version is not even asked
  // for.
  const struct {
    std::uint32_t support, offered, minimum, found;
    std::vector<std::uint32_t> asked;
  } cases[] = {
      {now, 0x80000, 0x60000, 0x80000, {0x60000}},
      {now, 0x50000, 0x60000, 0, {0x60000}},
      {now, 0, 0x40001, 0, {0x40001, 0x50001, 0x50000, 0x40005}},
      {old, 0x60000, 0x60000, 0, {}},
      {old, 0x50000, 0x50000, 0x50000, {0x50001, 0x50000}},
      {old, 0x40001, 0x40001, 0, {0x50001, 0x50000, 0x40005}},
  };
  for (const auto& c : cases) {
    hostVersion<SupportTable> = c.support;
    offers = {{"Wanted", {c.offered}}};
    // No row expects 77, so a failed call must have written the 0.
    std::uint32_t version = 77;
    HostTable table = nullptr;
    EXPECT_EQ(GetRequestedHFT("Wanted", c.minimum, &version, &table) != 0, c.found != 0);
    EXPECT_EQ(version, c.found);
    EXPECT_EQ(table != nullptr, c.found != 0);
    EXPECT_EQ(asked, c.asked);
  }
}

}  // namespace
