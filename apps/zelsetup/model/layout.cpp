// A layout as a whole. How its members are read and written is in layout_reader.cpp and
// layout_writer.cpp.
#include "apps/zelsetup/model/layout.h"

#include <algorithm>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/texts.h"
#include "kernel/text/text.h"

// The layout keeps a plain pointer to its map, which must therefore outlive it.
KXLayout::KXLayout(KXDataMap& its_owner, const std::string& its_name, int32_t variation)
    : owner(&its_owner),
      name(kernel::EqualNoCase(its_name, zelsetup::kDefaultSection)
               ? gui::Text(text::kDefaultLayoutName)
               : its_name),
      variation_index(variation) {}

bool KXLayout::IsDefault() const { return zelsetup::IsDefaultLayoutName(name); }

std::string KXLayout::SectionName() const { return zelsetup::SectionOf(name); }

KXStatus KXLayout::RestoreDefaults(CCfgConfiguration& model) {
  // Works on a copy, so a read that fails halfway leaves this layout untouched.
  KXLayout restored = *this;
  const zelsetup::ReadSource before = model.SetReadSource(zelsetup::ReadSource::kDataSetDefaults);
  const KXStatus status = restored.ReadSection(model);
  // The read source is state of the model, and is put back before the status is looked at so that
  // a failure does not leave later reads on the defaults.
  model.SetReadSource(before);
  if (status != 0) return status;
  restored.comment = comment;
  *this = std::move(restored);
  return 0;
}

bool KXLayout::IsSameAs(const KXLayout& other) const {
  return name == other.name && Contents() == other.Contents();
}

KXStatus KXLayout::Rename(CCfgConfiguration& model, const std::string& new_name) {
  // The name follows only after success, because SectionName derives the section from it.
  RETURN_IF_ERROR(model.RenameLayoutSection(name, new_name, owner->Name()));
  name = new_name;
  return 0;
}

KXStatus KXLayout::CopyTo(CCfgConfiguration& model, const std::string& new_name) const {
  return model.CopyLayoutSection(name, new_name, owner->Name());
}

void KXLayout::InsertAddressLine(KXAddrLine line, int index) {
  // Widened before the addition, so the largest int does not overflow. With three lines, -5 gives
  // place 0, 0 gives 1 and 9 gives 3.
  const ptrdiff_t place = std::clamp<ptrdiff_t>(index + ptrdiff_t{1}, 0, std::ssize(address_lines));
  address_lines.insert(address_lines.begin() + place, std::move(line));
}

std::string KXLayout::CodesWith(uint32_t flag) const {
  std::string codes;
  // Codes without an element in the catalogue come last, so they are not lost from the value.
  for (const KXAddrElemPList* list : {&elements, &foreign_codes_}) {
    for (const KXAddrElem& element : *list) {
      if (element.flags & flag) codes.append(codes.empty() ? "" : " ").append(element.code);
    }
  }
  return codes;
}
