/*
 * Turns one cell of a neighbouring column into hints in the address that the caller passes in.
 * ReadRemark overwrites the doubt, the place elsewhere or the told country when the cell speaks of
 * them, and collects what is left as a remark. ReadOwner decides who owns the house. Both may run
 * for several cells of one address: remarks add up and the person and firm flags stay once set,
 * while the owner is judged again with each name.
 */
#include "tools/lldbuild/list/unused_fields.h"

#include <algorithm>
#include <string>

#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

void ReadRemark(std::string_view cell, const CountryWords& words, ListedAddress& address) {
  std::string_view kind = cell;  // "TEST ACCOUNT", but not "Test Valley"
  // TakeWord comes first because it leaves the words behind "test" in kind, which the other
  // conditions look at. "TEST" alone leaves nothing and counts too.
  const bool is_trial = kernel::EqualNoCase(kernel::TakeWord(kind), "test") &&
                        (kind.empty() || kernel::EqualNoCase(kind, "test") ||
                         words.Has(settings::WordKind::kRemark, kind));
  if (is_trial) address.doubt = std::string(cell).append(" is no customer");
  if (words.IsHouseInStreet(cell)) address.elsewhere = cell;
  if (words.NamesCountryWithSet(cell.substr(0, cell.find(',')))) address.told_country = cell;
  if (words.Country().HasOtherDiallingCode(cell)) {
    address.told_country = "the country of " + std::string(cell);
  }
  const std::string_view last = kernel::LastWord(cell);
  const std::string_view before = kernel::Trim(cell.substr(0, cell.size() - last.size()));
  const std::string_view ordered = WithoutLastWord(before);
  // "order now 12" gives the last word "12", "now" before it and "order" as the rest. Without such
  // a rest, or with a comma behind it, the cell stays a remark.
  const bool is_count =  // "order now 12", but "now 12" and "no. changed, now 12"
      kernel::IsDigit(last[0]) && words.Has(settings::WordKind::kNow, kernel::LastWord(before)) &&
      !ordered.empty() && !ordered.ends_with(',');
  // TakeContact works on a copy, as the contact is looked up in the whole cell afterwards.
  std::string rest(cell);
  const std::string contact = TakeContact(rest, words, [](auto) { return false; });
  // Without the numbers of "01234 567890 or 07700 900123", and "or" before one
  std::string_view note = contact.empty() ? cell : kernel::Trim(cell.substr(0, cell.find(contact)));
  // An "or" at the end stays when no contact was cut off behind it.
  const bool has_choice =
      note.size() < cell.size() && words.Has(settings::WordKind::kOr, kernel::LastWord(note));
  if (has_choice) note = WithoutLastWord(note);
  // A cell that begins with its contact adds an empty remark.
  if (!is_count) address.remarks.emplace_back(note);
}

void ReadOwner(std::string_view cell, const CountryWords& words, ListedAddress& address) {
  // "Mill Hall - key at no. 4"
  const size_t end = std::min({cell.find(" - "), cell.find_first_of("(,;"), cell.size()});
  // Marks that are missing give npos, so the smallest value is the first mark or the end of the
  // cell. The example gives 9 and thus "Mill Hall".
  const std::string_view name = kernel::Trim(cell.substr(0, end));
  if (!kernel::HasLetter(name)) return;
  address.is_persons |= words.BeginsLikePerson(name);
  address.is_firms |= words.NamesFirm(name);
  const bool is_remark = kernel::Upper(name) != name && words.Country().IsRemark(name, "");
  const bool may_be_firm = words.MayNameFirm(name) && !words.Streets().HasType(name) &&
                           !kernel::HasDigit(name) && !is_remark;
  // A firm or a thing replaces whatever owner was there. Any other name leaves a known firm alone,
  // but sets or clears an owner that is none.
  if ((words.NamesFirm(name) && !is_remark) || words.NamesThing(name)) {
    address.owner = name;
  } else if (!words.NamesFirm(address.owner)) {
    address.owner = may_be_firm ? name : std::string_view();
  }
}

}  // namespace lldbuild
