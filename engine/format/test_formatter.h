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
#include "kernel/text.h"

namespace format {

// The elements of a small data set. What follows belongs to its section Common.
inline constexpr char kTestElements[] = R"([KXDefault]
Section=TST
[TST]
OrganisationLevels=1,1
+Company
PremiseLevels=1,2
+Number,House name
StreetLevels=1,1
+Street[Name[Type
PlaceLevels=1,1
+Town
PostcodeLevels=2,1,1
+Postcode
+Route
[Common]
PersonLevels=1,1
+Surname
AncillaryData=1,1
+Sorting code
)";

// Answers from what the test says.
class TestAddenza : public AddenzaClient {
 public:
  // Both DescribeSets and the Definitions of the created sets answer from this list; the former
  // copies it, the latter gives a view of it.
  std::vector<AddenzaSetDef> sets;
  // Lookup hands out a view of this vector, so a test must not change its size while a result is
  // still being read.
  std::vector<AddenzaSetResult> results;  // of every lookup
  // Anything but 0 makes Open fail: the set does not become open, though the attempt still counts
  // in `opened`.
  KXStatus open_status = 0;
  // Lookup returns this beside the results, which it hands over even with an error.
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
  // Each code given counts as served, whether or not `sets` defines it.
  uint16_t CountServed(std::span<const std::string> codes) const override {
    return static_cast<uint16_t>(codes.size());
  }

 private:
  // Keeps its own open codes but takes answers and counters from the owner, so it must not outlive
  // the TestAddenza that created it.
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
    // Erases each entry of the code: after two Opens one Close is enough, and closing what is not
    // open gives 0 too.
    KXStatus Close(const std::string& code) override {
      std::erase(open_, code);
      return 0;
    }
    bool IsOpen(const std::string& code) const override {
      return std::find(open_.begin(), open_.end(), code) != open_.end();
    }
    // The keys and the flag have no influence, so a test can't tell from the answer what was
    // asked.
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
    data_map->name = base.name;
    data_map->base = &base;
    // data_map keeps the address of each set, so `additional` has to be a container whose elements
    // stay in place while it grows.
    for (const std::string& name : additional_sets) {
      HKHDataSet& set = additional.emplace_back();
      set.kind = HKHDataSet::kAdditional;
      set.name = name;
      data_map->additional.push_back(&set);
    }
  }
  // A copy would share data_map, whose pointers lead to the sets inside the original object.
  TestFormatter(const TestFormatter&) = delete;
  TestFormatter& operator=(const TestFormatter&) = delete;

  // Call it when everything above is as the test wants it.
  KXStatus Create() {
    // The settings come first because the formatting instance is built on them; if they fail,
    // `instance` stays as it was.
    DDFCreateInstance settings{.data = definition};
    if (KXStatus status = DDFDispatch(settings); status != 0) return status;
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
    // The heading is added here, so `keys` holds bare lines such as "AddressLineCount=1". Its name
    // has to agree with `.name` below.
    const KXIni configuration = kernel::IniFromText("[Test]\n" + std::string(keys));
    FMTLoadLayout load{.instance = instance.get(),
                       .configuration = &configuration,
                       .name = "Test",
                       .prefix = prefix,
                       .purpose = purpose};
    // Needs a successful Create before it, since `instance` is null until then.
    const KXStatus status = FMTDispatch(load);
    layout = std::move(load.layout);
    return status;
  }

  KXIni definition;
  HKHDataSet base;
  HKHDataSets additional;
  std::shared_ptr<HKDataMap_t> data_map = std::make_shared<HKDataMap_t>();
  std::shared_ptr<TestAddenza> addenza = std::make_shared<TestAddenza>();
  std::shared_ptr<FMTInstance> instance;
  // Members are destroyed in reverse order, so the layout goes before the instance, and both
  // before the data sets that data_map points to.
  std::unique_ptr<FMTLayoutSpec> layout;
};

}  // namespace format
