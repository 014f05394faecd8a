// What people search for, and what must come. The tables beside this file hold a row for each thing
// that once went wrong, in any engine:
//
//   # Why the rows below are there.
//   GBR line      12 high street, anytown      = 12 High Street, Anytown
//   GBR typedown  anytown > high street > 12   = 12 High Street...
//
// A row begins with the data map and the engine. In what is typed, " > " steps into the first entry
// of the list, " >{Rose House} " into the first that has this text, and " < " out of the list; the
// text behind is typed next. Behind " = " stands what comes, where "..." stands for anything:
//
//   line, typedown, sagora    the entries, with " | " between them
//   verify, batch             how well it matches, and the lines:
//                             "verified: 12 High Street | Anytown", "R9: 12 High Street | Anytown"
//
// with input that is left over in brackets behind the entry: "High Street, Anytown [99]". Scores
// are not compared here. "?" before it all says that nobody may take the first entry without
// looking, and "!" that it is taken at once.
//
// A heading [gbr.set UPIThreshold=5] is for the rows up to the next one: they search the addresses
// of sets/gbr.set in place of the British sample, and with these settings of the caller.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>

#include "api/testing/test_caller.h"
#include "engine/indexes/left_out.h"
#include "engine/typing/single_line/readings.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace api {
namespace {

namespace fs = std::filesystem;

std::string Text(const std::string& file) {
  std::ostringstream text;
  text << std::ifstream(file).rdbuf();
  return text.str();
}

struct EngineName {
  std::string_view name;
  int32_t engine;
};
constexpr EngineName kEngines[] = {
    {"line", KX_ENGINE_SINGLE_LINE},    {"typedown", KX_ENGINE_TYPEDOWN},
    {"sagora", KX_ENGINE_SAGORA},       {"keys", KX_ENGINE_KEY_FINDER},
    {"verify", KX_ENGINE_VERIFICATION}, {"batch", KX_ENGINE_BATCH}};

// By KX_VERIFY_ value.
constexpr std::string_view kLevels[] = {"",        "nothing", "verified", "to confirm",
                                        "premise", "street",  "several"};

// Takes the first word off the text.
std::string TakeWord(std::string_view& text) {
  text = kernel::Trim(text);
  const std::string word(text.substr(0, text.find(' ')));
  text = kernel::Trim(text.substr(word.size()));
  return word;
}

bool Fits(std::string_view text, std::string_view pattern) {
  const size_t gap = pattern.find("...");
  if (gap == pattern.npos) return text == pattern;
  if (!text.starts_with(pattern.substr(0, gap))) return false;
  const std::string_view rest = pattern.substr(gap + 3);
  for (size_t at = gap; at <= text.size(); ++at) {
    if (Fits(text.substr(at), rest)) return true;
  }
  return false;
}

// What a heading names: the samples, perhaps with other sets in their place, and settings.
class Installation {
 public:
  explicit Installation(std::string_view heading) {
    std::string settings, server = Text(ZEL_SAMPLE_DATA "/kxwserve.ini");
    while (!heading.empty()) {
      const std::string word = TakeWord(heading);
      word.ends_with(".set") ? Install(word, server) : (void)(settings += word + "\n");
    }
    folder_.Write("kxwserve.ini", server);
    for (const char* name : {"country.ini", "Classifier.so"}) {
      fs::create_symlink(fs::path(ZEL_SAMPLE_DATA) / name, folder_.Path(name));
    }
    setenv("KXWSERVE", folder_.Path().c_str(), 1);
    configuration_.emplace(settings, "ProgDir=" + folder_.Path() + "\n");
  }

  const TestConfiguration& Configuration() const { return *configuration_; }

 private:
  void Install(const std::string& source, std::string& server) const {
    fs::copy_file(SEARCHES "/sets/" + source, folder_.Path(source));
    if (!folder_.Has("settings")) {
      fs::create_directory_symlink(ZEL_SAMPLES "/settings", folder_.Path("settings"));
    }
    const std::string command =
        "cd '" + folder_.Path() + "' && '" LLDBUILD "' " + source + " . >built.log 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0) << folder_.Read("built.log");
    const std::string country = source.substr(0, 3), samples = country + "," ZEL_SAMPLE_DATA;
    if (const size_t sample = server.find(samples); sample != server.npos) {
      server.replace(sample, samples.size(), country + "," + folder_.Path());
      return;
    }
    auto add = [&](std::string_view key, const std::string& row) {
      server.insert(server.find(key) + key.size(), row + "\n+");
    };
    add("InstalledData=", country + "," + folder_.Path());
    add("DataMappings=", kernel::Upper(country) + ",New country," + kernel::Upper(country));
  }

  const TestFolder folder_;
  std::optional<TestConfiguration> configuration_;
};

// What came, as the tables write it.
class Answer {
 public:
  Answer(const TestCaller& caller, int32_t engine) : caller_(caller) {
    if (engine == KX_ENGINE_VERIFICATION || engine == KX_ENGINE_BATCH) {
      const int32_t level = caller.Status(KX_STATUS_VERIFY_LEVEL);
      text_ = engine == KX_ENGINE_BATCH ? caller.Detail(0, KX_DETAIL_MATCH_CODE).substr(0, 2)
                                        : std::string(kLevels[static_cast<size_t>(level)]);
      Texts lines = caller.Lines();
      std::erase(lines, "");
      text_ += ": " + kernel::Join(lines, " | ") + Unused(0);
      return;
    }
    Texts entries = caller.Entries();
    for (size_t i = 0; i < entries.size(); ++i) {
      entries[i].resize(std::min(entries[i].find('\t'), entries[i].size()));  // the postcode
      entries[i] += Unused(static_cast<int32_t>(i));
    }
    text_ = kernel::Join(entries, " | ");
  }

  std::string Text() const { return kernel::ToUtf8(text_); }

 private:
  std::string Unused(int32_t entry) const {
    std::string all;
    char text[1024];
    for (int32_t i = 0;
         KX_GetUnusedInput(caller_, entry, i, KX_UNUSED_TEXT, nullptr, text, sizeof text) == 0; ++i)
      all += " [" + std::string(text) + "]";
    return all;
  }

  const TestCaller& caller_;
  std::string text_;
};

// Types the texts of a row, and steps between them.
void Type(const TestCaller& caller, std::string_view typed) {
  while (true) {
    const size_t end = std::min(typed.find_first_of("<>"), typed.size());
    const std::string text(kernel::Trim(typed.substr(0, end)));
    caller.Type(kernel::FromUtf8(text));
    if (end == typed.size()) return;
    const bool is_out = typed[end] == '<';
    typed.remove_prefix(end + 1);
    int32_t entry = 0;
    if (typed.starts_with('{')) {
      const std::string wanted = kernel::FromUtf8(typed.substr(1, typed.find('}') - 1));
      const Texts entries = caller.Entries();
      const auto found = std::ranges::find_if(
          entries, [&](const std::string& each) { return each.find(wanted) != each.npos; });
      entry = static_cast<int32_t>(found - entries.begin());
      typed.remove_prefix(typed.find('}') + 1);
    }
    EXPECT_EQ(is_out ? KX_StepOut(caller) : KX_StepIn(caller, entry), 0) << typed;
  }
}

// What came for a row, and "" when that is what it wants.
std::string WrongAnswer(const Installation& installation, std::string_view row) {
  const std::string data = TakeWord(row), name = TakeWord(row);
  const auto* engine = std::ranges::find(kEngines, name, &EngineName::name);
  const size_t equals = row.find(" = ");
  if (engine == std::end(kEngines) || equals == row.npos) return "not a row";

  const TestCaller caller(installation.Configuration(), data.c_str(), engine->engine);
  Type(caller, row.substr(0, equals));
  std::string came = Answer(caller, engine->engine).Text();
  const std::string_view wanted = kernel::Trim(row.substr(equals + 3));
  const bool is_taken = (caller.State() & (KX_STATE_STEP_IN_SAFE | KX_STATE_ACCEPT_SAFE)) != 0;
  if (wanted.starts_with('?') || wanted.starts_with('!')) came.insert(0, is_taken ? "! " : "? ");
  KX_Close(caller);
  return Fits(came, wanted) ? "" : "came: " + came;
}

std::string FileOf(const std::string& table) { return SEARCHES "/" + table + ".txt"; }

// Calls visit(installation, row, number of its line).
template <typename Visit>
void ForEachRow(const std::string& table_name, Visit visit) {
  std::istringstream table(Text(FileOf(table_name)));
  std::optional<Installation> installation("");
  int number = 1;
  for (std::string line; std::getline(table, line); ++number) {
    if (line.starts_with('[')) {
      installation.reset();
      installation.emplace(std::string_view(line).substr(1, line.find(']') - 1));
    } else if (!line.empty() && !line.starts_with('#')) {
      visit(*installation, line, number);
    }
  }
}

class Searches : public testing::TestWithParam<std::string> {};

TEST_P(Searches, BringWhatTheTableSays) {
  ForEachRow(GetParam(), [](const Installation& installation, const std::string& row, int number) {
    const std::string wrong = WrongAnswer(installation, row);
    if (wrong.empty()) return;
    ADD_FAILURE_AT(FileOf(GetParam()).c_str(), number) << row << "\n    " << wrong;
  });
}

std::vector<std::string> Tables() {
  std::vector<std::string> names;
  for (const auto& file : fs::directory_iterator(SEARCHES)) {
    if (file.path().extension() == ".txt") names.push_back(file.path().stem());
  }
  return names;
}

// Without any one of the ways to read a line, some search brings something else. A way that none
// needs is one too many, or lacks its search.
TEST(Ways, EachNeedsASearch) {
  std::vector<const single_line::Way*> unneeded;
  for (const single_line::Way& way : single_line::WaysToRead()) unneeded.push_back(&way);
  for (const std::string& name : Tables()) {
    ForEachRow(name, [&](const Installation& installation, const std::string& row, int) {
      if (row.find(" line ") == row.npos) return;
      std::erase_if(unneeded, [&](const single_line::Way* way) {
        indexes::left_out = way;
        return !WrongAnswer(installation, row).empty();
      });
    });
  }
  indexes::left_out = nullptr;
  for (const single_line::Way* way : unneeded) ADD_FAILURE() << "No search needs: " << way->name;
}

INSTANTIATE_TEST_SUITE_P(, Searches, testing::ValuesIn(Tables()),
                         [](const auto& test) { return test.param; });

}  // namespace
}  // namespace api
