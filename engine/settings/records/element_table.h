// The elements that a data set has: objects, their levels, their tags and the sub-items of these,
// with the names that people see.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "kernel/element_code.h"
#include "kernel/types.h"

struct DDFElementTable {
  // Flags of a tag. The highest byte is free for extra data items.
  static constexpr uint32_t kBoxTypeNotOffered = 0x10;
  static constexpr uint32_t kHasSubmitted = 0x80;  // the element as submitted can be asked for too
  static constexpr uint32_t kRepeated = 0x400;  // this tag and those behind it repeat one element
  static constexpr uint32_t kNotAvailable = 0x1000;  // an extra data set that is not installed
  static constexpr uint32_t kNotFirst = 0x4000;      // added by DDFGetTagName

  struct SubItem {
    std::string name;
    char separator = ' ';  // written in front of the sub-item; 0 for none
  };
  struct Tag {
    bool defined = true;  // valid for the data map
    std::string name;
    uint32_t flags = 0;
    std::string fullName, formatPicture, groupText;  // of extra data items
    std::vector<SubItem> subItems;
  };
  struct Level {
    bool defined = true;
    std::string description;
    std::vector<Tag> tags;
  };
  struct ObjectRow {
    bool defined = false;
    uint16_t type = 0;
    std::vector<Level> levels;
  };

  // By object. The row of extra data items is empty: formatting fills it in its own copy.
  std::array<ObjectRow, kObjectLetters.size()> objects;
};

uint16_t DDFLevelCount(const DDFElementTable& table, uint16_t object);
// Without the open end of a repeated element.
uint16_t DDFTagCount(const DDFElementTable& table, uint16_t object, uint16_t level);
uint16_t DDFSubItemCount(const DDFElementTable& table, const DDFElementCode& element);

struct DDFElementPlace {
  const DDFElementTable::ObjectRow* object = nullptr;
  const DDFElementTable::Level* level = nullptr;
  const DDFElementTable::Tag* tag = nullptr;
};
// Whether every part of the code that is not kAnyElement exists and is valid; *place is what was
// found.
bool DDFLocateElement(const DDFElementTable& table, const DDFElementCode& element,
                      DDFElementPlace* place = nullptr);

// -4785 when the table has no such element.
[[nodiscard]] KXStatus DDFGetTagName(const DDFElementTable& table, const DDFElementCode& element,
                                     std::string* name, uint32_t* flags = nullptr);
[[nodiscard]] KXStatus DDFGetSubItemName(const DDFElementTable& table,
                                         const DDFElementCode& element, std::string* name);
// The name as people see it, "Street (Type)", and the code, "S112". With kAnyElement as tag the
// repeated element of the level as a whole.
[[nodiscard]] KXStatus DDFDescribeElement(const DDFElementTable& table,
                                          const DDFElementCode& element, std::string* code,
                                          std::string* name);
