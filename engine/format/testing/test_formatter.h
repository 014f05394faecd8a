// A formatting instance from settings that a test writes, with extra data that is always there.
// Only tests, benchmarks and fuzz targets include this.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/formatter.h"
#include "engine/settings/settings.h"
#include "kernel/text/text.h"

namespace format {

// The elements of a small data set. What follows belongs to its section Common.
inline std::string TestElements(const std::string& name = "TST") {
  return "[KXDefault]\nSection=" + name + "\n[" + name + R"(]
OrganisationLevels=1,1
+Company
PremiseLevels=4,3,4,2,2
+Number[First[~]Letter[-]Last[~]Last letter,House name,Columns
+Flat,Flat name,Further name,Flat columns
+Floor,Floor name
+Lot,Lot name[Number[Letter
POBoxLevels=1,4
+Box,Bag,Mailbox,Other box
StreetLevels=1,1
+Street[Name[Type
PlaceLevels=2,1,1
+Town
+District
PostcodeLevels=2,1,1
+Postcode
+Route
CountryLevels=1,3
+Country,Long code,Short code
[Common]
PersonLevels=1,1
+Surname
AncillaryData=1,1
+Sorting code
)";
}

// The keys for these lines of a layout, between which stands "|".
inline std::string TestLines(std::string_view lines) {
  const std::vector<std::string_view> texts = kernel::Split(lines, '|');
  std::string keys = "AddressLineCount=" + std::to_string(std::max<size_t>(texts.size(), 1)) + "\n";
  for (size_t i = 0; i < texts.size(); ++i) {
    keys.append("AddressLine" + std::to_string(i + 1) + "=").append(texts[i]).append("\n");
  }
  return keys;
}

// The lines with "|" between them, each with what happened to it: "12 High<cut>|Anytown".
inline std::string Shown(const KXFAddr& address) {
  constexpr std::pair<uint32_t, const char*> kFlags[] = {
      {KXFAddr::kTruncated, "<cut>"},         {KXFAddr::kOverflow, "<lost>"},
      {KXFAddr::kUnknownCut, "<unknown>"},    {KXFAddr::kShortened, "<shortened>"},
      {KXFAddr::kAddenzaFailed, "<failed>"},  {KXFAddr::kAddenzaLookupFailed, "<lookup failed>"},
      {KXFAddr::kAddenzaEmpty, "<no value>"},
  };
  std::string text;
  for (const KXFAddr::Line& line : address.lines) {
    if (&line != address.lines.data()) text += '|';
    text += line.text;
    for (const auto& [flag, word] : kFlags) {
      if ((line.flags & flag) != 0) text += word;
    }
  }
  return text;
}

// Answers from what the test says.
class TestAddenza : public AddenzaClient {
 public:
  std::vector<AddenzaSetDef> sets;
  std::vector<AddenzaSetResult> results;  // of every lookup
  KXStatus open_status = 0;
  KXStatus lookup_status = 0;
  int opened = 0, lookups = 0;

  KXStatus CreateSets(const HKDataMap_t&, const std::string&,
                      std::unique_ptr<AddenzaSets>* created) override {
    *created = std::make_unique<Sets>(*this);
    return 0;
  }
  KXStatus DescribeSets(const HKDataMap_t&, const std::string&,
                        std::vector<AddenzaSetDef>* described) override {
    *described = sets;
    return 0;
  }

 private:
  class Sets : public AddenzaSets {
   public:
    explicit Sets(TestAddenza& owner) : owner_(owner) {}
    std::span<const AddenzaSetDef> Definitions() const override { return owner_.sets; }
    KXStatus List() override { return 0; }
    KXStatus Open(const std::string& code) override {
      ++owner_.opened;
      if (owner_.open_status == 0) open_.push_back(code);
      return owner_.open_status;
    }
    KXStatus Close(const std::string& code) override {
      std::erase(open_, code);
      return 0;
    }
    bool IsOpen(const std::string& code) const override {
      return std::find(open_.begin(), open_.end(), code) != open_.end();
    }
    KXStatus Lookup(std::span<const AddenzaLookupKey>, bool,
                    std::span<const AddenzaSetResult>* found) override {
      ++owner_.lookups;
      *found = owner_.results;
      return owner_.lookup_status;
    }

   private:
    TestAddenza& owner_;
    std::vector<std::string> open_;
  };
};

// Keeps what an instance needs. The base set has the name that its settings give as Section.
struct TestFormatter {
  explicit TestFormatter(std::string_view data_set_settings,
                         const std::vector<std::string>& additional_sets = {})
      : definition(kernel::IniFromText(data_set_settings)) {
    base.kind = HKHDataSet::kBase;
    base.name = kernel::IniValue(definition, "KXDefault", "Section");
    base.core_country = data_map->name = base.name;
    data_map->base = &base;
    for (const std::string& name : additional_sets) {
      HKHDataSet& set = additional.emplace_back();
      set.kind = HKHDataSet::kAdditional;
      set.name = name;
      data_map->additional.push_back(&set);
    }
  }
  TestFormatter(const TestFormatter&) = delete;
  TestFormatter& operator=(const TestFormatter&) = delete;

  // Call it when everything above is as the test wants it.
  KXStatus Create() {
    DDFCreateInstance settings{.data = definition};
    RETURN_IF_ERROR(DDFDispatch(settings));
    FMTCreateInstance create{.addenza = addenza,
                             .settings = settings.instance,
                             .data_map = data_map,
                             .language = "044",
                             .definition = definition};
    const KXStatus status = FMTDispatch(create);
    instance = std::move(create.instance);
    return status;
  }

  // A layout from the lines of one section.
  KXStatus Load(std::string_view keys, FMTPurpose purpose = FMTPurpose::kAddress,
                const std::string& prefix = "") {
    const KXIni configuration = kernel::IniFromText("[Test]\n" + std::string(keys));
    FMTLoadLayout load{.instance = instance.get(),
                       .configuration = &configuration,
                       .name = "Test",
                       .prefix = prefix,
                       .purpose = purpose};
    const KXStatus status = FMTDispatch(load);
    layout = std::move(load.layout);
    return status;
  }

  // Fills `address` by the layout that was loaded last, with extra data.
  KXStatus Format(UFElementData data) {
    const LL2DataRef reference;
    return FMTDispatch(FMTFormatAddress{.instance = instance.get(),
                                        .layout = layout.get(),
                                        .data = &data,
                                        .references = {&reference, 1},
                                        .address = &address});
  }

  // All in one, for tables of cases: an address as Shown, or the error of the step that failed.
  std::string Show(std::string_view lines, const UFElementData& data, const std::string& keys = "",
                   FMTPurpose purpose = FMTPurpose::kAddress) {
    KXStatus status = instance == nullptr ? Create() : 0;
    if (status == 0) status = Load(TestLines(lines) + keys, purpose);
    if (status == 0) status = Format(data);
    return status == 0 ? Shown(address) : "error " + std::to_string(status);
  }

  KXIni definition;
  HKHDataSet base;
  HKHDataSets additional;
  std::shared_ptr<HKDataMap_t> data_map = std::make_shared<HKDataMap_t>();
  std::shared_ptr<TestAddenza> addenza = std::make_shared<TestAddenza>();
  std::shared_ptr<FMTInstance> instance;
  std::unique_ptr<FMTLayoutSpec> layout;
  KXFAddr address;
};

}  // namespace format
