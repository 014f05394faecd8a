// What the operations on pick lists need to know of their search. It only refers to what the
// instance owns and is made anew for each operation. None of them talks to a server.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/framework/picklist/pick_list.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/picklist_record.h"

struct FMTInstance;
struct FMTLayoutSpec;
struct KXLocale;

namespace framework {

struct ListContext {
  std::span<const uint16_t> SortOrder() const {
    return sort_order.empty() ? std::span(settings->sortOrder) : sort_order;
  }

  // Whether the list shows what typedown has found, and not what lies below that.
  bool IsTypedownsOwn(const UFPicklist& list) const {
    return typedown && base != nullptr && IsPartOfBaseSearch(list, *base);
  }

  FMTInstance* formatter = nullptr;
  const settings::PickListRecord* settings = nullptr;
  const DDFBrenvikRecord* filters = nullptr;       // rewrite what people shorten
  const settings::Habits* habits = nullptr;        // of the country
  const FMTLayoutSpec* picklist_layout = nullptr;  // "Picklist", or for Sagora its layout
  const FMTLayoutSpec* partial_layout = nullptr;   // its order of items ranks the matches
  const KXLocale* locale = nullptr;                // none: without case and accents
  std::string_view code = {};                      // the first three letters of the map's name

  bool typedown = false;            // the engine
  bool verification = false;        // likewise
  bool with_organisations = false;  // typedown in the mode that lists them among the streets
  uint32_t search_flags = 0;
  bool expand_ranges = false;
  bool premise_under_unexpandable_range = false;
  bool groups_names = false;  // the data map has additional sets

  std::span<const uint16_t> sort_order = {};  // objects; none: the data set's own order
  std::span<const std::string> po_box_types = {};
  std::span<const uint16_t> preferred_po_box_types = {};
  std::string_view unmatched_text_format = {};
  const UFPicklist* base = nullptr;  // the first list of the search
};

}  // namespace framework
