#include "engine/framework/base/prompt_set.h"

#include <algorithm>
#include <charconv>

#include "engine/framework/base/messages.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr uint32_t kValueIndexes = 32;

// The first of a list whose member equals the value; null for none.
template <typename List, typename Value, typename Member>
auto* FindBy(List& list, const Value& value, Member member) {
  const auto found = std::ranges::find(list, value, member);
  return found != list.end() ? &*found : nullptr;
}

uint32_t BitOfValue(uint32_t index) { return index < kValueIndexes ? 1U << index : 0; }
const char* OrNullText(const std::string& text, const char* none) {
  return text.empty() ? none : text.c_str();
}

struct PromptSlot {
  const UFPromptStoreField* field = nullptr;
  const UFPromptViewField* shown = nullptr;
  uint32_t index = 0;
};

// "Town#2"
KXStatus FindIndexedTag(const UFPromptView& view, std::string_view tag, PromptSlot* slot) {
  const size_t mark = tag.find('#');
  if (mark == std::string_view::npos) return 0;
  const std::string number(tag.substr(mark + 1));
  const bool is_index =
      std::from_chars(number.data(), number.data() + number.size(), slot->index).ec == std::errc();
  if (!is_index || slot->index >= kValueIndexes)
    return KXReportError(kUnknownPromptSpecifier, number);
  slot->field = FindBy(view.store.fields, tag.substr(0, mark), &UFPromptStoreField::tag);
  const bool refused = slot->field != nullptr && slot->index != 0 &&
                       (slot->field->flags & UFPromptStoreField::kManyValues) == 0;
  return refused ? KXReportError(kUnknownPromptSpecifier, number) : 0;
}

// The slot's field stays null when there is none.
KXStatus FindSlot(const UFPromptView& view, const PromptPlace& place, PromptSlot* slot) {
  if (place.position && *place.position >= view.fields.size()) {
    *slot = {view.FindField(UFPromptStoreField::kSurplusId), nullptr, *place.position};
    return 0;
  }
  if (!place.position && place.id == UFPromptStoreField::kSpareId) {
    slot->field = view.FindField(*place.id);
    return 0;
  }
  for (size_t i = 0; i < view.fields.size(); ++i) {
    const UFPromptViewField& shown = view.fields[i];
    const auto* field = FindBy(view.store.fields, shown.tag, &UFPromptStoreField::tag);
    const bool meant = place.position ? i == *place.position
                       : place.id     ? field->id == *place.id
                                      : shown.tag == place.tag;
    if (!meant) continue;
    *slot = {field, &shown, shown.value_index};
    return 0;
  }
  return place.id ? 0 : FindIndexedTag(view, place.tag, slot);
}

KXStatus ValidateFor(const UFPromptStoreField& field, std::string& value) {
  return field.validate ? field.validate(value) : ValidatePromptValue(field.flags, value);
}

}  // namespace
}  // namespace framework

void UFPromptView::AddGroup(std::string name, std::string text) {
  if (FindGroup(name) == nullptr) store.groups.push_back({std::move(name), std::move(text)});
}

KXStatus UFPromptView::AddStoreField(UFPromptStoreField field) {
  using namespace framework;
  if (FindField(field.id) != nullptr) return 0;
  if (!field.initial_value.empty() && ValidateFor(field, field.initial_value) != 0) {
    return KXReportError(kPromptSetNotCreated,
                         kernel::Format("Adding store field (%s) to prompt set : %s",
                                        OrNullText(field.tag, "<Null tag>"),
                                        OrNullText(field.prompt, "<Null prompt>")));
  }
  store.fields.push_back(std::move(field));
  return 0;
}

KXStatus UFPromptView::AddViewField(UFPromptViewField field) {
  using namespace framework;
  UFPromptStoreField* stored = FindBy(store.fields, field.tag, &UFPromptStoreField::tag);
  if (stored == nullptr || field.tag.empty()) {
    return KXReportError(kPromptSetNotCreated,
                         kernel::Format("Cannot locate store field (%s) for prompt view : %s",
                                        OrNullText(field.tag, "<Null tag>"),
                                        OrNullText(field.prompt, "<Null prompt>")));
  }
  const uint32_t bit = BitOfValue(field.value_index);
  if (bit == 0) return KXReportError(kUnknownPromptSpecifier, std::to_string(field.value_index));
  if ((stored->view_mask & bit) == 0) fields.push_back(std::move(field));
  stored->view_mask |= bit;
  return 0;
}

KXStatus UFPromptView::SetValue(const framework::PromptPlace& place, std::string value) {
  using namespace framework;
  PromptSlot slot;
  RETURN_IF_ERROR(FindSlot(*this, place, &slot));
  if (slot.field == nullptr)
    return KXReportError(kNoSuchItem, "Cannot locate field in prompt set get");
  if (value.empty() && slot.index != 0) return 0;
  UFPromptStoreField& field = *FindBy(store.fields, slot.field->id, &UFPromptStoreField::id);
  if ((field.flags & UFPromptStoreField::kReadOnly) != 0) {
    return KXReportError(kPromptFieldNotSet, "Input field is read-only");
  }
  if (!value.empty() || (field.flags & UFPromptStoreField::kValidateEmpty) != 0) {
    RETURN_IF_ERROR(ValidateFor(field, value));
  }

  field.values[slot.index] = std::move(value);
  if (field.id == UFPromptStoreField::kSurplusId) return 0;
  field.value_mask |= BitOfValue(slot.index);
  if (auto* group = FindBy(store.groups, field.group, &UFPromptStoreGroup::name)) {
    group->value_mask |= BitOfValue(slot.index);
  }
  return 0;
}

const std::string* UFPromptView::Value(uint32_t id, uint32_t index) const {
  const UFPromptStoreField* field = FindField(id);
  const bool given = field != nullptr && (field->value_mask & framework::BitOfValue(index)) != 0;
  return given ? &field->values.at(index) : nullptr;
}

void UFPromptView::ClearValues() {
  for (UFPromptStoreField& field : store.fields) {
    std::erase_if(field.values, [&](const auto& value) {
      return (field.view_mask & framework::BitOfValue(value.first)) == 0;
    });
    for (auto& [index, text] : field.values) text.clear();
    field.value_mask = 0;
  }
  for (UFPromptStoreGroup& group : store.groups) group.value_mask = 0;
}

KXStatus UFPromptView::Describe(const framework::PromptPlace& place,
                                framework::PromptFieldInformation* information) const {
  framework::PromptSlot slot;
  RETURN_IF_ERROR(framework::FindSlot(*this, place, &slot));
  if (slot.field == nullptr) {
    return KXReportError(kNoSuchItem, kernel::Format("Cannot locate field (%u) for prompt view",
                                                     place.id.value_or(0)));
  }
  const UFPromptStoreField& field = *slot.field;
  const UFPromptViewField shown = slot.shown != nullptr ? *slot.shown : UFPromptViewField();
  const UFPromptStoreGroup* group = FindGroup(field.group);
  const bool first = slot.index == 0;
  *information = {
      .id = field.id,
      .prompt = shown.prompt.empty() ? field.prompt : shown.prompt,
      .description = field.description,
      .tag = field.tag,
      .initial_value = first ? field.initial_value : "",
      .example = shown.example.empty() ? field.example : shown.example,
      .group_text = shown.group_text.empty() && group != nullptr ? group->text : shown.group_text,
      .suggested_length = field.suggested_length,
      .flags = first ? field.flags : field.flags & ~UFPromptStoreField::kValidateEmpty,
      .value_index = slot.index};
  return 0;
}

const UFPromptStoreField* UFPromptView::FindField(uint32_t id) const {
  return framework::FindBy(store.fields, id, &UFPromptStoreField::id);
}

const UFPromptStoreGroup* UFPromptView::FindGroup(std::string_view name) const {
  return framework::FindBy(store.groups, name, &UFPromptStoreGroup::name);
}

std::unique_ptr<UFPromptView> UFPromptViewCreate() {
  KXAllocating what("Prompt set new prompt view");
  auto view = std::make_unique<UFPromptView>();
  view->store.fields.push_back(
      {.id = UFPromptStoreField::kSurplusId, .flags = UFPromptStoreField::kManyValues});
  view->store.fields.push_back({.id = UFPromptStoreField::kSpareId});
  return view;
}

uint32_t UFPromptSignature(std::string_view code, uint16_t day, uint16_t month, uint32_t engine,
                           uint32_t word, uint32_t mode, uint32_t seed) {
  constexpr uint32_t kNoLetter = 255, kThreeBytes = 0xFFFFFF;
  uint32_t letters = 0;
  for (size_t i = 0; i < 3; ++i) {
    const bool letter = i < code.size() && code[i] >= 'A' && code[i] <= 'Z';
    letters = letters << 5 | (letter ? static_cast<uint32_t>(code[i] - 'A') : kNoLetter);
  }
  const uint32_t release = (month | uint32_t{day} << 12) << 16;
  const uint32_t use = (mode ^ ((word & kThreeBytes) ^ (engine & kThreeBytes) << 4) << 4) << 4;
  return letters << 17 ^ release ^ use ^ seed;
}
