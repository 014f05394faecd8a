// Every record of a data set whose settings hold anything at all. Overrides come from the same
// text.
#include <string>

#include "engine/settings/records/record_readers.h"
#include "engine/settings/settings.h"

namespace {

// An instance is created from the input, and Load then asks it for one record of each type in its
// list, one after another. The requests share that instance, so it must exist first and outlive
// them all. Nothing is compared: a record may be refused, and the run only has to get through.
template <typename... Records>
void Load(const DDFInstance& instance) {
  // The type of the argument fixes Record, and the status is dropped on purpose.
  auto load = [&]<typename Record>(DDFGetRecord<Record> request) { DDFDispatch(request); };
  (load(DDFGetRecord<Records>{.instance = &instance, .name = "GBRNAM"}), ...);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const KXIni text = kernel::IniFromText({reinterpret_cast<const char*>(data), size});
  DDFCreateInstance create{.data = text, .overrides = text, .overrideText = "A", .language = "044"};
  if (DDFDispatch(create) != 0) return 0;
  Load<DDFCommonRecord, DDFLayoutRules, settings::FormatRecord, DDFVelmoraSettings,
       settings::TokeniserRecord, DDFBrenvikRecord, settings::ClientRecord,
       settings::PickListRecord, DDFVelmoraSharedSettings, settings::AddenzaDataSet,
       settings::KeyFinderRecord, settings::AddenzaSet, settings::SuppressionRules,
       settings::DefinedAddenzaSet, DDFElementTable>(*create.instance);
  return 0;
}
