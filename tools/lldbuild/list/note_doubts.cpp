#include "tools/lldbuild/list/note_doubts.h"

#include <algorithm>
#include <string>
#include <vector>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/other_house.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

namespace {

using settings::WordKind;

void DoubtLoss(const std::string& lost, const CountryWords& words, ListedAddress& address) {
  std::string_view behind = lost;
  const std::string_view first = kernel::TakeWord(behind);
  // "no 42" behind "14 Mill Road", and "no. 42" behind "Plot 7"
  const bool may_deny = kernel::IsDigit(kernel::CharAt(behind, 0)) &&
                        (kernel::EqualNoCase(first, "no") ||
                         (!address.plot.empty() && words.Has(WordKind::kNumber, first)));
  const bool may_correct =       // "no - Ashby" and "moet zijn Dassendam"
      HasOwnCapitals(behind) &&  // but "No Junk Mail"
      ((words.Has(WordKind::kNothing, first) && behind.starts_with('-')) ||
       words.Has(WordKind::kCorrected, first));
  if ((may_deny || may_correct) && address.doubt.empty()) {
    address.doubt = lost + " may be meant as well";
  }
  if (words.Has(WordKind::kFormer, lost)) address.doubt = "it is an old address";
}

void DoubtRemark(const std::string& remark, const CountryWords& words, ListedAddress& address) {
  const StreetNames& streets = words.Streets();
  const auto is_number = [&](std::string_view part) {
    part = kernel::Trim(part);
    return words.Has(WordKind::kNumber, kernel::TakeWord(part)) &&
           kernel::IsDigit(kernel::CharAt(part, 0)) && part.find(' ') == part.npos;
  };
  // "Unit 6 Mill Road | the brick units, no 11", but neither "key at no 11" nor "no 11 bus"
  const bool has_number =
      address.number.empty() && std::ranges::any_of(kernel::Split(remark, ','), is_number);
  if (has_number) address.doubt = remark + " may have its number";
  const bool may_be_street =  // "Mill Road | Ann Orr 14", but "long lane"
      streets.IsRoad(remark) && !kernel::HasDigit(remark) && HasOwnCapitals(remark) &&
      !address.street.empty() && !streets.HasType(address.street);
  if (may_be_street) address.doubt = remark + " may be its street";
}

}  // namespace

void DoubtNotes(const CountryWords& words, ListedAddress& address) {
  const std::string& village = address.locality;  // "14 Mill Road, Hopton | Ashby"
  const bool has_other_place = words.Country().village.empty() && !village.empty() &&
                               !words.NamesHouse(village) && !words.NamesFirm(village) &&
                               !words.Streets().IsEstate(village);
  if (has_other_place) address.doubt = "it may lie in " + village;
  std::vector<std::string> notes = address.remarks;
  std::vector<std::string> lost;  // "moved 2014 - 6 Barrington Gate" was taken for two notes
  for (const ListedAddress::Loss& loss : address.losses) {
    DoubtLoss(loss.text, words, address);
    notes.push_back(loss.text);
    if (kernel::HasLetter(loss.text)) lost.push_back(loss.text);
  }
  if (lost.size() > 1) notes.push_back(kernel::Join(lost, " - "));
  for (const std::string& remark : address.remarks) DoubtRemark(remark, words, address);
  const OwnHouse own = {address.number, address.street, address.town, address.postcode};
  for (const std::string& note : notes) {
    if (TellsOtherHouse(note, words, own)) {
      address.doubt = note + " may be meant as well";
    } else if (TellsNobodyIsThere(note, words)) {
      address.doubt = "nobody is there: " + note;
    }
  }
}

}  // namespace lldbuild
