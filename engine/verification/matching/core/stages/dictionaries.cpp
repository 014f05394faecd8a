#include "engine/verification/matching/core/stages/dictionaries.h"

#include <algorithm>

#include "engine/framework/server/map_dictionaries.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/verification/client/support/messages.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/date.h"
#include "kernel/error.h"

namespace matching {
namespace {

Dictionaries& DictionariesOf(const SLGInstance& instance) {
  return *instance.data.finders->dictionaries;
}

KXStatus TraceDictionaryTimeout(const SLGInstance& instance) {
  if (instance.trace.Any()) instance.trace.Write("\nBrenvik search timeout\n\n");
  return dictionary::kTimedOut;
}

KXStatus SLGBrenvikTimeoutCallback(SLGInstance& instance) {
  return SLGSearchTimedOut(instance) ? dictionary::kTimedOut : TraceDictionaryTimeout(instance);
}

KXStatus SLGBrenvikHitCallback(SLGInstance& instance, BKSMatchReport& hit) {
  const Dictionaries& dictionaries = DictionariesOf(instance);
  hit.position += dictionaries.shifts[hit.index];
  return (*dictionaries.on_hit)(hit);
}

KXStatus SLGOpenBrenvikIndex(SLGInstance& instance, std::span<const BKSIndexDescriptor> files,
                             const settings::Habits* habits, dictionary::OwnedInstance& opened) {
  BKSOpenRequest open{
      .indexes = files,
      .habits = habits,
      .progress = [&instance] { return SLGBrenvikTimeoutCallback(instance); },
      .match = [&instance](BKSMatchReport& hit) { return SLGBrenvikHitCallback(instance, hit); }};
  RETURN_IF_ERROR(BKSDispatch(open));
  opened = std::move(open.instance);
  return 0;
}

KXStatus OpenMainDictionary(SLGInstance& instance, Dictionaries& dictionaries) {
  constexpr size_t kMostAdditionalSets = 30;
  if (instance.data.additional_sets > kMostAdditionalSets) {
    return KXReportError(support::kDictionaryNotOpened, "Opening Brenvik");
  }

  BKSIndexFlags flags = instance.Settings().postcodeAsPlace ? dictionary::kPostcodeIsPlace : 0;
  if (instance.options.Country().short_words_are_codes) flags |= dictionary::kShortWordsAreCodes;
  framework::MapDictionaries main;
  RETURN_IF_ERROR(framework::DictionariesOf(*instance.data.map, *instance.data.tree, flags, main));
  dictionaries.shifts = std::move(main.shifts);
  return SLGOpenBrenvikIndex(instance, main.files, instance.options.habits, dictionaries.main);
}

void ListParts(const BKInstance_t& instance, framework::CacheDescription& sizes) {
  const dictionary::FileParts parts = dictionary::PartsOf(instance);
  for (const std::vector<uint64_t>& levels : parts.levels)
    sizes.dictionaries.push_back({.levels = levels});
  sizes.area_ends.fill(parts.area_ends.empty() ? 0 : parts.area_ends.back());
  std::ranges::copy(parts.area_ends, sizes.area_ends.begin());
}

void ReadDictionaryAhead(const BKInstance_t& instance, const framework::CacheDescription& chosen) {
  for (size_t i = 0; i < chosen.dictionaries.size(); ++i) {
    const framework::CacheDescription::Dictionary& parts = chosen.dictionaries[i];
    dictionary::ReadLevelsAhead(
        instance, i, chosen.whole_dictionary ? parts.levels.size() : parts.chosen_levels);
  }
  const size_t areas = dictionary::PartsOf(instance).area_ends.size();
  for (size_t area = 0; area < areas; ++area) {
    if (chosen.whole_dictionary || (chosen.chosen_areas >> area & 1) != 0) {
      dictionary::ReadAreaAhead(instance, area);
    }
  }
}

KXStatus OpenPlaceDictionary(SLGInstance& instance, Dictionaries& dictionaries) {
  BKSIndexDescriptor file{"", dictionary::kPlacesSuffice};
  const settings::Habits* habits =
      instance.options.PlacesDecide() ? instance.options.habits : nullptr;

  // A data set need not have this dictionary.
  KXStatus status = 0;
  {
    const KXErrorSuppression quiet;
    status = framework::FindDictionary(*instance.data.map->base, "bkb", file.file_name);
    if (status == 0) {
      status = SLGOpenBrenvikIndex(instance, {&file, 1}, habits, dictionaries.places);
    }
  }
  return status == 0 || status == kFileNotFound ? 0 : KXReportError(status, file.file_name);
}

}  // namespace

void TermParts::AddToFilter(const DDFElementCode& element) {
  filter.push_back({static_cast<uint8_t>(element.object), static_cast<uint8_t>(element.level),
                    static_cast<uint8_t>(element.tag)});
}

BKSSearchTerm TermParts::View() const {
  return {
      .text = text, .filter = filter, .max_differences = distance, .flags = flags, .lists = lists};
}

void TermParts::Clear() {
  text.clear();
  filter.clear();
  lists.clear();
  distance = 0;
  flags = 0;
}

KXStatus SearchDictionary(SLGInstance& instance, BKInstance_t& dictionary,
                          std::span<const BKSSearchTerm> terms, uint16_t missing_terms,
                          const HitHandler& on_hit) {
  Dictionaries& dictionaries = DictionariesOf(instance);
  KXBKSSearch_t search{.instance = &dictionary,
                       .terms = terms,
                       .max_terms_not_found = missing_terms,
                       .deadline = dictionaries.has_deadline ? &dictionaries.deadline : nullptr,
                       .work = &instance.search.work,
                       .matching_engine_search = true};
  dictionaries.on_hit = &on_hit;
  const KXStatus status = BKSDispatch(search);
  dictionaries.on_hit = nullptr;
  // The look-up alone may have been too large for the work that is left. Smaller ones go on.
  const bool has_met_bound = status == dictionary::kTooManyMatches;
  return has_met_bound || status == dictionary::kTimedOut || status == kSearchComplete ? 0 : status;
}

}  // namespace matching

KXStatus SLGOpenBrenvik(SLGInstance& instance, bool with_places,
                        const framework::CacheDescription* chosen,
                        framework::CacheDescription* sizes) {
  instance.data.finders->dictionaries = std::make_shared<matching::Dictionaries>();
  matching::Dictionaries& dictionaries = matching::DictionariesOf(instance);
  const bool needs_main = instance.tables.HasStage(SLGStageEngine::Kind::kDictionary) ||
                          instance.options.Country().ranks_stages_itself;
  if (needs_main) {
    RETURN_IF_ERROR(matching::OpenMainDictionary(instance, dictionaries));
    if (chosen != nullptr) matching::ReadDictionaryAhead(*dictionaries.main, *chosen);
    if (sizes != nullptr) matching::ListParts(*dictionaries.main, *sizes);
  }
  return with_places ? matching::OpenPlaceDictionary(instance, dictionaries) : 0;
}

void SLGSetBrenvikDeadline(SLGInstance& instance) {
  const uint32_t overall = instance.request.time_limit;
  const uint32_t own = instance.options.verification ? 0 : instance.Settings().brenvikTimeLimit;
  uint32_t left = own;
  if (overall != 0) {
    left = overall - std::min(overall, KXTickCount() - instance.search.start_tick);
    if (own != 0) left = std::min(left, own);
  }

  matching::Dictionaries& dictionaries = matching::DictionariesOf(instance);
  dictionaries.has_deadline = overall != 0 || own != 0;
  dictionaries.deadline = dictionary::Clock::now() + std::chrono::milliseconds(left);
}

KXStatus SLGBrenvikDeadlinePassed(const SLGInstance& instance) {
  const matching::Dictionaries& dictionaries = matching::DictionariesOf(instance);
  const bool passed =
      dictionaries.has_deadline && dictionary::Clock::now() >= dictionaries.deadline;
  return passed ? matching::TraceDictionaryTimeout(instance) : 0;
}
