#include <cstdint>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

#include "run/messages.h"

// Makes the string tables that the plug-in carries from the texts: string_tables TEXTS OUT. Every key must
// have its text, and every text a key.

namespace {

struct Entry {
  std::string key;
  std::string text;  ///< UTF-16, high byte first.
};

std::string bigEndian(std::uint64_t value, int bytes) {
  std::string out;
  while (bytes-- > 0) out += static_cast<char>(value >> (8 * bytes));
  return out;
}

/// Also turns "\n" into a line end.
std::string toUtf16(const std::string& utf8) {
  std::string out;
  for (std::size_t i = 0; i < utf8.size();) {
    const auto lead = static_cast<unsigned char>(utf8[i++]);
    if (lead == '\\' && i < utf8.size() && utf8[i] == 'n') {
      out += bigEndian('\n', 2);
      ++i;
      continue;
    }
    const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
    std::uint32_t character = more == 0 ? lead : lead & (0x3Fu >> more);
    for (int k = 0; k < more && i < utf8.size(); ++k)
      character = character << 6 | (static_cast<unsigned char>(utf8[i++]) & 0x3F);
    if (character >= 0x10000) {
      character -= 0x10000;
      out += bigEndian(0xD800 + (character >> 10), 2) + bigEndian(0xDC00 + (character & 0x3FF), 2);
    } else {
      out += bigEndian(character, 2);
    }
  }
  return out;
}

/// Which of 1024 lists of the look-up index holds a key.
std::uint32_t bucketOf(const std::string& key) {
  std::uint32_t hash = 0;
  for (const char c : key) hash = hash * 31 + static_cast<unsigned char>(c);
  return hash % 1024;
}

std::string tableOf(const std::vector<Entry>& entries, std::uint32_t word) {
  std::string keys, values, keyOffsets, keyLengths, valueOffsets, valueLengths;
  std::map<std::string, std::size_t> known;  // equal texts are stored once
  std::map<std::uint32_t, std::vector<std::size_t>> buckets;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Entry& entry = entries[i];
    keyOffsets += bigEndian(keys.size(), 4);
    keyLengths += bigEndian(entry.key.size(), 2);
    keys += entry.key;
    const auto [place, fresh] = known.try_emplace(entry.text, values.size());
    if (fresh) values += entry.text;
    valueOffsets += bigEndian(place->second, 4);
    valueLengths += bigEndian(entry.text.size(), 2);
    buckets[bucketOf(entry.key)].push_back(i);
  }
  std::string numbers, counts, members;
  for (const auto& [number, list] : buckets) {
    numbers += bigEndian(number, 2);
    counts += bigEndian(list.size(), 4);
    for (const std::size_t i : list) members += bigEndian(i, 4);
  }
  const std::string locale = "en_US";
  return "ZString Binary Format" + bigEndian(0x02010001, 4) + bigEndian(locale.size(), 4) + locale +
         bigEndian(word, 4) + bigEndian(0x59, 1) + bigEndian(entries.size(), 4) +
         bigEndian(entries.size(), 4) + bigEndian(buckets.size(), 4) + bigEndian(keys.size(), 4) +
         bigEndian(values.size(), 4) + keyOffsets + keyLengths + valueOffsets + valueLengths + keys + values +
         numbers + counts + members + bigEndian(0, 4);
}

void write(std::ofstream& out, const char* name, const std::string& table) {
  out << "extern const unsigned char " << name << "[];\nconst unsigned char " << name << "[] = {";
  for (std::size_t i = 0; i < table.size(); ++i)
    out << (i % 24 == 0 ? "\n" : "") << int{static_cast<unsigned char>(table[i])} << ',';
  out << "\n0};\n";
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) return 2;
  std::map<std::string, std::string> texts;
  std::ifstream in(argv[1]);
  bool sound = in.good();
  int number = 0;
  const auto complain = [&](const std::string& what) {
    std::fprintf(stderr, "%s: %s\n", argv[1], what.c_str());
    sound = false;
  };
  for (std::string line; std::getline(in, line);) {
    ++number;
    if (line.empty() || line[0] == '#') continue;
    const std::size_t end = line.find(' ');
    const std::size_t text = line.find_first_not_of(' ', end);
    if (!texts.try_emplace(line.substr(0, end), text != std::string::npos ? line.substr(text) : "").second)
      complain("line " + std::to_string(number) + ": the key has a text already");
  }

  // The host reads the names of batch commands before all others, from a table of their own.
  std::vector<Entry> batch, all;
  for (const char* const key : kStringKeys) {
    const auto found = texts.find(key);
    if (found == texts.end()) {
      complain(std::string(key) + " has no text");
      continue;
    }
    const std::string text = toUtf16(found->second);
    if (text.size() > UINT16_MAX) complain(std::string(key) + ": the text is too long");
    const bool first = found->first == "IDS_GROUP" || found->first == "IDS_MENU_BATCH_TAGS";
    (first ? batch : all).push_back({key, text});
    texts.erase(found);
  }
  for (const auto& [key, text] : texts) complain(key + " is no key");
  if (!sound) return 1;

  std::ofstream out(argv[2]);
  write(out, "_RefValue00000004", tableOf(batch, 0));
  write(out, "_RefValue00000005", tableOf(all, 2));
  out.close();
  return out.good() ? 0 : 1;
}
