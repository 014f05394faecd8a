// Measures how well and how fast the engines find real addresses, through the library as any
// program would use it. real_sets.h describes the folder. For each set, engine and kind of query it
// prints the share of right answers, and the median and the 99th percentile of a search's time.
//
// An answer is right when the first entry is the address. Verification and batch must also call it
// a match, and must not do so where there is no such address; "sure" counts the answers that they
// give with the highest confidence. Of single line and Sagora it counts the houses that a program
// may take without asking, which is wrong where there is no such address. Typedown has no queries:
// it is to lead to addresses drawn at random, from their postcodes on, and each text typed counts
// as a search.
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iostream>
#include <random>

#include "api/zelcore.h"
#include "bench/large_sets.h"
#include "bench/real_sets.h"
#include "bench/typed_lines.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace bench {
namespace {

namespace fs = std::filesystem;

constexpr char kUsage[] =
    "Usage: measure_real_addresses FOLDER [OPTION VALUE]...\n"
    "  --sets gbr,usa      only these\n"
    "  --engines NAMES     of single-line, typedown, sagora, verification, batch; else all\n"
    "  --kinds NAMES       only these kinds of query\n"
    "  --failures NUMBER   prints so many wrong answers of each kind\n"
    "  --keep FOLDER       builds the sets there, and takes those that it finds\n"
    "  --answers FOLDER    writes a line for each text there: how many entries it found, the "
    "first\n"
    "                      three with their scores, and the confidence\n"
    "Beside the queries of the folder it asks lines made from them and from the addresses, of the\n"
    "kinds without-commas, half-typed, units, letters, ranges, no-such-number and each-street.\n"
    "To see what a change does, write the answers of both builds and compare them line by line:\n"
    "  diff -r -U0 BEFORE AFTER\n";

// --engines takes these names, and the table and the answer files show them. Each set is asked in
// this order; Library::Verifies picks those that are judged by confidence.
constexpr std::pair<std::string_view, int32_t> kEngines[] = {
    {"single-line", KX_ENGINE_SINGLE_LINE},
    {"typedown", KX_ENGINE_TYPEDOWN},
    {"sagora", KX_ENGINE_SAGORA},
    {"verification", KX_ENGINE_VERIFICATION},
    {"batch", KX_ENGINE_BATCH}};
constexpr size_t kDrawnAddresses = 2000;
constexpr int32_t kSure = 9, kToBeConfirmed = 5;  // levels of confidence

// One printed line: a kind of query for one engine and set. Each search adds a time, but `asked`
// grows once for each query or address, so typedown can have far more times than addresses.
struct Tally {
  std::string kind;
  size_t asked = 0, right = 0, sure = 0, sure_but_wrong = 0;
  std::vector<double> milliseconds = {};
  std::vector<std::string> failures = {};
};

std::string Described(const Row& address) {
  std::string text;
  for (const char* column :
       {"organisation", "unit", "building", "number", "street", "locality", "town", "postcode"}) {
    if (address.contains(column)) text += address.at(column) + "|";
  }
  return text;
}

// What stands between the tags of that name from `at` on, which is moved behind them.
std::string TextOfTag(std::string_view xml, const std::string& name, size_t& at) {
  const size_t start = xml.find("<" + name + ">", at);
  at = xml.find("</" + name + ">", start);
  // Without the opening tag `start` is npos, and a search from there gives npos too, so this test
  // covers both tags. Callers see from `at` that nothing was found.
  if (at == xml.npos) return {};
  std::string text = kernel::FromUtf8(xml.substr(0, at).substr(start + name.size() + 2));
  // What is escaped is punctuation, which no comparison looks at.
  for (size_t sign = 0; (sign = text.find('&', sign)) != text.npos; ++sign) {
    text.replace(sign, text.find(';', sign) - sign + 1, " ");
  }
  return text;
}

// Holds the handle on the library and the engine last chosen, which decides how answers are
// judged. Choose has to succeed before Ask or TypeDown. Both end their search, while the methods
// that read entries, counts and states need it still open.
class Library {
 public:
  explicit Library(const fs::path& work) {
    // InstallRealSets writes this file and its section Real, so it has to run first.
    if (KX_Open((work / "zelcore.ini").c_str(), "Real", &handle_) != 0) Fail("opening the library");
  }
  ~Library() { KX_Shutdown(); }

  bool Choose(const std::string& set, int32_t engine) {
    int32_t is_there = 0;
    engine_ = engine;
    // Whatever engine the last round left, the set is changed under single line. The wanted engine
    // is set once its status for this very set is known.
    KX_SetEngine(handle_, KX_ENGINE_SINGLE_LINE);
    if (KX_SetActiveData(handle_, set.c_str()) != 0) Fail("choosing " + set);
    return KX_GetEngineStatus(handle_, engine, &is_there) == 0 && is_there != 0 &&
           KX_SetEngine(handle_, engine) == 0;
  }

  // Every search from now on leaves a line there.
  void WriteAnswersTo(const fs::path& file) { answers_ = std::ofstream(file); }

  bool Verifies() const { return engine_ == KX_ENGINE_VERIFICATION || engine_ == KX_ENGINE_BATCH; }

  void Ask(const Query& query, Tally& tally) {
    const int32_t status = Search(query.text, tally);
    ++tally.asked;
    // Reads entries, state and confidence from the handle, so it has to come before KX_EndSearch.
    Judge(query, status, tally);
    KX_EndSearch(handle_);
  }

  void TypeDown(const Row& address, Tally& tally) {
    const bool is_reached = Search("", tally) == 0 && Explore(address, {}, 0, tally);
    ++tally.asked;
    tally.right += is_reached;
    if (!is_reached) tally.failures.push_back(Described(address));
    KX_EndSearch(handle_);
  }

 private:
  void Judge(const Query& query, int32_t status, Tally& tally) {
    const bool has_entries = status == 0 && Count() > 0;
    const int32_t confidence = has_entries && Verifies() ? Confidence() : 0;
    const bool is_sure = Verifies() ? confidence == kSure : has_entries && TakesHouse();
    const bool is_found = has_entries && (!Verifies() || confidence > 0);
    // With an address wanted, the first entry has to be it. With none wanted, the engine has to
    // hold back: a batch answer of confidence 5 is then wrong though not sure, while a single line
    // list that no program would take unasked is right. A search that fails is wrong in both
    // cases.
    const bool is_right = query.expected != nullptr
                              ? is_found && IsAddress(ElementsOf(0), *query.expected)
                              : status == 0 && !(Verifies() ? is_found : is_sure);
    tally.right += is_right;
    tally.sure += is_sure;
    if (!is_right) {
      tally.sure_but_wrong += is_sure && !MayBeMeant(query);
      tally.failures.push_back(query.text + "\n      wanted " +
                               (query.expected != nullptr ? Described(*query.expected) : "none") +
                               "\n      " + Answer(status));
    }
  }

  // Whether a first entry that isn't the address is no mistake all the same: the house that is
  // stepped into has the flat, or half of an address that is absent is all of another one.
  bool MayBeMeant(const Query& query) {
    int32_t state = 0;
    KX_GetSearchStatus(handle_, nullptr, nullptr, &state);
    if (query.expected == nullptr) return query.kind == "half-typed";
    return (state & KX_STATE_STEP_IN_SAFE) != 0 && LeadsTo(ElementsOf(0), *query.expected);
  }

  int32_t Search(const std::string& text, Tally& tally) {
    const auto start = std::chrono::steady_clock::now();
    const int32_t status = KX_Search(handle_, text.c_str());
    const std::chrono::duration<double, std::milli> taken =
        std::chrono::steady_clock::now() - start;
    // The time is taken before Answer fetches entries and they are written, so --answers does not
    // add to it. A search that fails is timed too.
    tally.milliseconds.push_back(taken.count());
    if (answers_.is_open()) {
      // No times are written, so two builds that find the same write the same lines.
      answers_ << kernel::ToUtf8(tally.kind + "\t" + text + "\t" + Answer(status)) << '\n';
    }
    return status;
  }

  std::string Answer(int32_t status) {
    if (status != 0) return std::to_string(status);
    const int32_t confidence = Verifies() && Count() > 0 ? Confidence() : 0;
    return FirstEntries() + (confidence > 0 ? ", confidence " + std::to_string(confidence) : "");
  }

  int32_t Count() const {
    int32_t count = 0;
    KX_GetSearchStatus(handle_, &count, nullptr, nullptr);
    return count;
  }

  // Whether a program may go to the first entry unasked, and that is a house or within one.
  bool TakesHouse() {
    int32_t state = 0;
    KX_GetSearchStatus(handle_, nullptr, nullptr, &state);
    const Elements elements = ElementsOf(0);
    // An entry with no more than a street or a town does not count, even where the state allows
    // stepping into it.
    return (state & (KX_STATE_ACCEPT_SAFE | KX_STATE_STEP_IN_SAFE)) != 0 && HasAny(elements, "PB");
  }

  // 0 for all but a full match.
  int32_t Confidence() const {
    int32_t value = 0;
    if (engine_ == KX_ENGINE_BATCH) {
      KX_GetResultDetail(handle_, 0, KX_DETAIL_MATCH_TYPE, &value, nullptr, 0);
      if (value != 'R') return 0;
      KX_GetResultDetail(handle_, 0, KX_DETAIL_CONFIDENCE_LEVEL, &value, nullptr, 0);
      return value;
    }
    KX_GetSearchStatusDetail(handle_, KX_STATUS_VERIFY_LEVEL, &value, nullptr, 0);
    // Verification has states instead of levels. Put on the scale of batch, they let one
    // comparison with kSure serve both engines.
    if (value == KX_VERIFY_VERIFIED) return kSure;
    return value == KX_VERIFY_INTERACTION_REQUIRED ? kToBeConfirmed : 0;
  }

  // Gathers the values under the first three characters of their codes, of which the first tells
  // the kind. When the library gives nothing for the entry the result is empty, and LeadsTo takes
  // that as leading to any address.
  Elements ElementsOf(int32_t entry) {
    Elements elements;
    int32_t flags = 0;
    if (KX_GetRawElementEx(handle_, entry, xml_.data(), static_cast<int32_t>(xml_.size()),
                           &flags) != 0) {
      return elements;
    }
    const std::string_view xml = xml_.data();
    for (size_t at = 0; at != xml.npos;) {
      const std::string code = TextOfTag(xml, "Code", at);
      if (at == xml.npos) break;
      size_t inner = 0;
      const std::string value =
          TextOfTag(xml.substr(at, xml.find("</RawElement>", at) - at), "Value", inner);
      // Values that share a key are joined, and the space keeps them apart as words: 3 and 12
      // become "3 12 ".
      if (!value.empty()) elements[code.substr(0, 3)] += value + " ";
    }
    return elements;
  }

  std::string FirstEntries() const {
    std::string list = std::to_string(Count()) + " found";
    for (int32_t entry = 0; entry < std::min(Count(), 3); ++entry) {
      char text[1024];
      int32_t score = 0;
      KX_GetResult(handle_, entry, text, sizeof text, &score, nullptr);
      list += kernel::Format(" | %s (%d)", text, score);
    }
    return list;
  }

  // Elements of these kinds: a street's, a premise's.
  static bool HasAny(const Elements& elements, std::string_view kinds) {
    return std::ranges::any_of(elements, [&](const auto& element) {
      return kinds.find(element.first.front()) != kinds.npos;
    });
  }

  // What a person would type next, who has come as far as `above`; the later ones if need be.
  static std::vector<std::string> NextTexts(const Row& address, const Elements& above, int depth) {
    auto column = [&](const char* name) { return address.contains(name) ? address.at(name) : ""; };
    if (depth == 0) return {column("postcode")};
    const std::string street = column("street");
    // Goes from exact to vague: for Station Road the texts are "Station Road", "Station", "S" and
    // the empty one. Explore types the next one when the one before has led nowhere.
    if (!HasAny(above, "S") && !street.empty()) {
      return {street, street.substr(0, street.find(' ')), street.substr(0, 1), ""};
    }
    if (address.contains("box")) return {column("box") + " " + column("number")};
    if (above.contains("P11")) return {column("unit"), column("building"), ""};
    return {column("number"), column("unit") + " " + column("number"), column("building"), ""};
  }

  // Walks the tree of lists depth first. The position is kept in the library and not in the
  // arguments, so each level has to bring back its own list after a branch that failed. On success
  // the search stays where the address was found, and TypeDown ends it.
  bool Explore(const Row& address, const Elements& above, int depth, Tally& tally) {
    constexpr int kDeepest = 7;
    for (const std::string& text : NextTexts(address, above, depth)) {
      // The postcode has depth 0, so at most eight levels are typed. This bounds the recursion
      // where entries lead on without adding anything to the address.
      if (depth > kDeepest || Search(text, tally) != 0) return false;
      for (int32_t entry = 0; entry < Count(); ++entry) {
        int32_t flags = 0;
        KX_GetResult(handle_, entry, nullptr, 0, nullptr, &flags);
        const bool is_note = (flags & (KX_RESULT_INFORMATION | KX_RESULT_WARNING)) != 0;
        // A note is judged by what was reached above, which has passed LeadsTo already, so a note
        // that can be stepped into is followed.
        const Elements elements = is_note ? above : ElementsOf(entry);
        if ((flags & KX_RESULT_FULL_ADDRESS) != 0 && IsAddress(elements, address)) return true;
        // Keeps to lists that can still hold the address: house 14 is not entered on the way to
        // house 12.
        if ((flags & KX_RESULT_CAN_STEP) == 0 || !LeadsTo(elements, address)) continue;
        if (KX_StepIn(handle_, entry) != 0) return false;
        if (Explore(address, elements, depth + 1, tally)) return true;
        // Typing the text again brings back the list in which `entry` counts, after the deeper
        // searches have replaced it. These repeated searches are timed as well.
        if (KX_StepOut(handle_) != 0 || Search(text, tally) != 0) return false;
      }
    }
    return false;
  }

  int32_t handle_ = 0, engine_ = 0;
  std::ofstream answers_;
  std::vector<char> xml_ = std::vector<char>(65'000);
};

class Measurement {
 public:
  explicit Measurement(std::map<std::string, std::string> options) : options_(std::move(options)) {}

  void Run(const fs::path& folder) {
    const bool keeps = !options_["--keep"].empty();
    // The path goes into the ini files, so that of --keep is made absolute. The process number
    // keeps the folders of simultaneous runs apart.
    const fs::path work =
        keeps ? fs::absolute(options_["--keep"])
              : fs::temp_directory_path() / ("zel-real-" + std::to_string(getpid()));
    std::vector<std::string> names = RealSetsIn(folder);
    std::erase_if(names, [&](const std::string& name) { return !IsWanted("--sets", name); });
    if (names.empty()) Fail("finding a set in " + folder.string());
    InstallRealSets(folder, names, work);
    // The Library lives within this call, so it is shut down before the files that it uses are
    // removed.
    MeasureSets(folder, names, work);
    if (!keeps) fs::remove_all(work);
  }

 private:
  bool IsWanted(const std::string& option, std::string_view name) {
    return options_[option].empty() ||
           std::ranges::count(kernel::Split(options_[option], ','), name) > 0;
  }

  void MeasureSets(const fs::path& folder, const std::vector<std::string>& names,
                   const fs::path& work) {
    Library library(work);
    std::cout << "set engine       kind            asked   right  median ms   99% ms   sure  of "
                 "them wrong\n";
    for (const std::string& name : names) {
      RealSet set(folder, name, work);
      for (Query& made : MadeQueries(set, name)) set.queries.push_back(std::move(made));
      for (const auto& [engine, number] : kEngines) {
        if (!IsWanted("--engines", engine) || !library.Choose(name, number)) continue;
        if (!options_["--answers"].empty()) {
          fs::create_directories(options_["--answers"]);
          // Each set and engine has its own file, such as gbr-batch.txt, which is begun anew in
          // each run.
          library.WriteAnswersTo(fs::path(options_["--answers"]) /
                                 (name + "-" + std::string(engine) + ".txt"));
        }
        for (Tally& tally :
             number == KX_ENGINE_TYPEDOWN ? TypeDown(library, set) : Ask(library, set)) {
          Print(name, std::string(engine), tally);
        }
      }
    }
  }

  std::vector<Tally> Ask(Library& library, const RealSet& set) {
    std::vector<Tally> tallies;
    for (const Query& query : set.queries) {
      if (!IsWanted("--kinds", query.kind)) continue;
      auto tally = std::ranges::find(tallies, query.kind, &Tally::kind);
      // Kinds are printed in the order in which they first come. The reference has to serve for
      // this call alone, since adding a later kind may move the tallies.
      library.Ask(query, tally != tallies.end() ? *tally : tallies.emplace_back(Tally{query.kind}));
    }
    return tallies;
  }

  static std::vector<Tally> TypeDown(Library& library, const RealSet& set) {
    Tally tally{"by postcode"};
    // Without a seed the generator gives the same numbers in every run, so two builds are led to
    // the same addresses. One address may be drawn twice.
    std::mt19937 random;
    // Library::TypeDown raises `asked`, which ends the loop. A set without rows gives a tally
    // without times, which Print leaves out.
    while (tally.asked < kDrawnAddresses && !set.rows.empty()) {
      library.TypeDown(set.rows[random() % set.rows.size()], tally);
    }
    return {tally};
  }

  void Print(const std::string& set, const std::string& engine, Tally& tally) {
    std::vector<double>& times = tally.milliseconds;
    if (times.empty()) return;
    // The times are read by position: of 200 in order, the median is number 100 and the 99th
    // percentile number 198, counted from 0. Where there is a time something was asked, so the
    // division below is not by zero.
    std::ranges::sort(times);
    const double share =
        100.0 * static_cast<double>(tally.right) / static_cast<double>(tally.asked);
    std::cout << kernel::Format("%-3s %-12s %-15s %5zu %7s %10.3f %8.3f %6zu %14zu\n", set.c_str(),
                                engine.c_str(), tally.kind.c_str(), tally.asked,
                                kernel::Format("%.1f%%", share).c_str(), times[times.size() / 2],
                                times[times.size() * 99 / 100], tally.sure, tally.sure_but_wrong);
    // A negative number has to become 0 before the cast, which would make a huge one of it and
    // print all failures.
    const auto wanted = static_cast<size_t>(std::max(kernel::ToLong(options_["--failures"]), 0));
    tally.failures.resize(std::min(tally.failures.size(), wanted));
    for (const std::string& failure : tally.failures)
      std::cout << "    " << kernel::ToUtf8(failure) << '\n';
    std::cout.flush();
  }

  std::map<std::string, std::string> options_;
};

}  // namespace
}  // namespace bench

int main(int argc, char** argv) {
  std::map<std::string, std::string> options = {{"--sets", ""},  {"--engines", ""},
                                                {"--kinds", ""}, {"--failures", ""},
                                                {"--keep", ""},  {"--answers", ""}};
  // The program, the folder and whole pairs make an even count. Without arguments the count is 1,
  // and argv[1] is not looked at.
  bool is_understood = argc % 2 == 0 && argv[1][0] != '-';
  for (int i = 2; is_understood && i < argc; i += 2) {
    // Has to come before the assignment, which would add an unknown option to the map.
    is_understood = options.contains(argv[i]);
    options[argv[i]] = argv[i + 1];
  }
  if (!is_understood) {
    std::cerr << bench::kUsage;
    return 2;
  }
  bench::Measurement(std::move(options)).Run(argv[1]);
  return 0;
}
