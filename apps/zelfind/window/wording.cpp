/*
 * Turns the engine's state and the flags of its entries into the texts that the window shows.
 * Nothing is kept between calls. Where several conditions hold, the first one tested decides the
 * text, so the order of the tests is a ranking. FlagsOfSteps gathers over a whole search the flags
 * that StepHint can then word.
 */
#include "apps/zelfind/window/wording.h"

#include <algorithm>

#include "apps/zelfind/texts.h"
#include "gui/framework/base/app_common.h"

namespace zelfind {
namespace {

constexpr int kTooManyToCount = 9999;

gui::TextId PostcodeHint(const std::string& country) {
  if (country.starts_with("GB")) return text::kHintPostcodeUpdatedGb;
  if (country.starts_with("AU")) return text::kHintPostcodeUpdatedAu;
  if (country.starts_with("US")) return text::kHintPostcodeUpdatedUs;
  return text::kHintPostcodeUpdated;
}

}  // namespace

std::string Caption(const UiSettings& settings, const CUnivState& state,
                    const std::string& data_set_name) {
  std::string caption = CAppCommon::Instance().Branded(settings.title);
  auto add = [&](const std::string& part) {
    // The dash comes only between parts: with an empty title, data set A and layout B give "A -
    // B".
    if (!part.empty()) caption += caption.empty() ? part : " - " + part;
  };
  if (settings.select_database && state.data_sets.size() > 1) add(data_set_name);
  if (settings.select_layout) add(state.layout.name);
  return caption.empty() ? data_set_name : caption;
}

std::string EngineName(int engine) {
  switch (engine) {
    case KX_ENGINE_SINGLE_LINE:
      return gui::Text(text::kPaneSingleLine);
    case KX_ENGINE_TYPEDOWN:
      return gui::Text(text::kPaneTypedown);
    case KX_ENGINE_VERIFICATION:
      return gui::Text(text::kPaneVerification);
    case KX_ENGINE_KEY_FINDER:
      return gui::Text(text::kPaneKeyFinder);
    default:
      return gui::Text(text::kPaneNoEngine);
  }
}

// 9998 is still shown as a number; from 9999 on the text for too many takes over.
std::string MatchCount(int count) {
  return count < kTooManyToCount ? gui::Text(text::kPaneMatches, count)
                                 : gui::Text(text::kPaneTooMany);
}

std::string EmptyListText(const CUnivState& state, bool connected) {
  if (!connected) return gui::Text(text::kEmptyDisconnected);
  // A search has begun but there is no list to show, so the engine's own status text fills the
  // space.
  if (!state.history.empty() || state.potential_count > 0) return state.status_text;
  if (state.engine == KX_ENGINE_TYPEDOWN) return gui::Text(text::kEmptyBeforeTypedown);
  return gui::Text(state.engine == KX_ENGINE_KEY_FINDER ? text::kEmptyBeforeKeySearch
                                                        : text::kEmptyBeforeSearch);
}

std::string StepHint(uint32_t entry_flags, const std::string& country) {
  if ((entry_flags & KX_RESULT_POSTCODE_RECODED) != 0) return gui::Text(PostcodeHint(country));
  if ((entry_flags & KX_RESULT_BORDERING_LOCALITY) != 0) return gui::Text(text::kHintBordering);
  if ((entry_flags & KX_RESULT_ALIAS) != 0) return gui::Text(text::kHintAlias);
  return {};
}

uint32_t FlagsOfSteps(const CUnivState& state) {
  uint32_t flags = 0;
  // The levels are combined, so that a step far back still counts at the final address.
  for (const CSearchResult& level : state.history) flags |= level.flags;

  // The level of a final address holds nothing but the index of its entry.
  if (state.history.empty() || !state.history.back().text.empty()) return flags;
  const auto entry =
      std::ranges::find(state.pick_list, state.history.back().index, &CSearchResult::index);
  // An index that is not in the list adds nothing, and the flags of the levels stand alone.
  return entry != state.pick_list.end() ? flags | entry->flags : flags;
}

// An entry with both the warning and the information flag gets the reason for the warning, as the
// table is searched from the top. One with none of these flags gets the range hint.
std::string WhyNotChosen(uint32_t entry_flags) {
  constexpr std::pair<uint32_t, gui::TextId> kReasons[] = {
      {KX_RESULT_WARNING, text::kHintUseAnotherSearch},
      {KX_RESULT_INFORMATION, text::kHintTypeToGenerate},
      {KX_RESULT_INCOMPLETE, text::kHintTypeBuilding},
      {KX_RESULT_ARTIFICIAL_RANGE, text::kHintPhantom}};
  for (const auto& [flag, reason] : kReasons) {
    if ((entry_flags & flag) != 0) return gui::Text(reason);
  }
  return gui::Text(text::kHintEnterWithinRange);
}

// A key is one letter longer than the longest beginning shared with another line. Of GBR, GBW and
// AUS, the first two share two letters and keep all three, while AUS shares none and becomes A.
// The comparison respects case.
std::vector<std::string> DataSetKeys(const std::vector<std::string>& data_sets) {
  std::vector<std::string> keys;
  for (const std::string& line : data_sets) {
    ptrdiff_t shared = 0;
    for (const std::string& other : data_sets) {
      // Lines are told apart by address and not by content, so two equal lines still count against
      // each other.
      if (&other != &line)
        shared = std::max(shared, std::ranges::mismatch(line, other).in1 - line.begin());
    }
    // The shared part may run past the code into the rest of the line; substr then yields the
    // whole code.
    keys.push_back(CTokeniser(line).Field(0).substr(0, static_cast<size_t>(shared) + 1));
  }
  return keys;
}

}  // namespace zelfind
