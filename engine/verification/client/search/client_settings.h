// All that a search client reads when it is created: the data set's records and the caller's keys.
//
// Keys about the layout and its searches are looked for in the section of the active layout, then
// in the caller's own section, and last in the layout's section of the server's configuration. An
// override takes the place of the caller's settings for them. Keys about the engine as a whole come
// from the caller's settings alone. Most may have the data map's name in front: GBRSearchLevel.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/framework/base/engine_client.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/client_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/settings.h"
#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/client/protocol/search_message.h"
#include "engine/verification/client/search/settings_source.h"
#include "engine/verification/client/support/country_traits.h"

namespace search_client {

struct Conversion {
  std::string from, to;
};

// What the engine is told stands in the base.
struct ClientSettings : protocol::CreateMessage {
  DataSetKind kind = DataSetKind::kUnknown;
  std::string language;  // "044"
  // Those of the British sample until the data set is known.
  std::shared_ptr<const settings::Habits> habits = {std::shared_ptr<void>(),
                                                    &settings::HabitsOf({})};
  std::string map_section;  // of the element table
  KXIni input_layout;       // at its section

  std::shared_ptr<const settings::ClientRecord> record;
  std::shared_ptr<const DDFVelmoraSharedSettings> shared;
  std::shared_ptr<const DDFCommonRecord> common;
  std::shared_ptr<const DDFElementTable> element_table;
  std::shared_ptr<const settings::PickListRecord> prompts;
  std::shared_ptr<const DDFBrenvikRecord> filters;
  std::shared_ptr<const DDFVelmoraSettings> matching;
  static uint64_t LengthBit(size_t length) { return length < 64 ? uint64_t{1} << length : 0; }
  // What each filter for tokens needs. Few tokens have it, so most filters need not be looked at.
  struct FilterNeeds {
    settings::CharacterSet characters;
    uint64_t street_type = 0;  // LengthBit of a type that ends a street, which may be misspelt
  };
  std::vector<FilterNeeds> needs_of_filters;

  const std::vector<settings::TextFilter>& TokenFilters() const {
    return Certification ? filters->filters : filters->nonCertFilters;
  }

  // Of the request.
  std::optional<uint32_t> VerMaxFlattenedMatches;  // with VerOverrideMaxMatches
  uint32_t BatchTimeout = 0;                       // milliseconds
  std::vector<protocol::Precedence> DatasetPrecedenceOrder;
  std::vector<Conversion> ForceConversion;
  std::string kept_punctuation;  // in tokens that lose all other
  bool DowngradeBlankLine1 = false;

  // Of the final address.
  bool PostcodeInPlace = true;
  bool CapitaliseUnused = false;
  bool EnhancedShunt = true;
  // RetainPremise: where an unused number may have stood to become the premise.
  bool premise_from_street_token = true, premise_from_token_before = true;
  bool CompatibilityFormatting = false;

  // Australia.
  bool FormatSecondaryInfo = false;
  bool RetainBorderingLocality = false;
  std::string flat_separators, element_separators;

  const support::CountryTraits& Traits() const { return support::TraitsOf(kind); }
  bool AreCertifiedElsewhere() const { return Traits().certified_elsewhere && Certification; }
};

// Where the keys for a data map are looked for; those with its name in front go first.
struct KeySources {
  // Whether addresses are certified, where the data set leaves that to the caller.
  bool Certification(const ClientSettings& settings, SettingsSource source, bool usual) const;

  SettingsSource layout, general;  // for the layout and its searches, and for the engine as a whole
  std::string data_map = {};
};

// Whether the final address is the input's own lines, at most with another postcode.
inline bool KeepsInputLines(const ClientSettings& settings) {
  return settings.search_mode <= protocol::SearchMode::kFromPostcode;
}

// What an interactive search is to deliver.
protocol::SearchMode SearchModeOf(const FMTLayoutSpec* layout);

[[nodiscard]] KXStatus SLCReadSettings(const UFEngineCreate& create, ClientSettings& settings);

// -8709 for a key Suppression that breaks its rules.
[[nodiscard]] KXStatus SLCReadSuppressionSets(const DDFInstance* data_set, SettingsSource source,
                                              ClientSettings& settings);

}  // namespace search_client
