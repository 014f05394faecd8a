// Formatting with the sample installation in this process: the entries of a pick list, which are
// formatted anew for each key that somebody presses, and a final address with extra data.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>

#include "engine/datafiles/scans/scan.h"
#include "kernel/program/start.h"
#include "samples/testing/local_engine.h"

namespace {

// The length of each list that Entries returns, and so the modulus with which the measurements go
// round it.
constexpr size_t kEntries = 1000;

constexpr char kLayouts[] = R"([Final]
AddressLineCount=10
AddressLine1=W40,O11
AddressLine2=W40
AddressLine3=W40
AddressLine4=W40
AddressLine5=W40,L21
AddressLine6=W10,C11
AddressLine7=W40,X11
AddressLine8=W40,GBRQAL.Address,GBRQAL.Postcode
AddressLine9=W40,GBRGMN.MNUM,GBREMN.MNUM
AddressLine10=W40,GBRBAR.CustBar
CapitaliseItem=L21
AbbreviateItem=S11
TerminateLines=Yes
LineTerminator={,}
)";

// Ends the whole program with status 1 at the first failure, so no times are reported for work
// that was not done. `what` completes the sentence "cannot ...". The condition is an ordinary
// argument and is evaluated in every build, so callers may put the work itself into it.
void Need(bool done, const char* what) {
  if (done) return;
  std::fprintf(stderr, "format_bench: cannot %s\n", what);
  std::exit(1);
}

samples::Country Open(const samples::Engine& engine, const char* name) {
  samples::Country country;
  const HKDataMap_t* map = HKHFindDataMap(name, engine.installed->maps);
  // The test for null comes first, because the second half dereferences the map.
  Need(map != nullptr && OpenCountry(engine, *map, country) == 0, "open the data map");
  return country;
}

std::unique_ptr<FMTLayoutSpec> Load(const samples::Country& country, std::string_view text,
                                    const char* name, FMTPurpose purpose) {
  const KXIni layouts = kernel::IniFromText(text);
  // The request points to `layouts` and `name`, which therefore have to outlive the dispatch
  // below. The layout comes back in the request itself.
  FMTLoadLayout load{.instance = country.formatter.get(),
                     .configuration = &layouts,
                     .name = name,
                     .purpose = purpose};
  Need(FMTDispatch(load) == 0, "load the layout");
  // A member of a local is not moved by a plain return, and a unique_ptr cannot be copied, hence
  // the explicit move.
  return std::move(load.layout);
}

// The addresses of a data set, runs of premises among them, again and again.
std::vector<UFElementData> Entries(const HKHDataSet& set) {
  std::unique_ptr<LL2Search> search;
  Need(LL2Search::Open(set.file.c_str(), set.directory.c_str(), nullptr, &search) == 0, "read");
  std::vector<UFElementData> entries;
  LL2ScanRequest scan{.search = search.get(), .kind = datafiles::ScanKind::kAddresses};
  // Copies each record out of the hit, so the entries do not depend on the search, which is closed
  // when this function returns.
  scan.callback = [&](const LL2ScanHit& hit) {
    entries.push_back(*hit.data);
    return 0;
  };
  // Repeats the whole scan until there are enough entries. With 300 addresses it runs four times,
  // and the 1,200 entries are cut to 1,000 below. The test for an empty list stops a scan that
  // succeeds but finds nothing, which would otherwise be repeated for ever.
  while (entries.size() < kEntries) {
    Need(LL2Dispatch(scan) == 0 && !entries.empty(), "find addresses");
  }
  entries.resize(kEntries);
  return entries;
}

// A pick list with the data set's own layout for it.
struct PickList {
  // The members are initialised in the order of their declaration, and the entries are read from
  // the data set of the country, so `country` has to stay declared before `entries`. Being
  // declared last, the layout is also destroyed before the formatter that loaded it.
  PickList(const samples::Engine& engine, const char* map)
      : country(Open(engine, map)), entries(Entries(*country.map->base)) {
    FMTLoadVariationLayout load{.instance = country.formatter.get(),
                                .variation = 2,  // which abbreviates
                                .prefix = "Picklist",
                                .purpose = FMTPurpose::kPicklist};
    Need(FMTDispatch(load) == 0, "load the layout");
    layout = std::move(load.layout);
  }

  void Format(FMTLayoutSpec& by, UFElementData& entry, KXFAddr& address) const {
    const KXStatus status = FMTDispatch(FMTFormatAddress{
        .instance = country.formatter.get(), .layout = &by, .data = &entry, .address = &address});
    // Checked for each entry, within the measured time. The status is tested first, so the first
    // line is looked at only after a success.
    Need(status == 0 && !address.lines[0].text.empty(), "format an entry");
  }

  samples::Country country;
  std::vector<UFElementData> entries;
  std::unique_ptr<FMTLayoutSpec> layout;
};

// The baseline: all texts of an entry in one line, by no rules.
void JoinEntryTexts(benchmark::State& state, const samples::Engine* engine, const char* map) {
  const PickList list(*engine, map);
  std::string line;
  size_t next = 0;
  for (auto _ : state) {
    // The string is kept between passes, so its memory is used again and the baseline is mostly
    // the appending.
    line.clear();
    for (const LL2Object& object : list.entries[next++ % kEntries].objects) {
      for (const LL2Level& level : object.levels) {
        for (const LL2Tag& tag : level.tags) {
          line.append(datafiles::FirstName(tag.sTagData)).append(", ");
        }
      }
    }
    benchmark::DoNotOptimize(line);
  }
}

// Target: below 20 microseconds.
void PickListEntry(benchmark::State& state, const samples::Engine* engine, const char* map) {
  PickList list(*engine, map);
  KXFAddr address;
  size_t next = 0;
  // One address serves for every entry here, whereas PickListOf1000 makes a new one for each.
  for (auto _ : state) list.Format(*list.layout, list.entries[next++ % kEntries], address);
}

// The same target. Full data sets know many more street types than the samples.
void PickListEntryWith300Abbreviations(benchmark::State& state, const samples::Engine* engine,
                                       const char* map) {
  PickList list(*engine, map);
  // The text ends within the list of abbreviations, and each line added below begins with "+" to
  // continue it. Street is the first abbreviation and the loop adds 299, which makes 300.
  std::string keys =
      "[Long]\nAddressLineCount=1\nAddressLine1=W160,...\nAbbreviateItem=S\nAbbreviations=S,E,"
      "Street,St\n";
  for (size_t i = 1; i < 300; ++i) {
    constexpr const char* kSyllables[] = {"ar",   "ben", "co", "dale", "est",
                                          "ford", "ing", "lo", "mew",  "ton"};
    // The digits of `i` choose the syllables, units first: 123 gives "dale", "co" and "ben", so
    // the line reads "+S,EM,dalecoben,dal". The last index is not reduced, so `i` has to stay
    // below 1,000.
    const std::string word =
        std::string(kSyllables[i % 10]) + kSyllables[i / 10 % 10] + kSyllables[i / 100];
    keys += "+S,EM," + word + "," + word.substr(0, 3) + "\n";
  }
  const auto layout = Load(list.country, keys, "Long", FMTPurpose::kPicklist);
  KXFAddr address;
  size_t next = 0;
  for (auto _ : state) list.Format(*layout, list.entries[next++ % kEntries], address);
}

// Target: below 15 ms. As for a key press, the layout is copied without what has been typed, and
// each entry keeps an address of its own.
void PickListOf1000(benchmark::State& state, const samples::Engine* engine, const char* map) {
  PickList list(*engine, map);
  const DDFElementCode typed{datafiles::kPostcode, 0, 0};
  for (auto _ : state) {
    // `picked` refers to `typed` without owning it, one element long. The copy belongs to this
    // request and is freed at the end of the pass, so making and freeing it are both measured.
    FMTCopyLayout copy{.layout = list.layout.get(), .picked = {&typed, 1}, .apply_mappings = true};
    Need(FMTDispatch(copy) == 0, "copy the layout");
    // Made anew in each pass, so the memory for 1,000 addresses is part of the time.
    std::vector<KXFAddr> addresses(kEntries);
    for (size_t i = 0; i < kEntries; ++i) list.Format(*copy.copy, list.entries[i], addresses[i]);
  }
}

// Target with extra data: below 200 microseconds. Without them it is the baseline.
void FinalAddress(benchmark::State& state, const samples::Engine* engine, bool extra_data) {
  const samples::Country country = Open(*engine, "GBR");
  std::optional<samples::Address> found;
  Need(FindAddress(country, "7 station road anytown", found) == 0 && found, "find the address");
  const auto layout = Load(country, kLayouts, "Final", FMTPurpose::kAddress);
  size_t present = 0;
  for (auto _ : state) {
    KXFAddr address;
    // The reference is passed with a length of 1 or 0; a length of 0 hands over no reference,
    // while layout and address data stay the same. The two measurements thus differ by the extra
    // data alone.
    Need(FMTDispatch(FMTFormatAddress{.instance = country.formatter.get(),
                                      .layout = layout.get(),
                                      .data = &found->data,
                                      .references = {&found->reference, extra_data ? 1U : 0U},
                                      .address = &address}) == 0,
         "format the address");
    present = static_cast<size_t>(
        std::ranges::count(address.addenza_items, true, &KXFAddr::AddenzaItem::present));
  }
  // Looks at the last pass only, since `present` is overwritten in each. It shows that the items
  // were really found in the one case and really left out in the other.
  Need(present == (extra_data ? 5 : 0), "look up five items");
}

}  // namespace

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  // In place before the kernel starts; the 1 lets it replace a value from the caller's
  // environment.
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  // An argument count of 1 passes the program's name alone, so the kernel sees none of the
  // benchmark's options.
  Need(KXKernelStartArgs("format_bench", "1.00", "(1)", kStartIniOptional, 1, argv) == 0, "start");
  {
    // The registered measurements keep a pointer to this engine, so they have to run within this
    // block. Its end destroys the engine before the kernel is stopped.
    samples::Engine engine;
    Need(StartEngine(engine) == 0, "start the engine");
    for (const char* map : {"GBR", "FRX"}) {
      auto add = [&](const std::string& name, auto run) {
        // Gives names such as "PickListEntry/GBR". `map` is copied as a pointer to a string
        // literal, so it remains valid when the measurements run after the loop.
        return benchmark::RegisterBenchmark((name + "/" + map).c_str(), run, &engine, map);
      };
      add("JoinEntryTexts", JoinEntryTexts);
      add("PickListEntry", PickListEntry);
      add("PickListEntryWith300Abbreviations", PickListEntryWith300Abbreviations);
      add("PickListOf1000", PickListOf1000)->Unit(benchmark::kMillisecond);
    }
    benchmark::RegisterBenchmark("FinalAddressWithoutItems", FinalAddress, &engine, false);
    benchmark::RegisterBenchmark("FinalAddressWith5Items", FinalAddress, &engine, true);
    benchmark::RunSpecifiedBenchmarks();
  }
  KXKernelStop(0);
}
