#include "headless/viewer/optional_tables.h"

#include "headless/store.h"
#include "headless/texts.h"
#include "host/tools.h"

namespace headless {

namespace {

void takeField(ObxObj annotation) { optionalTables().newFields.push_back(annotation); }

/// The first encoding that loses nothing of the text.
HostEncoding bestEncoding(const std::uint16_t* units, std::int32_t bytes, HostEncoding preferred) {
  if (units == nullptr || bytes <= 0) return preferred;
  const std::u16string text(units, units + bytes / 2);
  for (const HostEncoding one : {preferred, encodingNamed("PDFDocEncoding"), encodingNamed("Shift-JIS")}) {
    bool loss = false;
    toEncoded(text, one, &loss);
    if (!loss) return one;
  }
  return hostEncoding();
}

}  // namespace

OptionalTables& optionalTables() {
  static OptionalTables all;
  return all;
}

HostTable findOptionalTable(std::string_view name) {
  const OptionalTables& on = optionalTables();
  if (on.forms && name == FormTable::name)
    return tableOf<FormTable>().provide(HostFormFieldWasMade, guarded<takeField>).slots();
  if (on.features && name == FeatureTable::name)
    return tableOf<FeatureTable>()
        .provide(HostFeatureWantsQuiet, []() -> std::int32_t { return optionalTables().wantsQuiet; })
        .slots();
  if (on.scripts && name == ScriptTable::name)
    return tableOf<ScriptTable>().provide(HostScriptGetBestEncodingWithPref, guarded<bestEncoding>).slots();
  return nullptr;
}

}  // namespace headless
