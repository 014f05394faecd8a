/*
 * Carries a match through references and postcode text, then the lines and the unused input, and
 * last the judgement of the country. The order matters because later steps read what earlier ones
 * left in the match. A pick list skips references and formatting but still gets its postcode and
 * its unused input. Where the input lines are kept, the whole making of the address is skipped and
 * only the judgement follows.
 */
#include "engine/verification/client/search/results/final_address.h"

#include "engine/format/layouts/layout.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/results/comparison.h"
#include "engine/verification/client/search/results/extra_data.h"
#include "engine/verification/client/search/results/formatting.h"
#include "engine/verification/client/search/results/unused_input.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;

void EditRecord(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (settings.CapitaliseUnused) {
    for (protocol::UnusedItem& item : match.unused) item.text = kernel::Upper(item.text);
  }
  if (!settings.Traits().leftovers_are_classified) SLCJoinUnusedComponents(instance.Block(), match);
  StepsOf(settings.kind).edit_record(instance, match);
}

KXStatus MakeAddressOfData(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  ListWordsAmidPostcode(instance.Block(), match);
  // Copied before EditRecord, which may capitalise and join the unused items. ListWhatIsNotShown
  // gets them in their earlier state.
  std::vector<protocol::UnusedItem> typed = match.joined;
  typed.insert(typed.end(), match.unused.begin(), match.unused.end());
  EditRecord(instance, match);
  if (!instance.search.list_mode) {
    RETURN_IF_ERROR(FormatMatch(instance, match));
    if (!settings.verification || !instance.request.no_unused_input) {
      // Comes after FormatMatch, which creates the lines anew and would discard anything put there
      // before.
      SLCRetainUnusedInput(settings, *instance.layout, instance.Block(), match);
    }
  }
  SLCAddUnusedPremiseSuffixes(instance.request.masks, match);
  AddSetAsideTokens(instance.Block(), instance.request.tokens, match);
  ListWhatIsNotShown(instance.Block(), typed, match);
  SLCDropUsedComponents(instance.request.masks, match);
  return 0;
}

}  // namespace

KXStatus SLCFinishMatch(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (settings.search_mode != SearchMode::kNone) {
    // Must precede the formatting, which copies these references and needs at least one.
    if (!instance.search.list_mode) SLCBuildAddenzaReferences(instance, match);
    SLCSetMatchPostcodeText(settings.kind, match);
  }
  if (!KeepsInputLines(settings)) RETURN_IF_ERROR(MakeAddressOfData(instance, match));
  // Not reached if the formatting fails, so such a match remains without a judgement.
  StepsOf(settings.kind).judge(instance, match);
  return 0;
}

}  // namespace search_client
