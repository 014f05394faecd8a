// A person at the keyboard who has an address in mind and finds it by typedown, through the
// framework's door: types a place or postcode, steps into what looks right, and types the next part
// of the address wherever the list does not show it. Only tests and benchmarks include this.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "engine/catalogue/everything.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/framework/framework.h"
#include "engine/framework/instance.h"
#include "engine/indexes/collation.h"
#include "kernel/text/text.h"

namespace catalogue {

// Calls visit(address) for each address of the data, with the members of runs one by one. Groups
// and localities that only have a delivery id are none, nor are the entries of suppression sets.
template <typename Visit>
[[nodiscard]] KXStatus ForEachAddress(LL2Search& data, Visit visit) {
  using namespace datafiles;
  LL2ScanRequest scan{.search = &data, .kind = ScanKind::kAddresses};
  scan.callback = [&](const LL2ScanHit& hit) {
    const LL2Object& deepest = hit.data->objects.front();
    const LL2Level& level = deepest.levels.front();
    const uint16_t holder = deepest.type == kPlaceholder ? hit.data->objects[1].type : deepest.type;
    const bool is_only_id = deepest.type == kPlaceholder && holder != kPremise &&
                            holder != kRange && holder != kOrganisation && holder != kPoBox;
    if (is_only_id || (level.wAdsFlags & kLevelSuppressed) != 0) return 0;
    const LL2Range* run = deepest.type == kRange ? &level.range : nullptr;
    for (uint32_t member = 0; member < (run != nullptr ? std::max(run->dwCount, 1u) : 1);
         ++member) {
      LL2Data address = *hit.data;
      if (run != nullptr) ChooseMember(address.objects.front().levels.front().range, member);
      visit(WithChosenMembers(address));
    }
    return 0;
  };
  return LL2Dispatch(scan);
}

class TypedownOperator {
 public:
  // The instance has its data map and the typedown engine.
  explicit TypedownOperator(UFInstance* instance) : instance_(instance) {}

  // The names by which an address can be begun: its postcode and its places.
  static std::vector<std::string> Beginnings(const LL2Data& address) {
    std::vector<std::string> names;
    for (const auto& [code, text] : ElementsOf(address)) {
      const auto [object, level, tag] = code;
      const bool is_key =
          object == datafiles::kPlace || (object == datafiles::kPostcode && level == 0);
      if (is_key && tag == 0) names.push_back(text);
    }
    return names;
  }

  static std::string Describe(const LL2Data& address) {
    std::string line;
    for (const auto& [code, text] : ElementsOf(address)) line += text + "; ";
    return line;
  }

  bool Reaches(const LL2Data& address, const std::string& beginning) {
    wanted_ = ElementsOf(address);
    texts_ = {""};
    for (const uint16_t object : {datafiles::kStreet, datafiles::kPoBox, datafiles::kPremise,
                                  datafiles::kOrganisation, datafiles::kName}) {
      for (const auto& [code, text] : wanted_) {
        if (std::get<0>(code) == object) texts_.push_back(text);
      }
    }
    log_.clear();
    const UFSearch begin{instance_, framework::search_flag::kInformationEntries};
    return UFDispatch(begin) == 0 && TriesList(beginning, 0);
  }

  // The lists that the last attempt has seen.
  const std::string& Log() const { return log_; }

 private:
  using Elements = std::map<std::tuple<uint16_t, uint16_t, uint16_t>, std::string>;
  static constexpr int kMostSteps = 8;

  static Elements ElementsOf(const LL2Data& address) {
    using namespace datafiles;
    Elements elements;
    for (const LL2Object& object : address.objects) {
      if (object.type == kCountry || object.type > kName) continue;
      for (const LL2Level& level : object.levels) {
        for (const LL2Tag& tag : level.tags) {
          std::string text(FirstName(tag.sTagData));
          std::ranges::replace(text, kNextItem, ' ');
          text = kernel::Trim(text);
          // A person who is listed under several titles is one entry, with the latest of them.
          const bool is_title_or_date = object.type == kName && tag.number >= 2;
          if (!text.empty() && !is_title_or_date)
            elements[{object.type, level.number, tag.number}] = text;
        }
      }
    }
    return elements;
  }

  // None for an entry that is no address.
  std::optional<Elements> ElementsAt(int32_t entry, bool final) const {
    UFFinalAddress found{instance_, entry, final};
    if (UFDispatch(found) != 0 || found.address == nullptr) return std::nullopt;
    return ElementsOf(datafiles::WithChosenMembers(found.address->data));
  }

  // Entries may stand for several places and postcodes, so these say nothing against one, and for
  // streets whose names differ only in case or accents.
  bool LooksRight(int32_t entry) const {
    const Elements shown = ElementsAt(entry, false).value_or(Elements());
    return std::ranges::all_of(shown, [&](const auto& element) {
      const uint16_t object = std::get<0>(element.first);
      const auto wanted = wanted_.find(element.first);
      return object == datafiles::kPlace || object == datafiles::kPostcode ||
             (wanted != wanted_.end() && indexes::CompareKeys(wanted->second, element.second) == 0);
    });
  }

  std::vector<UFGetItem> Type(const std::string& text) {
    std::vector<UFGetItem> items;
    UFGetResultCount count{instance_};
    const KXStatus typed = UFDispatch(UFRefine{instance_, text}), counted = UFDispatch(count);
    if (typed != 0 || counted != 0) log_ += kernel::Format("(statuses %d, %d)\n", typed, counted);
    for (int32_t i = 0; i < static_cast<int32_t>(count.held); ++i) {
      if (UFDispatch(items.emplace_back(UFGetItem{instance_, i})) != 0) items.pop_back();
    }
    return items;
  }

  bool TriesList(const std::string& text, int steps) {
    using namespace framework::entry;
    const std::vector<UFGetItem> items = Type(text);
    log_ += std::string(2 * static_cast<size_t>(steps), ' ') + '"' + text + "\":";
    for (const UFGetItem& item : items)
      log_ += kernel::Format(" %s [%x] |", item.text.c_str(), item.flags);
    log_ += '\n';

    for (const UFGetItem& item : items) {
      if ((item.flags & (kCantSelect | kErrorMessage | kInformational)) != 0) continue;
      const bool is_place = steps == 0 && (item.flags & kBottom) == 0;
      if (is_place ? TIXCollateCompare(text, item.text) != 0 : !LooksRight(item.entry)) continue;
      if ((item.flags & kBottom) != 0) {
        if (ElementsAt(item.entry, true) == wanted_) return true;
      } else if (TriesStep(item.entry, steps + 1)) {
        return true;
      } else if (Type(text).size() != items.size()) {
        log_ += "(the list is another one after the step out)\n";
        return false;
      }
    }
    return false;
  }

  bool TriesStep(int32_t entry, int steps) {
    if (steps > kMostSteps) return false;
    if (const KXStatus status = UFDispatch(UFStepIn{instance_, entry}); status != 0) {
      log_ += kernel::Format("(step in: %d)\n", status);
      return false;
    }
    UFGetResultCount count{instance_};
    (void)UFDispatch(count);
    // A "*" asks for all matches, as the last resort.
    auto tries = [&](const std::string& text) { return TriesList(text, steps); };
    auto tries_all = [&](const std::string& text) { return TriesList(text + "*", steps); };
    if (std::ranges::any_of(texts_, tries) || std::ranges::any_of(texts_, tries_all)) return true;
    if (const KXStatus status = UFDispatch(UFStepOut{instance_}); status != 0) {
      log_ += kernel::Format("(step out: %d)\n", status);
    }
    (void)UFDispatch(count);
    return false;
  }

  UFInstance* const instance_;
  Elements wanted_;
  std::vector<std::string> texts_;  // the parts of the address, from the street down
  std::string log_;
};

// An instance in this process with the typedown engine on a data map, and that map's data opened
// once more for whoever wants to know what they hold.
struct TypedownSession {
  [[nodiscard]] KXStatus Open(const std::string& map) {
    UFCreateInstance create{.catalogue = &Everything()};
    RETURN_IF_ERROR(UFDispatch(create));
    instance = std::move(create.instance);
    UFSelectCountry select{instance.get(), map};
    RETURN_IF_ERROR(UFDispatch(select));
    RETURN_IF_ERROR(UFDispatch(UFSetEngine{instance.get(), framework::kTypedownEngine}));
    const HKDataMap_t& sets = *select.country.data_map;
    RETURN_IF_ERROR(
        LL2Search::Open(sets.base->file.c_str(), sets.base->directory.c_str(), nullptr, &data));
    for (const HKHDataSet* set : sets.additional) {
      RETURN_IF_ERROR(data->AddSet(set->file.c_str(), set->directory.c_str()));
    }
    return 0;
  }

  framework::OwnedInstance instance;
  std::unique_ptr<LL2Search> data;
};

}  // namespace catalogue
