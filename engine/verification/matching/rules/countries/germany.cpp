// The rules of Germany.
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/rules/countries/by_postcode.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/results/element_flags.h"

namespace matching {
namespace {

// Works from the right and stops at the first word that has two letters, so a house number such as
// "5" or "5 a" goes. Without a blank there is nothing to cut, and a text of one word comes back
// whole.
std::string_view SLGTextDropTrailingShortWords(std::string_view text) {
  for (size_t blank; (blank = text.rfind(' ')) != std::string_view::npos;) {
    if (SLGTextHasTwoLetters(text.substr(blank))) break;
    text = text.substr(0, blank);
  }
  return text;
}

// "Haupt" of "An der Hauptstrasse 5".
std::string SLGCountryDEUCleanTerm(const SLGInstance& instance, std::string_view text) {
  std::string name =
      SLGTextRemoveListedWords(SLGTextDropTrailingShortWords(text), instance.Settings().StreetPrep);
  // The descriptor is looked for at the end of the name, so the trailing number has to be gone by
  // now. Position 0 stands for no descriptor and also for a name that is nothing else; both keep
  // the whole name, or a street called just "Strasse" would become empty.
  const size_t descriptor =
      SLGWordListMatchSuffix(instance.tables.shared->streetDesc.plain, name).value_or(0);
  if (descriptor == 0) return name;

  name.resize(descriptor);
  // Takes off what joined the two parts: "Haupt-" loses its hyphen and "Lange " its blank.
  name.resize(name.back() == '-' ? descriptor - 1 : name.find_last_not_of(' ') + 1);
  return name;
}

const FlagRule kGermany[] = {{ElementFlags::Deu::kHasOtherTown, FlagTest::kHeld, {"L22"_element}}};

}  // namespace

constinit const CountryRules kRulesOfGermany = {
    .CleanTerm = [](const SLGInstance& instance,
                    std::string& term) { term = SLGCountryDEUCleanTerm(instance, term); },
    .Choose = [](Contest& contest) { CompareByPostcode(contest, true); },
    .ElementFlagRules = []() -> std::span<const FlagRule> { return kGermany; },
};

}  // namespace matching
