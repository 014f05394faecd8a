#include "engine/typing/typedown/names.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/address_questions.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace typedown {
namespace {

using namespace datafiles;

constexpr uint8_t kNoName = 0xFF;  // in an item word

// Official names go first, then alternatives, then the other forms of both.
int RankOf(const NameMatch& match) { return match.is_other_form ? 2 : match.is_alternative; }

}  // namespace

bool Fits(std::string_view text, std::string_view name, bool exact) {
  bool is_whole = false;
  return TIXCollateCompare(text, name, &is_whole) == 0 && (is_whole || !exact);
}

std::optional<NameMatch> TIGMatchAlias(LL2Level& level, std::string_view text, bool exact,
                                       uint16_t language) {
  std::optional<NameMatch> best;
  for (const LL2Tag& tag : level.tags) {
    const std::string_view all = tag.sTagData;
    NameMatch match{tag.number, 0, false, false, !FirstName(all).empty(), {}, all};
    AnyName(all, [&](std::string_view name) {
      match.name = name;
      if (name.data() != all.data()) {
        ++match.number;
        match.is_other_form = name.data()[-1] == kNextName;
        if (!match.is_other_form) match.group = {name.begin(), all.end()};
        match.is_alternative |= !match.is_other_form;
      }
      const bool may_be_best = !name.empty() && (!best || RankOf(match) < RankOf(*best));
      const bool fits =
          may_be_best &&
          (Fits(text, name, exact) ||
           (kernel::HasAccents(name) && Fits(text, kernel::Fold(0, language, name), exact)));
      if (fits) best = match;
      return best && RankOf(*best) == 0;
    });
  }
  if (best) level.FindTag(best->tag)->wMatchNum = best->number;
  return best;
}

std::string ShownName(std::string_view text) {
  std::string shown = framework::DisplayCopy(FirstName(text));
  kernel::CollapseBlanks(shown);
  if (shown.ends_with(' ')) shown.pop_back();
  kernel::CutAt(shown, kLongestKey);
  return shown;
}

std::string NameOfKey(const LL2Object& object, std::string_view key, std::string_view typed,
                      uint16_t language) {
  std::string found;
  const LL2Level* found_in = nullptr;
  for (const LL2Level& level : object.levels) {
    for (const LL2Tag& tag : level.tags) {
      if (found == key) break;
      AnyName(tag.sTagData, [&](std::string_view own) {
        std::string name = ShownName(own);
        const bool ends_in_key =
            name.ends_with(key) || kernel::Fold(0, language, name).ends_with(key);
        if (name == key || (ends_in_key && found.empty())) {
          found = std::move(name);
          found_in = &level;
        }
        return found == key;
      });
    }
  }
  if (found_in == nullptr) return std::string(key);
  std::string official = ShownName(found_in->tags.front().sTagData);
  return !official.empty() && Fits(typed, official, false) ? official : found;
}

uint32_t ItemWord(const LL2Data& data, const std::optional<NameMatch>& match) {
  const LL2Object& object = data.objects.front();
  auto byte = [](uint16_t number) { return uint32_t{std::min<uint16_t>(number, kNoName)}; };
  return byte(object.type) << 24 | byte(object.levels.front().number) << 16 |
         (match ? byte(match->tag) << 8 | byte(match->number) : kNoName);
}

void ApplyItemWords(LL2Data& data, std::span<const EntryObject> objects) {
  for (const auto& [position, word, text] : objects) {
    auto byte = [item = word](int number) { return static_cast<uint8_t>(item >> 8 * number); };
    LL2Level* level = data.FindLevel(byte(3), byte(2));
    LL2Tag* tag = level != nullptr && level->dwPos == position ? level->FindTag(byte(1)) : nullptr;
    if (tag == nullptr || byte(0) == kNoName) continue;
    tag->wMatchNum = byte(0);
    return;
  }
}

// In Singapore, where all is one town, a postcode is told by its street.
ParentTable::ParentTable(const TIGInitRequest& settings)
    : parent_type_(settings.data_set.starts_with("SG") ? kStreet : kPlace) {
  if (parent_type_ == kStreet) return;
  for (const uint16_t level : settings.no_show_levels) {
    if (level < slots_.size()) slots_[level].state = State::kHidden;
  }
}

void ParentTable::Add(const LL2Data& data) {
  const LL2Object* parents = data.FindObject(parent_type_);
  if (parents == nullptr) return;
  uint32_t first_detail = kNoPosition;
  for (const LL2Object& object : data.objects) {
    if (object.type == kPostcode || object.type == kPlace || object.type == kCountry) continue;
    first_detail = std::min(first_detail, object.levels.front().dwPos);
  }

  for (const LL2Level& level : parents->levels) {
    if (level.number >= slots_.size() || level.tags.empty()) continue;
    Slot& slot = slots_[level.number];
    std::string name = ShownName(level.tags.front().sTagData);
    if (slot.state == State::kEmpty) {
      slot = {State::kSet, level.dwPos < first_detail ? level.dwPos : 0, std::move(name)};
    } else if (slot.state == State::kSet && slot.name != name) {
      slot.state = State::kConflicting;
    }
  }
}

uint32_t ParentTable::AppendTo(std::string& text) const {
  uint32_t position = 0;
  auto slot = std::ranges::find(slots_, State::kConflicting, &Slot::state);
  while (slot != slots_.begin()) {
    if ((--slot)->state != State::kSet) continue;
    if (text.find(slot->name) == std::string::npos) text.append(", ").append(slot->name);
    if (position == 0) position = slot->position;
  }
  text.resize(std::min(text.size(), kLongestKey));
  return position;
}

}  // namespace typedown
