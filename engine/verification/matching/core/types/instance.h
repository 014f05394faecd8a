// The matching engine of one client. Its members differ in how long they hold: the options, tables
// and data for the instance's life, the request and the search state for one search, the scratch
// for one position. An instance belongs to one thread at a time.
#pragma once

#include <memory>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/records/reused_list.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/client/support/country_traits.h"
#include "engine/verification/matching/core/types/scratch.h"
#include "engine/verification/matching/core/types/search_state.h"
#include "engine/verification/matching/core/types/stage.h"
#include "engine/verification/matching/core/types/token.h"
#include "engine/verification/matching/core/types/trace.h"

class COMConnection;
class LL2Search;
class WD2Instance;
struct HKDataMap_t;
struct KFSInstance;

namespace matching {

class EquivalenceTable;
struct Finders;  // core/data/finders.h

using protocol::SearchMode;
using support::CountryTraits;

// What the client has asked for when it created the instance, and what follows from that and the
// data set. Nothing here changes afterwards.
struct Options : protocol::CreateMessage {
  DataSetKind kind = DataSetKind::kUnknown;
  const house_numbers::Habits* habits = &house_numbers::HabitsOf({});

  // From the facts of the data set.
  bool ranges_expanded = false;         // ranges are stored as their members
  bool premise_can_be_unknown = false;  // a premise that was not typed costs nothing
  bool premise_words_count = false;     // towards the coverage, although premises can be unknown
  bool marks_place_only = false;        // the data may hold nothing below a place
  bool retains_floor_and_unit = false;  // Singapore with RetainPremises

  // From the kind and the orders.
  bool textual_premises = true;  // left-over text without a digit is looked for below a step
  bool organisation_before_street = false, place_before_street = false;

  const CountryTraits& Country() const { return support::TraitsOf(kind); }
  bool AreCertifiedElsewhere() const { return Country().certified_elsewhere && Certification; }
  bool PlacesDecide() const { return Country().places_decide && Certification; }
  template <typename... Kinds>
  bool Is(Kinds... kinds) const {
    return IsOneOf(kind, kinds...);
  }

  // The data set's elements of an object type; null for a type of which the client sends no list.
  const settings::ElementList* ElementsOf(uint16_t object) const {
    // In the order of the objects from kPremise to kPlace.
    const settings::ElementList* const lists[] = {
        &elements.premise,  nullptr,       &elements.organisation, &elements.street,
        &elements.postcode, &elements.box, &elements.place};
    return object < std::size(lists) ? lists[object] : nullptr;
  }
};

// What an instance has made of its data set's settings. Nothing here changes after set-up.
struct Tables {
  std::shared_ptr<const DDFVelmoraSettings> settings;
  std::shared_ptr<const DDFVelmoraSharedSettings> shared;
  std::shared_ptr<const DDFCommonRecord> common;
  std::shared_ptr<const settings::Habits> habits;
  std::shared_ptr<const DDFElementTable> elements;
  std::shared_ptr<const EquivalenceTable> equivalences;

  // Of the element table. A map holds at most one entry more than there are tags.
  uint16_t tag_count = 0, item_count = 0;

  std::vector<Stage> stages;  // those of the instance's search level
  PlaceSearchStages place_searches;
  // A term for which no filter holds is limited to its token's own items (BF), or not at all (NF).
  bool filter_by_own_items = false;

  bool HasStage(SLGStageEngine::Kind kind) const {
    for (const Stage& stage : stages) {
      if (stage.engine.kind == kind) return true;
    }
    return false;
  }
};

// The files of the data map. Without them, as in tests of the scoring, all are null.
struct Data {
  std::shared_ptr<const HKDataMap_t> map;
  // The address tree. Everyone shares its cursor: read with GetDataAt, or put the cursor back.
  std::shared_ptr<LL2Search> tree;
  std::shared_ptr<Finders> finders;
  size_t additional_sets = 0;
  // Null without key-finder sets, and without suppression sets.
  std::shared_ptr<KFSInstance> key_finder;
  std::shared_ptr<WD2Instance> suppression_files;
};

using Tokens = datafiles::ReusedList<SLGToken>;

// The search that the client has asked for.
struct Request : protocol::SearchOptions {
  // In the order of the input.
  Tokens tokens;  // of the address
  Tokens name_tokens, key_tokens;
  // Then the 12 of "Flat 12 Rose House" is a flat's, though no number follows it.
  bool has_house_number = false;
};

}  // namespace matching

struct SLGInstance {
  COMConnection* connection = nullptr;  // of the client; null: nobody follows the search

  matching::Options options;
  matching::Tables tables;
  matching::Data data;
  matching::Request request;
  matching::SearchState search;
  matching::Scratch scratch;
  matching::Trace trace;
  ByteWriter status;  // the last progress text, as it was sent

  const DDFVelmoraSettings& Settings() const { return *tables.settings; }
  const matching::Stage& CurrentStage() const { return tables.stages[search.stage]; }
  const settings::ScoreThresholds& Thresholds() const {
    return tables.settings->thresholdSets[search.threshold_set];
  }
};
