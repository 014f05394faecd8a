// Input that is asked for field by field. The store holds the fields that an engine has, with the
// values typed into them; the view says which of them a prompt shows, and in which order. A field
// may hold several values, told apart by an index: "Town#2".
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

struct UFPromptStoreGroup {
  std::string name = {}, text = {};
  uint32_t value_mask = 0;  // of all its fields
};

struct UFPromptStoreField {
  // Every store has these two: for values at positions beyond the view, and for the caller's use.
  static constexpr uint32_t kSurplusId = 0xFFFE, kSpareId = 0xFFFD;
  // Bits of `flags`.
  static constexpr uint32_t kValidateEmpty = 0x2, kReadOnly = 0x4, kManyValues = 0x40,
                            kTelephone = 0x20000000, kNumeric = 0x40000000, kDate = 0x80000000;

  uint32_t id = 0;
  std::string prompt = {}, description = {};
  std::string tag = {};  // its name
  std::string initial_value = {}, example = {};
  uint32_t flags = 0;
  uint32_t suggested_length = 0;
  std::string group = {};  // of no effect unless the store has one of this name
  // In place of the validation by type; it may rewrite the value.
  std::function<KXStatus(std::string& value)> validate = {};

  // A bit for each index that the view shows, and for each that was given a value.
  uint32_t view_mask = 0, value_mask = 0;
  std::map<uint32_t, std::string> values = {};
};

struct UFPromptStore {
  std::deque<UFPromptStoreField> fields;
  std::vector<UFPromptStoreGroup> groups;
};

struct UFPromptViewField {
  std::string tag = {};  // of its field in the store
  // Empty: those of the field and of its group.
  std::string prompt = {}, example = {}, group_text = {};
  uint32_t value_index = 0;
};

namespace framework {

// Names one value: by the first of the three that is given.
struct PromptPlace {
  std::optional<uint32_t> position = {};  // in the view
  std::optional<uint32_t> id = {};
  std::string_view tag = {};
};

// A field as the view shows it.
struct PromptFieldInformation {
  uint32_t id = 0;
  std::string prompt, description, tag, initial_value, example, group_text;
  uint32_t suggested_length = 0, flags = 0, value_index = 0;
};

// Checks a date, a number or a British telephone number, as the flags say, and writes it in its
// usual form. -4344 leaves the value as it was.
[[nodiscard]] KXStatus ValidatePromptValue(uint32_t flags, std::string& value);

}  // namespace framework

// A plain value: a copy is a clone with all its values.
struct UFPromptView {
  // A name, an id, or a tag and index that are there already are passed over.
  void AddGroup(std::string name, std::string text);
  [[nodiscard]] KXStatus AddStoreField(UFPromptStoreField field);
  [[nodiscard]] KXStatus AddViewField(UFPromptViewField field);

  [[nodiscard]] KXStatus SetValue(const framework::PromptPlace& place, std::string value);
  // Null without a value.
  const std::string* Value(uint32_t id, uint32_t index = 0) const;
  // Values that the view shows stay as empty texts.
  void ClearValues();

  [[nodiscard]] KXStatus Describe(const framework::PromptPlace& place,
                                  framework::PromptFieldInformation* information) const;
  // Null for none.
  const UFPromptStoreField* FindField(uint32_t id) const;
  const UFPromptStoreGroup* FindGroup(std::string_view name) const;

  std::vector<UFPromptViewField> fields;
  UFPromptStore store;
  uint32_t signature = 0;  // by which the framework knows whether it still serves
};

// An empty view, whose store has the two special fields.
std::unique_ptr<UFPromptView> UFPromptViewCreate();

uint32_t UFPromptSignature(std::string_view code, uint16_t day, uint16_t month, uint32_t engine,
                           uint32_t word, uint32_t mode, uint32_t seed = 0);
