// A file of extra data as the engine meets it: opened, and asked for positions and members.
#include <cstdlib>

#include "engine/format/addenza/reference_entries.h"
#include "engine/format/addenza/resources/resource.h"

// The bytes are read as a set file, a resource is made for it and opened, and the resource is then
// looked up at several positions. Each step needs the one before, and a refusal at any of them
// ends the run quietly. What a lookup returns must fit the definition that Open was given.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const HKHDataSet data_set;
  static const std::string language = "044";
  static const KXIni configuration;
  addenza::SetFile file;
  if (file.Read({data, size}, "fuzz.dap") != 0) return 0;
  const addenza::SetContext context{file, data_set, language, configuration};
  const auto resource = addenza::MakeResource(file.resource);
  AddenzaSetDef definition;
  if (resource == nullptr || resource->Open(context, definition) != 0) return 0;

  WD2RefEntries entries;
  // Six positions, up to the largest 32-bit number, with two members each make twelve lookups.
  for (uint32_t position : {0U, 3U, 5U, 100U, 250U, 0xFFFFFFFFU}) {
    for (int32_t member : {-1, 1}) {
      const addenza::AddressKey address{.positions = {position}, .sub_item = member};
      WD2CollectRefs(file, data_set, address, entries);
      std::vector<AddenzaResultLine> lines;
      resource->Lookup(context, definition, {entries.begin(), entries.end()}, address, lines);
      for (const AddenzaResultLine& line : lines) {
        // With three fields defined, a line of two or four values aborts.
        if (line.values.size() != definition.fields.size()) std::abort();
      }
    }
  }
  return 0;
}
