// The sample installation as an engine sees it: its data maps, the settings of every data set, and
// layouts for the addresses of each country.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/format/testing/test_formatter.h"
#include "engine/settings/records/addenza_records.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/client_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/settings/testing/test_settings.h"
#include "engine/transport/housekeeping/environment.h"
#include "kernel/testing/test_kernel.h"

namespace {

// Gives each test a freshly initialised housekeeping with the sample data as its installation. The
// tests read the sets, maps and configuration through environment_.
class SampleInstallation : public testing::Test {
 protected:
  SampleInstallation() {
    // The variable names the installation, so it has to be set before HKSInit and before the
    // environment is acquired.
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    EXPECT_EQ(0, HKSInit());
    environment_ = HKSAcquireDataEnvironment();
  }
  // Keeps the variable from reaching later tests in the same process.
  ~SampleInstallation() override { unsetenv("KXWSERVE"); }

  // Declared first, so it is there before the constructor's body calls the engine, and it goes
  // last, after the environment has been released.
  TestKernel kernel_;
  // Held for the whole test, because the maps point into its list of sets.
  std::shared_ptr<const HKSDataEnvironment> environment_;
};

TEST_F(SampleInstallation, HasADataMapForEachSet) {
  for (const HKHDataSet& set : environment_->sets) {
    // Only base sets give their name to a data map; additional ones appear within the maps of
    // others.
    if (set.kind != HKHDataSet::kBase) continue;
    const HKDataMap_t* map = HKHFindDataMap(set.name, environment_->maps);
    ASSERT_NE(nullptr, map) << set.name;
    // Compares addresses: the map must refer to this very entry of the list, not to one that looks
    // the same.
    EXPECT_EQ(&set, map->base);
  }
  // These numbers follow the sample installation and change when a set or a map is added to it.
  EXPECT_EQ(24u, environment_->maps.size());
  EXPECT_EQ(6u, HKHFindDataMap("GBS", environment_->maps)->additional.size());
  // LPN is a map that draws on a second base set, GBR, as its subsidiary.
  EXPECT_EQ("GBR", HKHFindDataMap("LPN", environment_->maps)->subsidiary.at(0)->name);
}

TEST_F(SampleInstallation, SettingsLoadCompletely) {
  for (const HKHDataSet& set : environment_->sets) {
    if (set.kind != HKHDataSet::kBase) continue;
    SCOPED_TRACE(set.name);
    DDFCreateInstance create{.data = set.settings};
    ASSERT_EQ(0, DDFDispatch(create));
    auto instance = create.instance;
    using settings::LoadRecord;
    // LoadRecord gives null when a record cannot be loaded, so these lines ask only whether each
    // one loads, not what it holds.
    EXPECT_NE(LoadRecord<DDFCommonRecord>(instance), nullptr);
    EXPECT_NE(LoadRecord<DDFVelmoraSettings>(instance), nullptr);
    EXPECT_NE(LoadRecord<settings::TokeniserRecord>(instance), nullptr);
    EXPECT_NE(LoadRecord<DDFBrenvikRecord>(instance), nullptr);
    EXPECT_NE(LoadRecord<settings::PickListRecord>(instance), nullptr);
    EXPECT_NE(LoadRecord<DDFVelmoraSharedSettings>(instance), nullptr);
    KXIni text = set.settings;
    // The key finder is optional: its record is demanded only of sets whose settings have the
    // section.
    if (KXIniHasSection(text, "KeyFinderPreProcessor")) {
      EXPECT_NE(LoadRecord<settings::KeyFinderRecord>(instance), nullptr);
    }

    // Elements that layouts and examples name are elements that the set has.
    DDFGetRecord<DDFElementTable> table{.instance = instance.get(), .dataMap = "Common"};
    // The table comes first, since the layout rules and the examples below are both checked
    // against it.
    ASSERT_EQ(0, DDFDispatch(table));
    auto rules = LoadRecord<DDFLayoutRules>(instance);
    ASSERT_NE(rules, nullptr);
    // The layouts for variations 1 and 2 are loaded in the last test, which relies on the same
    // number.
    EXPECT_EQ(2u, rules->variations.size());
    for (const settings::Variation& variation : rules->variations) {
      const settings::Variation::Orders& orders = variation.orders;
      // A variation has four separate orders, and an unknown element in any of them counts, even
      // if the others are right.
      for (const auto& order : {orders.normal, orders.retention, orders.prepend, orders.batch}) {
        for (const settings::OrderEntry& entry : order) {
          EXPECT_TRUE(DDFLocateElement(*table.record, entry.element))
              << DDFElementToText(entry.element);
        }
      }
    }
    auto format = LoadRecord<settings::FormatRecord>(instance);
    ASSERT_NE(format, nullptr);
    EXPECT_EQ(3u, format->examples.size());
    for (const settings::ExampleAddress& example : format->examples) {
      for (const std::string& line : example.lines) {
        DDFElementCode element;
        // The lines of an example are element codes in their text form, so they are parsed before
        // the lookup.
        DDFParseElement(line, element);
        EXPECT_TRUE(DDFLocateElement(*table.record, element)) << line;
      }
    }

    auto client = LoadRecord<settings::ClientRecord>(instance);
    ASSERT_NE(client, nullptr);
    // Each suppression set that the client settings name needs three records of its own, loaded
    // under its name. A name without them fails here and not first when an address is formatted.
    for (const std::string& name : client->suppressionSets) {
      EXPECT_NE(LoadRecord<settings::AddenzaSet>(instance, name), nullptr) << name;
      EXPECT_NE(LoadRecord<settings::SuppressionRules>(instance, name), nullptr) << name;
      EXPECT_NE(LoadRecord<settings::AddenzaDataSet>(instance, name), nullptr) << name;
    }
  }
}

TEST_F(SampleInstallation, LayoutsLoadForEachDataMap) {
  // Stands in for the additional data, so that no server is needed. It knows only the codes and
  // fields listed below; a layout that starts to use another field needs an entry here.
  auto addenza = std::make_shared<format::TestAddenza>();
  const std::pair<const char*, std::vector<const char*>> sets[] = {
      {"GBRGRD", {"EASTING", "NORTHING"}},
      {"GBRGMN", {"MNUM"}},
      {"GBREMN", {"MNUM"}},
      {"GBRNCA", {"ADDRESSSTATUS"}},
      {"GBRMOR", {"DECEASED"}},
      {"GBRGSF", {"GONEAWAY"}},
      {"GBRMPS", {"NOMAIL"}},
      {"GBRTPS", {"NOPHONE"}}};
  for (const auto& [code, fields] : sets) {
    AddenzaSetDef& set = addenza->sets.emplace_back();
    set.code = code;
    for (const char* name : fields) set.fields.emplace_back().name = name;
  }
  for (const HKDataMap_t& map : environment_->maps) {
    SCOPED_TRACE(map.name);
    DDFCreateInstance settings{.data = map.base->settings};
    ASSERT_EQ(0, DDFDispatch(settings));
    // The data map shares ownership with the environment while it points to the one map, so the
    // formatter keeps the whole environment alive.
    FMTCreateInstance create{.addenza = addenza,
                             .settings = settings.instance,
                             .data_map = {environment_, &map},
                             .language = "044",
                             .definition = map.base->settings};
    ASSERT_EQ(0, FMTDispatch(create));
    for (uint16_t variation : {1, 2}) {
      // The empty prefix asks for the plain layout of the variation; the others ask for its
      // special forms.
      for (const char* prefix : {"", "Partial", "Extra", "Picklist", "Sagora"}) {
        FMTLoadVariationLayout load{
            .instance = create.instance.get(), .variation = variation, .prefix = prefix};
        EXPECT_EQ(0, FMTDispatch(load)) << variation << prefix;
      }
    }
    size_t layouts = 0;
    // Tries each section of the configuration for each map. A layout made for another country is
    // refused with kOtherCountry, which is expected here; any other status is an error in the
    // layout.
    for (const std::string& name : kernel::IniSections(environment_->configuration)) {
      FMTLoadLayout load{.instance = create.instance.get(),
                         .configuration = &environment_->configuration,
                         .name = name,
                         .prefix = map.name,
                         .purpose = FMTPurpose::kPartial};
      const KXStatus status = FMTDispatch(load);
      EXPECT_TRUE(status == 0 || status == format::kOtherCountry) << name << " " << status;
      if (status == 0) ++layouts;
    }
    // Without a minimum, a map for which all layouts were refused would pass.
    EXPECT_GE(layouts, 2u);
  }
}

}  // namespace
