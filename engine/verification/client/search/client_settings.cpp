/*
 * Fills a ClientSettings for a new search client from the caller's keys, the server's
 * configuration and the data set's records. SLCReadSettings builds a SettingsReader for one call
 * of Read, which puts the key sources in order, fetches the records, and then reads the keys in
 * groups that lean on values stored by earlier groups. The search mode decides whether some keys
 * are read at all, and Certification decides which token filters apply. The country's own step
 * runs late, when the general settings are already stored. An error stops the reading, and what
 * was stored by then stays in the settings.
 */
#include "engine/verification/client/search/client_settings.h"

#include <algorithm>
#include <utility>

#include "engine/format/formatter.h"
#include "engine/framework/base/flags.h"
#include "engine/settings/records/addenza_records.h"
#include "engine/tokeniser/country_table.h"
#include "engine/tokeniser/token_block.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/verification/client/search/countries/countries.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;

constexpr int32_t kUsualMostFlattened = 1000, kUsualBatchTimeout = 5000;
constexpr size_t kCountryCodeLength = 3, kLongestPrecedenceName = 15, kLongestSetting = 255;

// C and P both give kPostcode. A letter that is not in the table falls back to kAddress, so an
// unknown value is not an error.
SearchMode CleaningAction(char letter) {
  constexpr std::pair<char, SearchMode> kActions[] = {
      {'N', SearchMode::kNone},         {'C', SearchMode::kPostcode}, {'P', SearchMode::kPostcode},
      {'U', SearchMode::kFromPostcode}, {'D', SearchMode::kDataOnly}, {'E', SearchMode::kEnhanced}};
  const auto action = std::ranges::find(kActions, letter, &std::pair<char, SearchMode>::first);
  return action != std::end(kActions) ? action->second : SearchMode::kAddress;
}

// Only the first character counts, and its case matters: "Standard" starts with S, which is at
// place 1, so the result is namesTolerance[1]. The blank is a place like the others, which puts E
// at 3. Any other text, such as "60", is read as the tolerance itself, and so is an empty one,
// which has no first character to look up.
uint16_t NamesToleranceOf(const settings::ClientRecord& record, const std::string& text) {
  constexpr std::string_view kLetters = "RS E";  // by their places in the table
  const size_t place = text.empty() ? kLetters.npos : kLetters.find(text[0]);
  return place != kLetters.npos ? record.namesTolerance[place]
                                : static_cast<uint16_t>(kernel::ToLong(text));
}

// Unlike the names tolerance, this compares the whole word and ignores case: "relaxed" gives
// suppressionTolerance[2], but "R" matches no name and is read as a number. The names must stay in
// the order of the record's array.
uint32_t SuppressionToleranceOf(const settings::ClientRecord& record, const std::string& text) {
  constexpr std::string_view kNames[] = {"Strict", "Standard", "Relaxed"};
  for (size_t i = 0; i < std::size(kNames); ++i) {
    if (kernel::EqualNoCase(text, kNames[i])) return record.suppressionTolerance[i];
  }
  return static_cast<uint32_t>(kernel::ToLong(text));
}

std::vector<Conversion> SLCReadForceConversion(SettingsSource& source) {
  KXAllocating what("SLC: Allocating forced conversion");
  std::vector<Conversion> conversions;
  for (const std::string& line : source.Lines("ForceConversion")) {
    const std::vector<std::string_view> texts = kernel::Split(line, ',');
    // Texts are taken in pairs, from and to, and one line may hold several. A last text without a
    // partner is dropped: "A,B,C" gives only A to B. A pair with an empty first text is skipped,
    // while an empty second text is kept.
    for (size_t i = 0; i + 1 < texts.size(); i += 2) {
      if (texts[i].empty()) continue;
      conversions.push_back({std::string(texts[i].substr(0, kLongestSetting)),
                             std::string(texts[i + 1].substr(0, kLongestSetting))});
    }
  }
  return conversions;
}

// Collects the table's elements for one object, less the town's code where the country's steps
// name one.
settings::ElementList SLCBuildAddressItems(const DDFElementTable& table, DataSetKind kind,
                                           uint16_t object) {
  tokeniser::TokenItems list;
  AddElements(list, table, ObjectBit(object));
  if (const auto& code = StepsOf(kind).code_of_town) list.Remove(*code);
  // The list is a member of a local, which a plain return would copy, hence the explicit move.
  return std::move(list.items);
}

class SettingsReader {
 public:
  SettingsReader(const UFEngineCreate& create, ClientSettings& settings)
      : create_(create), map_(*create.data_map), settings_(settings) {}

  // The order matters. Get needs the map section that ReadRecords stores first, ReadEngineKeys
  // needs the search mode from ReadSearchKeys, and the country's read_keys may use the record, the
  // mode and Certification. The filters come last because TokenFilters chooses its list by
  // Certification.
  KXStatus Read() {
    settings_.verification = create_.number == framework::kVerificationEngine;
    settings_.data_set_code = map_.base->name.substr(0, kCountryCodeLength);
    settings_.kind = TOKLookupCountry(map_.base->name).kind;  // as the engine does
    settings_.language = create_.language;
    RETURN_IF_ERROR(ChooseSources());
    RETURN_IF_ERROR(ReadRecords());
    RETURN_IF_ERROR(ReadSearchKeys());
    ReadEngineKeys();
    ReadResultKeys();
    StepsOf(settings_.kind).read_keys(keys_, settings_);
    DescribeDataSet();
    for (const settings::TextFilter& filter : settings_.TokenFilters()) {
      const bool is_type =
          (filter.flags & settings::TextFilter::kE) != 0 && filter.object == datafiles::kStreet;
      // One entry is added for each filter, in the same order, so an index fits both lists. A
      // street filter with kE also stores the length of its pattern as a bit: six characters give
      // 1 << 6, or 64. Patterns of 64 characters or more give 0, as other filters do.
      settings_.needs_of_filters.push_back(
          {filter.needs, is_type ? ClientSettings::LengthBit(filter.pattern.size()) : 0});
    }
    return 0;
  }

 private:
  // Builds the two lists of sources. The order of the Add calls is the order of precedence, so a
  // section added later only supplies keys that the earlier ones lack.
  KXStatus ChooseSources() {
    const bool overridden = create_.server_override.text != nullptr;
    KXIni own = overridden ? create_.server_override : create_.settings;
    if (own.text != nullptr && !create_.layout_name.empty()) {
      // Its [KXDefault] must not come before the caller's own section.
      KXIniSetMode(own, 0);
      if (KXIniHasSection(own, create_.layout_name.c_str())) layout_.Add(own, create_.layout_name);
    }
    layout_.Add(own, create_.section);
    if (overridden) {
      general_.Add(create_.settings, KXDefaultSection());
    } else {
      // This copy is taken before the server's configuration joins layout_, which keeps the
      // server's keys out of the general ones.
      general_ = layout_;
    }

    if (create_.housekeeping != nullptr) {
      HKCGetServerConfig server{.client = create_.housekeeping};
      RETURN_IF_ERROR(HKCDispatch(server));
      layout_.Add(std::move(server.configuration), create_.layout_name);
    }
    // Looked up only now, so that the section with the input lines may also come from the server.
    // The prefixed sources below likewise need both lists complete.
    settings_.input_layout = layout_.SectionWith("InputLineCount");
    keys_ = {layout_.Prefixed(map_.name), general_.Prefixed(map_.name), map_.name};
    return 0;
  }

  template <typename Record>
  KXStatus Get(std::shared_ptr<const Record>& record, const std::string& name = {}) const {
    return settings::Fetch<Record>(
        {.instance = create_.data_settings.get(), .name = name, .dataMap = settings_.map_section},
        record);
  }

  KXStatus ReadRecords() {
    std::vector<std::string> additional;
    for (const HKHDataSet* set : map_.additional) additional.push_back(set->name);
    // Must be set before the first Get, which passes it along with each request.
    settings_.map_section = settings::DataMapSection(additional);

    RETURN_IF_ERROR(Get(settings_.record));
    RETURN_IF_ERROR(Get(settings_.shared));
    RETURN_IF_ERROR(Get(settings_.common));
    RETURN_IF_ERROR(Get(settings_.element_table));
    RETURN_IF_ERROR(Get(settings_.prompts));
    RETURN_IF_ERROR(Get(settings_.filters));
    RETURN_IF_ERROR(Get(settings_.matching));
    RETURN_IF_ERROR(Get(settings_.habits));
    settings_.separators = settings_.record->separators.substr(0, protocol::kLongestTokenText);
    // Both lists start out equal. The country's keys may still change kept_punctuation, which is
    // why it is a copy and not read from the shared record.
    settings_.extra_separators = settings_.separators;
    settings_.kept_punctuation = settings_.filters->retained;
    return 0;
  }

  // A batch should fail at its start, not at the first address of a badly described set.
  KXStatus SLCCheckAddenzaSets() const {
    // The records are fetched only for their status and dropped at once. Without additional sets
    // there is nothing to check and the result is 0.
    for (const HKHDataSet* set : map_.additional) {
      std::shared_ptr<const settings::AddenzaDataSet> description;
      std::shared_ptr<const settings::AddenzaSet> items;
      RETURN_IF_ERROR(Get(description, set->name));
      RETURN_IF_ERROR(Get(items, set->name));
    }
    return 0;
  }

  KXStatus ReadSearchKeys() {
    // Without this flag the limit stays unset, which is different from the usual 1000 that applies
    // when the flag is on but no number is given.
    if (layout_.Flag("VerOverrideMaxMatches", false)) {
      settings_.VerMaxFlattenedMatches =
          static_cast<uint32_t>(layout_.Number("VerMaxFlattenedMatches", kUsualMostFlattened));
    }
    // Verification takes its mode from the layout and leaves here, so the cleaning keys below keep
    // their defaults and neither suppression nor additional sets are checked.
    if (settings_.verification) {
      settings_.search_mode = SearchModeOf(create_.layout);
      return 0;
    }

    settings_.BatchTimeout =
        static_cast<uint32_t>(layout_.Number("BatchTimeout", kUsualBatchTimeout));
    settings_.PostcodeInPlace = layout_.Flag("PostcodeInPlace", true);
    settings_.search_mode = CleaningAction(layout_.Letter("CleaningAction"));
    // Read through keys_, so the data map's name may stand in front, unlike the keys above that
    // are read from layout_. Another letter leaves the level as it was.
    const char level = keys_.layout.Letter("SearchLevel");
    if (level == 'E') settings_.search_level = protocol::SearchLevel::kExtensive;
    if (level == 'V') settings_.search_level = protocol::SearchLevel::kVeryFast;
    RETURN_IF_ERROR(SLCReadSuppressionSets(create_.data_settings.get(), layout_, settings_));
    return SLCCheckAddenzaSets();
  }

  void ReadEngineKeys() {
    // The trace flags are not part of the settings, so they are written only if the key exists. A
    // client without it leaves the present value alone.
    if (general_.Has("BatchTrace"))
      KXTraceFlags = static_cast<uint32_t>(general_.Number("BatchTrace", 0));
    const char evaluation = general_.Letter("RuleEval");
    if (evaluation == 'E') settings_.RuleEval = protocol::RuleEvaluation::kEager;
    if (evaluation == 'L') settings_.RuleEval = protocol::RuleEvaluation::kLazy;

    SettingsSource &layout = keys_.layout, &general = keys_.general;
    // In kDataOnly the key PartPostcodeScan is heard, and in other modes it is off whatever the
    // key says. For SpecialOrgMatching the mode only sets the default, which the key can overrule.
    const bool data_only = settings_.search_mode == SearchMode::kDataOnly;
    settings_.PartPostcodeScan = data_only && general.Flag("PartPostcodeScan", false);
    settings_.SpecialOrgMatching = general.Flag("SpecialOrgMatching", data_only);
    settings_.Certification = keys_.Certification(settings_, layout, true);
    settings_.NamesTolerance =
        NamesToleranceOf(*settings_.record, layout.Text("NamesTolerance", "Standard"));
    settings_.SuppressionTolerance =
        SuppressionToleranceOf(*settings_.record, layout.Text("SuppressionTolerance", "Standard"));
    for (const std::string& line : layout.Lines("DatasetPrecedenceOrder")) {
      // The name ends at the first comma or, without one, at the end of the line. Lines left blank
      // after trimming are skipped, and the order of the others is kept, as it is the precedence.
      const std::string_view name = kernel::Trim(std::string_view(line).substr(0, line.find(',')));
      if (name.empty()) continue;
      settings_.DatasetPrecedenceOrder.push_back(
          {std::string(name.substr(0, kLongestPrecedenceName))});
    }
    settings_.ForceConversion = SLCReadForceConversion(general);
    // Clamped before the cast, since 70000 would otherwise wrap to 4464 instead of stopping at
    // 65535.
    settings_.CacheMemory =
        static_cast<uint16_t>(std::clamp(layout.Number("CacheMemory", 0), 0, 0xFFFF));
  }

  void ReadResultKeys() {
    SettingsSource& general = keys_.general;
    const bool in_singapore = settings_.Traits().has_floors_and_units;
    settings_.CapitaliseUnused = keys_.layout.Flag("CapitaliseUnused", false);
    // On by default, except where the country has floors and units and FormatSecondaryInfo is
    // switched off. That key is read here only for this default and is not stored.
    settings_.RetainPremises =
        general.Flag("RetainPremises", !in_singapore || general.Flag("FormatSecondaryInfo", true));
    settings_.FormatCareOf = general.Flag("FormatCareOf", true);
    settings_.EnhancedShunt = general.Flag("EnhancedShunt", true);
    settings_.EnhancePartSpent = general.Flag("EnhancePartSpent", false);

    // N closes both places, S leaves only the token before, D leaves only the street token, and
    // any other letter allows both.
    const char retain = general.Letter("RetainPremise");
    settings_.premise_from_street_token = retain != 'N' && retain != 'S';
    settings_.premise_from_token_before = retain != 'N' && retain != 'D';
  }

  // The engine learns these things from the client, although it has the data set itself.
  void DescribeDataSet() {
    settings_.set_names = HKHDataMapSetNames(map_).substr(0, kLongestSetting);
    settings_.matchingValue = settings_.record->matchingValue;
    // Only the first additional set is looked at, and the test for an empty list must stay in
    // front of it.
    settings_.restricted_set = !map_.additional.empty() &&
                               (map_.additional[0]->contents & HKHDataSet::kRestrictOnlyADS) != 0;
    for (const settings::POBoxName& box : settings_.record->poBoxNames) {
      settings_.box_names.push_back(box.name);
    }

    auto items = [&](uint16_t object) {
      KXAllocating what("Inserting address item");
      return SLCBuildAddressItems(*settings_.element_table, settings_.kind, object);
    };
    // The lists are assigned by position, so a change of order would give an object the elements
    // of another.
    settings_.elements = {items(datafiles::kPostcode), items(datafiles::kOrganisation),
                          items(datafiles::kPremise),  items(datafiles::kPlace),
                          items(datafiles::kPoBox),    items(datafiles::kStreet)};

    // Without a layout the first variation of the formatter's rules stands in, so the formatter
    // must then be set and have at least one.
    const settings::Variation& variation =
        create_.layout != nullptr ? *create_.layout->variation
                                  : FMTGetLayoutRules(*create_.formatter).variations.front();
    settings_.default_order = DDFGetItemOrder(variation, false, settings::SubPremiseFormat::kNone);
    settings_.batch_order = variation.orders.batch;
    settings_.element_words = variation.elementWords;
  }

  // Create and the settings are held by reference, as is the data map that create points to, so
  // all three must outlive the reader.
  const UFEngineCreate& create_;
  const HKDataMap_t& map_;
  ClientSettings& settings_;
  SettingsSource layout_, general_;
  KeySources keys_;
};

}  // namespace

bool KeySources::Certification(const ClientSettings& settings, SettingsSource source,
                               bool usual) const {
  // Without certificationAvailable the key is not consulted and the answer is true. The record
  // must therefore be loaded before this is called.
  if (!settings.record->certificationAvailable) return true;
  // In verification only a key with the data map's name in front counts, such as GBRCertification.
  // The source was passed by value, so the caller's stays as it was.
  if (settings.verification) source = source.PrefixOnly(data_map);
  return source.Flag("Certification", usual);
}

SearchMode SearchModeOf(const FMTLayoutSpec* layout) {
  // No layout, or another letter than E, gives kAddress.
  const bool retains_input = layout != nullptr && layout->VerifyInputRetain == 'E';
  return retains_input ? SearchMode::kEnhanced : SearchMode::kAddress;
}

KXStatus SLCReadSettings(const UFEngineCreate& create, ClientSettings& settings) {
  return SettingsReader(create, settings).Read();
}

}  // namespace search_client
