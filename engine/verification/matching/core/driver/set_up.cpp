/*
 * Fills an instance in two phases: once from the create message and the settings records of its
 * data, then again for each search. SLGTakeInstanceConfig comes first, SLGOpenSettingsRecords
 * loads the tables, and SLGSetupSearch derives options and slot counts from them before it builds
 * the equivalence table and parses the stages. After that SLGTakeSearchRequest can run again and
 * again: it clears what the last search left, sorts the sent tokens into lists by class and has
 * them indexed.
 */
#include "engine/verification/matching/core/driver/set_up.h"

#include <algorithm>

#include "engine/datafiles/scans/charmap.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/scoring/stage_scripts/stage_scripts.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "engine/verification/matching/scoring/units/token_index.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// The type of the record pointer selects what is fetched; the data set, the data map section and
// the certification setting are the same for each record of an instance.
template <typename Record>
KXStatus GetSettingsRecord(const SLGInstance& instance, const DDFInstance& data_set,
                           const std::string& data_map, std::shared_ptr<const Record>& record) {
  return settings::Fetch(
      {.instance = &data_set, .dataMap = data_map, .uncertified = !instance.options.Certification},
      record);
}

// Refuses data whose element table exceeds the limits below. Within them both counts fit the 16
// bits they are stored in. The table needs at least 13 objects, as first() does not check.
KXStatus SLGCountElementSlots(Tables& tables) {
  constexpr size_t kAddressObjects = 13;
  constexpr size_t kMostTags = 1020, kMostItems = 8075;
  size_t tags = 0, items = 0;
  for (const auto& object : std::span(tables.elements->objects).first(kAddressObjects)) {
    for (const DDFElementTable::Level& level : object.levels) {
      tags += level.tags.size();
      // A tag takes one item for itself besides its sub-items: two tags with 3 and 0 sub-items
      // make 2 tags and 4 + 1 = 5 items.
      for (const DDFElementTable::Tag& tag : level.tags) items += tag.subItems.size() + 1;
    }
  }
  if (tags > kMostTags || items > kMostItems) return KXReportError(support::kIncompatibleData);

  tables.tag_count = static_cast<uint16_t>(tags);
  tables.item_count = static_cast<uint16_t>(items);
  return 0;
}

// Needs the options of the create message and the common record in place. A fact of the data can
// be overruled by the country, as for premise_can_be_unknown.
void TakeFactsOfData(Options& options, const DDFCommonRecord& common) {
  const auto holds = [&](uint32_t fact) { return (common.facts & fact) != 0; };
  options.ranges_expanded = holds(DDFCommonRecord::kRangesExpanded);
  options.premise_can_be_unknown =
      holds(DDFCommonRecord::kPremiseCanBeUnknown) && !options.Country().knows_only_postcodes;
  options.premise_words_count = holds(DDFCommonRecord::kPremiseWordsCount);
  options.marks_place_only = holds(DDFCommonRecord::kPlacesOnlyBelowStreets);
  options.retains_floor_and_unit = options.Country().has_floors_and_units && options.RetainPremises;
}

void TraceTokenItems(const Trace& trace, const char* origin, const TokenItems& own) {
  constexpr size_t kItemsOnLine = 5;
  trace.Print("    %s objects bit pattern %x; %zu address items:-\n", origin, own.mask,
              own.items.size());
  for (size_t i = 0; i < own.items.size(); ++i) {
    const DDFElementCode& item = own.items[i];
    // Seven items make a line of five and a line of two; the last item ends its line even when
    // that is not full.
    const bool ends_line = (i + 1) % kItemsOnLine == 0 || i + 1 == own.items.size();
    trace.Print("%s{%x:%x:%x}%s", i % kItemsOnLine == 0 ? "        " : "", item.object, item.level,
                item.tag, ends_line ? "\n" : ", ");
  }
}

// Without this early return the equivalences would be built for addresses that are certified
// elsewhere, too. Build refuses such instances only for verification, so others do get here.
void IndexUnits(SLGInstance& instance, SLGToken& token) {
  if (instance.options.AreCertifiedElsewhere()) return;
  SLGTokenEquivalences(instance, token);
}

// The character after the word decides: "CEDEX", "Cedex 08" and "cedex2" pass, "Cedexville" does
// not.
bool StartsWithCedex(std::string_view text) {
  constexpr std::string_view kCedex = "CEDEX";
  const char next = CharAt(text, kCedex.size());
  return kernel::StartsWithNoCase(text, kCedex) &&
         (next == '\0' || kernel::IsSpace(next) || kernel::IsDigit(next));
}

// "Paris, Cedex 08" is one place.
void JoinCedexTokens(SLGInstance& instance) {
  Tokens& tokens = instance.request.tokens;
  // Goes from the back and stops at index 1, since the first token has none before it to join.
  // With "Paris", "Cedex", "Cedex 08" the last joins the second, and that text then joins "Paris".
  // An empty list or a single token is left alone.
  for (size_t i = tokens.size(); i-- > 1;) {
    SLGToken &town = tokens[i - 1], &cedex = tokens[i];
    if (!StartsWithCedex(cedex.text)) continue;
    // The joined text is cut to the limit that SLGInitToken also keeps.
    town.text = (town.text + ' ' + cedex.text).substr(0, kLongestTokenText);
    cedex.text.clear();
    // Both tokens were indexed with their old texts by SLGInitToken, so both are indexed again.
    IndexUnits(instance, town);
    IndexUnits(instance, cedex);
  }
}

// Whether the 12 of "Flat 12 High Street" has to be the flat's, because the house has another
// number. Nobody asks where no number stands behind a word.
bool HasHouseBesideFlat(const SLGInstance& instance, std::span<const protocol::Token> tokens) {
  // Asks for a digit somewhere after the first letter or '#': "Flat 12" and "#4" pass, "12 High
  // Street" and "12B" do not.
  const auto may_name_flat = [](const protocol::Token& sent) {
    const auto begins_word = [](char c) { return c == '#' || kernel::IsAnyLetter(c); };
    const auto word = std::ranges::find_if(sent.text, begins_word);
    return std::any_of(word, sent.text.end(), kernel::IsDigit) && sent.MayHold(kHouseNumber);
  };
  const auto has_house = [&](const protocol::Token& sent) {
    return kernel::HasDigit(sent.text) && sent.MayHold(kHouseNumber) &&
           house_numbers::TypedNumbers(*instance.options.habits, sent.text).House() != nullptr;
  };
  return std::ranges::any_of(tokens, may_name_flat) && std::ranges::any_of(tokens, has_house);
}

// Tokens of a class other than kName and kKey go to the general list, the only one in which Cedex
// tokens are joined.
Tokens& ListOfClass(Request& request, protocol::TokenClass token_class) {
  if (token_class == protocol::TokenClass::kName) return request.name_tokens;
  return token_class == protocol::TokenClass::kKey ? request.key_tokens : request.tokens;
}

}  // namespace
}  // namespace matching

void SLGTakeInstanceConfig(SLGInstance& instance, protocol::CreateMessage config,
                           DataSetKind kind) {
  matching::Options& options = instance.options;
  // Assigns just the message part of the options. It has to come first, since the lines below read
  // the batch order, the box names and other settings from it.
  static_cast<protocol::CreateMessage&>(options) = std::move(config);
  options.kind = kind;
  // Serves until SLGOpenSettingsRecords points habits at the record of the data.
  options.habits = &house_numbers::HabitsOf(options.data_set_code);
  options.textual_premises =
      !(options.Country().certified_premises_are_numbered && options.Certification);
  options.organisation_before_street =
      SLGObjectComesBefore(options.batch_order, datafiles::kOrganisation, datafiles::kStreet);
  options.place_before_street =
      SLGObjectComesBefore(options.batch_order, datafiles::kPlace, datafiles::kStreet);
  for (std::string& name : options.box_names) {
    LL2NormaliseText(name, datafiles::TextKind::kPoBoxTypes);
  }
}

KXStatus SLGOpenSettingsRecords(SLGInstance& instance, const DDFInstance& settings,
                                const std::string& data_map) {
  matching::Tables& tables = instance.tables;
  RETURN_IF_ERROR(matching::GetSettingsRecord(instance, settings, data_map, tables.settings));
  RETURN_IF_ERROR(matching::GetSettingsRecord(instance, settings, data_map, tables.shared));
  RETURN_IF_ERROR(matching::GetSettingsRecord(instance, settings, data_map, tables.common));
  RETURN_IF_ERROR(matching::GetSettingsRecord(instance, settings, data_map, tables.habits));
  // A plain pointer into the record that tables.habits owns; it is good only as long as that
  // record is held.
  instance.options.habits = tables.habits.get();
  return matching::GetSettingsRecord(instance, settings, data_map, tables.elements);
}

// Has to follow SLGOpenSettingsRecords, because it reads the common and elements records without
// checking that they are there.
KXStatus SLGSetupSearch(SLGInstance& instance) {
  matching::TakeFactsOfData(instance.options, *instance.tables.common);
  RETURN_IF_ERROR(matching::SLGCountElementSlots(instance.tables));
  RETURN_IF_ERROR(SLGEquivBuildTable(instance));
  return SLGParseStages(instance);
}

void SLGTakeSearchRequest(SLGInstance& instance, const protocol::SearchMessage& message) {
  using enum DataSetKind;
  instance.search.Reset();
  matching::Request& request = instance.request;
  static_cast<protocol::SearchOptions&>(request) = message;
  request.tokens.Clear();
  request.name_tokens.Clear();
  request.key_tokens.Clear();

  // Looks at the tokens of all classes as they were sent, and is settled before the first of them
  // is indexed.
  request.has_house_number = matching::HasHouseBesideFlat(instance, message.tokens);
  for (const protocol::Token& sent : message.tokens) {
    SLGInitToken(instance, matching::ListOfClass(request, sent.Class()).Add(), sent);
  }
  if (instance.options.Country().towns_have_cedex) matching::JoinCedexTokens(instance);
  // Comes last, so that it works on the texts after Cedex tokens have been joined.
  SLGListDuplicateInputWords(instance);
}

void SLGInitToken(SLGInstance& instance, SLGToken& token, const protocol::Token& sent) {
  token.Clear();
  static_cast<protocol::Token&>(token) = sent;
  for (std::string* text : {&token.text, &token.filtered_text, &token.bare_text}) {
    // Longer texts are cut, not refused, and this is done before the text is traced or indexed.
    if (text->size() > matching::kLongestTokenText) text->resize(matching::kLongestTokenText);
  }
  // A token may be whatever either the batch or the user says: masks 0x1 and 0x4 give 0x5.
  token.objects = token.determined.mask | token.user.mask;

  if (instance.trace.Any()) {
    instance.trace.Print("Received <%s> as...\n", token.text.c_str());
    matching::TraceTokenItems(instance.trace, "Batch determined", token.determined);
    matching::TraceTokenItems(instance.trace, "User specified", token.user);
  }
  matching::IndexUnits(instance, token);
}
