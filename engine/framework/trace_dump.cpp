/*
 * Writes the state of one search instance as an HTML page, if the trace level asks for it.
 * TraceDump opens the page and hands it down by reference: DumpInstance writes the settings and
 * flags, then DumpLists writes the picklists and their entries, following the pointers that link
 * them. All of it only reads the instance, and output goes through the overloads of DumpPage or,
 * for element lists and tables, straight to the same file handle. The page is ended only after
 * both parts have been written.
 */
#include "engine/framework/trace_dump.h"

#include <atomic>
#include <bitset>

#include "engine/datafiles/records/dump.h"
#include "engine/framework/instance.h"
#include "kernel/logs/dump.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

// By bit, from the lowest.
constexpr const char* kEntryFlagNames[32] = {"tix_MATCHEDSTREET",
                                             "tix_MATCHEDORG",
                                             "tix_MATCHEDPOBOX",
                                             "tix_MATCHEDNAME",
                                             "tix_NOSTREET/DATASTORELEAF",
                                             "tix_NOORG",
                                             "tix_NOPOBOX",
                                             "tix_NONAME",
                                             "tix_HIDDENSTAGE1",
                                             "<Unknown>",
                                             "stl_ALTEREDDATA/ AUTOSTEPINPASTINCLDMATCHES",
                                             "stl_DONTFORMAT/ AUTOSTEPINPASTCLOSEMATCHES",
                                             "BOTTOM",
                                             "CANTSEARCH",
                                             "CANTSELECT",
                                             "FORCED",
                                             "RANGE",
                                             "EXPRANGE",
                                             "RESOLVEDRANGE",
                                             "ARTIFICIALRANGE",
                                             "ALIASMATCH",
                                             "POSTCODERECODE",
                                             "NOSTREET",
                                             "FINAL",
                                             "PERSON",
                                             "BORDERINGLOCALITY",
                                             "ADDRESSLEAF",
                                             "INCLUDESUSERDATA",
                                             "DUMMY",
                                             "DUMMYPOBOX",
                                             "INFORMATIONAL",
                                             "ERRORMESSAGE"};

// Shared by all instances and atomic, so that dumps from several threads get different page
// numbers. The first page is number 1.
std::atomic<uint32_t> pages_written = 0;

// Writes one value by a format with one placeholder, whatever its type.
struct DumpPage {
  void operator()(const char* markup) const { KXDumpText(file, markup); }
  void operator()(const char* format, const std::string& text) const {
    KXDumpStr(file, format, text.c_str());
  }
  // bool and char also satisfy std::integral, but these plain overloads win over the template on
  // an exact match.
  void operator()(const char* format, bool value) const { KXDumpBool(file, format, value); }
  void operator()(const char* format, char value) const { KXDumpChar(file, format, value); }
  // A bare `const char*` value would land here and not in the std::string overload, because a
  // pointer conversion ranks above a user-defined one. Text must therefore be passed as a
  // std::string.
  void operator()(const char* format, const void* value) const { KXDumpPtr(file, format, value); }
  // Narrows to 32 signed bits, so a uint32_t of 0xFFFFFFFF is passed on as -1, and a size_t keeps
  // only its low half where it has 64 bits.
  void operator()(const char* format, std::integral auto value) const {
    KXDumpLong(file, format, static_cast<int32_t>(value));
  }

  // Stays -1 until KXDumpOpen fills it in. DumpPage neither opens nor closes the file; TraceDump
  // does both.
  KXFileHandle file = -1;
};

// Writes the flags in hex and then the name of each set bit, highest first: 0x00005000 gives
// "00005000 CANTSELECT BOTTOM", for bits 14 and 12.
void UFDumpMatchFlags(const DumpPage& page, uint32_t flags) {
  page("%s ", kernel::Format("%08x", flags));
  // The test comes before the decrement, so the body sees 31 down to 0 and the unsigned counter
  // never indexes the table after wrapping.
  for (size_t bit = std::size(kEntryFlagNames); bit-- > 0;) {
    if ((flags >> bit & 1U) != 0) page("%s ", std::string(kEntryFlagNames[bit]));
  }
}

// The binary form holds only the low 16 bits, while the hex form shows them all: 0x10005 is
// written as "0000000000000101 10005 (hex)". A flag above bit 15 can be seen only in the second.
void DumpBits(const DumpPage& page, const char* label, uint32_t flags) {
  page(label);
  page("%s (hex)<br>\n", std::bitset<16>(flags).to_string() + kernel::Format(" %x", flags));
}

void DumpTexts(const DumpPage& page, const UFInstance& instance) {
  const UFCountry& country = instance.data->country;
  page("dwCurrentEngineID: %ld, ", instance.dwCurrentEngineID);
  page("dwNumSearchTerms: %ld<br>\n", instance.search.dwNumSearchTerms);
  page("sCountryCode: %s, ", country.code);
  page("sLanguage: %s, ", instance.sLanguage);
  page("sSearch: '%s', ", instance.search.sSearch);
  page("sPath: '%s'<br>\n", country.directory);
  page("sUnmatchedTextFormat: '%s', ", instance.sUnmatchedTextFormat);
  page("sNoMatchesMessage: '%s', ", instance.sNoMatchesMessage);
  page("psCustomerInfo: '%s', ", CustomerInformation(instance));
  // An unset value is 0, and a blank is written in its place to keep a NUL character out of the
  // page.
  page("cForceAccept: '%c'<br>\n", instance.cForceAccept != 0 ? instance.cForceAccept : ' ');
}

void DumpMarks(const DumpPage& page, const UFInstance& instance) {
  const SearchState& search = instance.search;
  DumpBits(page, "dwStartupFlags: ", instance.dwStartupFlags);
  DumpBits(page, "dwSearchFlags: ", search.dwSearchFlags);
  page("bHandling: %c, ", search.bHandling);
  page("bExpandRanges: %c, ", instance.data->bExpandRanges);
  page("bDataIncomplete: %c, ", instance.data->bDataIncomplete);
  page("bInfoInPicklists: %c<br>\n", search.Has(search_flag::kInformationEntries));
  page("bMultiElementLabels: %c, ", instance.bMultiElementLabels);
  page("bCancelled: %c, ", search.bCancelled);
  page("bTooManyMatches: %c, ", search.bTooManyMatches);
  page("bShowAll: %c, ", search.bShowAll);
  page("&tBase: %p, ", &instance.tBase);
  page("dwThreshold: %ld, ", instance.options.dwThreshold);
  page("dwTimeout: %ld, ", instance.options.dwTimeout);
  page("dwFuzzyness: %ld, ", instance.options.dwFuzzyness);
  page("dwTDMode: %ld, ", instance.options.dwTDMode);
  page("wPicklistConfig: %d,", instance.data->picklist->config);
}

void DumpInstance(const DumpPage& page, const UFInstance& instance) {
  page("<hr>\n<b>UF:</b><br>\n");
  DumpTexts(page, instance);
  DumpMarks(page, instance);

  // Stands in when there is no prompt set. It has to be a named local, since `prompts` is a
  // reference that is used until the end of the loop.
  const settings::PromptSet none;
  const auto& prompts = instance.prompts.tSearchPrompt ? *instance.prompts.tSearchPrompt : none;
  page("tSearchPrompt: %c", prompts.empty() ? '-' : ' ');
  for (const settings::PromptLine& line : prompts) {
    page("ppsDesc: '%s', ", line.description);
    page("ppsFilter: '%s', ", line.filter);
    page("ppsExample: '%s', ", line.example);
    page("pdwLineLen: '%ld'<br>\n", line.length);
  }
  page("ppsPOBoxes: %c", instance.data->ppsPOBoxes.empty() ? '-' : ' ');
  for (const std::string& word : instance.data->ppsPOBoxes) page("'%s', ", word);
  page("ptMatchedByEngine: ");
  LL2DumpElementListHtml(page.file, instance.search.ptMatchedByEngine);
}

void DumpInitialList(const DumpPage& page, const InitialList& list, size_t number) {
  page("<b>INITIAL PICKLIST %d", number);
  if (!list.entries.empty()) page(" ('%s')", list.search);
  page("</b><br>\n");
  page("dwCount: %ld<br>\n", list.entries.size());
  page("dwFlags: %ld<br>\n", list.hints);
  page("iStepInOffset: %d<br>\n", list.step_in_offset);
  // An empty list gets its heading and counts but no table.
  if (list.entries.empty()) return;

  KXDumpTableBegin(page.file);
  page("<tr><th>#</th><th>psPicklist</th><th>dwFlags</th><th>wScore</th></tr>\n");
  for (size_t i = 0; i < list.entries.size(); ++i) {
    KXDumpRowBegin(page.file);
    page("<td>%d</td>", i);
    page("<td>%s</td><td>", list.entries[i].text);
    UFDumpMatchFlags(page, list.entries[i].flags);
    page("</td><td>%d</td>", list.entries[i].score);
    KXDumpRowEnd(page.file);
  }
  KXDumpTableEnd(page.file);
}

void DumpList(const DumpPage& page, const UFPicklist& list, const std::string& title) {
  page("<b>%s:</b><br>\n", title);
  page("sSearch: '%s'<br>\n", list.sSearch);
  page("sRangeMatch: '%s'<br>\n", list.sRangeMatch);
  page("ptParent: %p, ", list.ptParent);
  page("ptStepFrom: %p, ", list.ptStepFrom);
  page("ptCrude: %p, ", list.ptCrude);
  page("ptRefine: %p<br>\n", list.ptRefine.get());
  // Relies on the order of Extent: kPart and everything above it count as data at the client, and
  // only kPart itself means that the server holds more.
  page("bDataAtClient: %c, ", list.extent() >= Extent::kPart);
  page("bMoreAtServer: %c, ", list.extent() == Extent::kPart);
  page("bShowAll: %c, ", list.bShowAll);
  // True when the list has a crude list but RefinedFrom names none for it.
  page("bFakedStepIn: %c<br>\n", list.ptCrude != nullptr && RefinedFrom(list) == nullptr);
  page("ptMatchedElem: ");
  LL2DumpElementListHtml(page.file, list.ptMatchedElem);
  page("dwStepFromOffset: %ld, ", list.dwStepFromOffset);
  page("dwMatches: %ld, ", list.dwMatches);
  page("dwExactMatches: %ld<br>\n", list.dwExactMatches());
}

// Follows one link of the picklists, chosen by the member pointer, so the same walk serves
// ptParent and ptCrude. The start itself is left out because DumpLists has already written it.
// Number 0 is the nearest list, and the walk relies on the chain ending in null.
void DumpChain(const DumpPage& page, const UFPicklist& start, UFPicklist* UFPicklist::*next,
               const char* name) {
  int number = 0;
  for (const UFPicklist* list = start.*next; list != nullptr; list = list->*next) {
    page("<hr>\n");
    DumpList(page, *list,
             kernel::Format("%s PICKLIST - %d ('%s')", name, number++, list->sSearch.c_str()));
  }
}

void DumpEntry(const DumpPage& page, const UFMatch& entry, const std::string& title,
               size_t number) {
  page("<hr>\n<b>%s ", title);
  page("MATCH %d:</b><br>\n", number);
  page("sPicklist: '%s'<br>\n", entry.sPicklist);
  page("sExtraText: '%s'<br>\n", entry.sExtraText);
  page("sMergedPostcodeExactMatch: '%s'<br>\n", entry.sMergedPostcodeExactMatch);
  page("bAllowRangeSuffix: %c<br>\n", entry.bAllowRangeSuffix);
  page("wScore: %d<br>\n", entry.wScore);
  page("wUnadjustedScore: %d<br>\n", entry.wUnadjustedScore);
  UFDumpMatchFlags(page, entry.dwFlags);
  page("<br>\n");
  page("ptHead: %p<br>\n", entry.ptHead);
  page("pvFormattedAddress: %p<br>\n", entry.pvFormattedAddress.get());
  page("ptData: %p<br>\n", entry.ptData.get());
  for (size_t i = 0; i < entry.pdwDataObject.size(); ++i) {
    page("pdwDataObject[%ld]: ", i);
    page("%09ld<br>\n", entry.pdwDataObject[i]);
  }
  if (entry.pdwDataObject.empty()) page("pdwDataObject: None.<br>\n");
  // Only the summary of the child list is written, not its entries, so the dump does not descend
  // further into the tree.
  if (entry.children.dwMatches != 0) DumpList(page, entry.children, "PTMATCH -> TCHILD PICKLIST");
  if (entry.ptData != nullptr) LL2DumpDataHtml(page.file, *entry.ptData);
}

void DumpLists(const DumpPage& page, const UFInstance& instance) {
  page(
      "<hr>\n(Initial picklists populated only when UF not handling and search string is not "
      "null)<br>\n");
  const auto& initial = instance.search.initial.lists;
  for (size_t i = 0; i < initial.size(); ++i) DumpInitialList(page, initial[i], i);

  // Dereferenced without a test: an instance must have a current list by the time it is dumped.
  const UFPicklist& current = *instance.current;
  page("<hr>\n");
  DumpList(page, current, "CURRENT PICKLIST");
  DumpChain(page, current, &UFPicklist::ptParent, "PARENT");
  DumpChain(page, current, &UFPicklist::ptCrude, "CRUDE");

  size_t number = 0;
  // Climbs from the entry that led to the current list to the list holding that entry, and on to
  // the entry which led there. It ends at an entry without a head list or at a list that was not
  // stepped into. Number 0 is the latest step.
  for (const UFMatch* entry = current.ptStepFrom; entry != nullptr;
       entry = entry->ptHead != nullptr ? entry->ptHead->ptStepFrom : nullptr) {
    DumpEntry(page, *entry, "STEP FROM", number++);
  }
  for (size_t i = 0; i < current.entries.size(); ++i) {
    DumpEntry(page, *current.entries[i], "CURRENT", i);
  }
}

}  // namespace

void TraceDump(const UFInstance& instance, const char* tag, uint16_t level) {
  // With a trace level of 3, a kStepDump call writes its page and a kDetailDump call returns here,
  // before a page number is used up.
  if (AppTraceLevel() < level) return;
  DumpPage page;
  // A page that cannot be opened is given up silently, so a failed dump does not disturb the
  // search. Its number is spent all the same.
  if (KXDumpOpen("UFW", level, tag, tag, ++pages_written, &page.file) != 0) return;
  DumpInstance(page, instance);
  DumpLists(page, instance);
  KXDumpPageEnd(page.file);
}

}  // namespace framework
