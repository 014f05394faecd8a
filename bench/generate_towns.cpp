// Writes sets of invented addresses for measure_real_addresses, as bench/real_sets.h describes
// them: some ten thousand for each country that has a file in bench/towns/, and what people there
// would type for them. The same file always gives the same set.
//
//   generate_towns FOLDER [nld can ...]
//
// A country's file is a grammar of its addresses, from its towns down:
//
//   [parts]
//   tree = Linde | 2x Eike          one is drawn for <tree>, and Eike twice as often
//   [town 30]                       30 towns have these texts:
//   town! = <tree>dam               "!": no other one is like it
//   [street 40]                     40 streets in each town
//   street! & short = Burgemeester <name>laan & Burg <name>ln
//   [address 8]                     8 addresses in each street
//   number = 3x <next> | <same>     from {from} on by steps of {step}
//   floor = 9x | 1 | 2              most have none
//   [written]
//   clean = {street} {number}[-{floor}], {town}
//
// {street} is the address's own text. What stands in [] is left out if the address lacks a text in
// it. A way to write an address, or its `line` in the set, is open only to those that have all
// other texts of it. It must also name one text of each group in `said` that the address has:
// without its flat or firm, another one may be meant. In texts "^" parts the items of an element;
// written it is a blank.
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "bench/large_sets.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace bench {
namespace {

namespace fs = std::filesystem;
using Texts = std::map<std::string, std::string, std::less<>>;
using Ways = std::vector<std::string>;

constexpr size_t kQueriesOfKind = 300;
constexpr char kNumber = '\1';  // stands in a line of the set for the number, to find runs

struct Rule {
  std::string name;
  Ways ways;
};

struct Section {
  std::string name;
  int times = 0;
  std::vector<Rule> rules;

  const Ways* Find(std::string_view rule) const {
    const auto found = std::ranges::find(rules, rule, &Rule::name);
    return found != rules.end() ? &found->ways : nullptr;
  }
};

Ways WaysOf(std::string_view text) {
  Ways ways;
  for (std::string_view way : kernel::Split(text, '|')) {
    way = kernel::Trim(way);
    const size_t digits = kernel::SkipWhile(way, 0, kernel::IsDigit);
    const bool is_frequent = digits > 0 && kernel::CharAt(way, digits) == 'x' &&
                             (digits + 1 == way.size() || way[digits + 1] == ' ');
    const int times = is_frequent ? std::atoi(std::string(way).c_str()) : 1;
    if (is_frequent) way = kernel::Trim(way.substr(digits + 1));
    ways.insert(ways.end(), static_cast<size_t>(times), std::string(way));
  }
  return ways;
}

std::vector<Section> ReadCountry(const fs::path& path) {
  std::vector<Section> sections;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    line = kernel::FromUtf8(line);
    const size_t equals = line.find('=');
    if (line.empty() || line[0] == '#') continue;
    if (line[0] == '[') {
      const size_t blank = line.find(' ');
      const std::string times = blank != line.npos ? line.substr(blank) : "0";
      sections.push_back(
          {line.substr(1, std::min(blank, line.find(']')) - 1), std::atoi(times.c_str()), {}});
    } else if (line[0] == '+') {
      const Ways more = WaysOf(std::string_view(line).substr(1));
      Ways& ways = sections.back().rules.back().ways;
      ways.insert(ways.end(), more.begin(), more.end());
    } else {
      sections.back().rules.push_back({std::string(kernel::Trim(line.substr(0, equals))),
                                       WaysOf(std::string_view(line).substr(equals + 1))});
    }
  }
  if (sections.empty()) Fail("reading " + path.string());
  return sections;
}

std::string TextIn(const Texts& texts, std::string_view name) {
  const auto found = texts.find(name);
  return found != texts.end() ? found->second : "";
}

class Maker {
 public:
  explicit Maker(std::vector<Section> sections) : sections_(std::move(sections)) {}

  void Write(const fs::path& folder, const std::string& name) {
    for (auto town = sections_.begin(); town != sections_.end(); ++town) {
      if (town->name != "town") continue;
      for (int i = 0; i < town->times; ++i) AddTown(town);
    }
    WritePacked(folder / (name + ".set"), Set(kernel::Upper(name)));
    WritePacked(folder / (name + ".csv"), Table());
    WritePacked(folder / (name + "-queries.tsv"), Queries());
  }

 private:
  const Section& Named(std::string_view name) const {
    const auto found = std::ranges::find(sections_, name, &Section::name);
    if (found == sections_.end()) Fail("finding the section " + std::string(name));
    return *found;
  }

  size_t Below(size_t limit) { return random_() % limit; }
  template <typename List>
  const auto& OneOf(const List& list) {
    return list[Below(list.size())];
  }

  std::string DrawnPart(std::string_view name, const Texts& texts) {
    if (name == "next" || name == "same") {
      const char* change = number_ == 0 ? "from" : "step";
      if (number_ == 0 || name == "next") {
        number_ += std::max(std::atoi(TextIn(texts, change).c_str()), 1);
      }
      return std::to_string(number_);
    }
    const Ways* ways = Named("parts").Find(name);
    if (ways == nullptr) Fail("finding the part " + std::string(name));
    return Filled(OneOf(*ways), texts).text;
  }

  struct Text {
    std::string text;
    bool is_whole;  // has all that it names
  };

  // `at` is moved to the bracket that ends this text, or to its end.
  Text Filled(std::string_view way, const Texts& texts, size_t& at) {
    Text filled = {"", true};
    for (; at < way.size() && way[at] != ']'; ++at) {
      if (way[at] == '[') {
        const Text part = Filled(way, texts, ++at);
        if (part.is_whole) filled.text += part.text;
      } else if (way[at] == '{' || way[at] == '<') {
        const size_t end = way.find(way[at] == '{' ? '}' : '>', at);
        const std::string_view name = way.substr(at + 1, end - at - 1);
        if (way[at] == '<') {
          filled.text += DrawnPart(name, texts);
        } else if (const auto found = texts.find(name); found != texts.end()) {
          filled.text += found->second;
          filled.is_whole = filled.is_whole && !found->second.empty();
        } else {
          filled.is_whole = false;
        }
        at = end;
      } else {
        filled.text += way[at];
      }
    }
    return filled;
  }
  Text Filled(std::string_view way, const Texts& texts) {
    size_t at = 0;
    return Filled(way, texts, at);
  }

  // Draws all again until what is to be new is.
  Texts DrawAll(const Section& section, const Texts& above) {
    for (int tries = 0; tries < 1000; ++tries) {
      std::set<std::string> marked;
      const Texts texts = DrawOnce(section, above, marked);
      if (std::ranges::none_of(marked, [&](const auto& text) { return taken_.contains(text); })) {
        taken_.merge(marked);
        return texts;
      }
    }
    Fail("drawing another " + section.name);
  }

  Texts DrawOnce(const Section& section, Texts texts, std::set<std::string>& marked) {
    const std::string scope = texts["town"];
    for (const Rule& rule : section.rules) {
      const std::string drawn = Filled(OneOf(rule.ways), texts).text;
      const auto names = kernel::Split(rule.name, '&'), parts = kernel::Split(drawn, '&');
      for (size_t i = 0; i < names.size(); ++i) {
        std::string name(kernel::Trim(names[i]));
        const std::string text(i < parts.size() ? kernel::Trim(parts[i]) : "");
        if (name.back() == '!') {
          name.pop_back();
          marked.insert(scope + "," + name + "=" + text);
        }
        texts[name] = text;
      }
    }
    return texts;
  }

  // With the streets and addresses whose sections follow the town's.
  void AddTown(std::vector<Section>::const_iterator section) {
    const Texts town = DrawAll(*section, {});
    for (++section; section != sections_.end() && section->name == "street"; section += 2) {
      for (int i = 0; i < section->times; ++i) AddStreet(section[1], DrawAll(section[0], town));
    }
  }

  void AddStreet(const Section& section, const Texts& street) {
    number_ = 0;
    for (int i = 0; i < section.times; ++i) addresses_.push_back(DrawAll(section, street));
  }

  std::string LineOf(const Texts& address) { return Suiting(*Named("set").Find("line"), address); }

  // The first way that the address has all texts for, or "".
  std::string Suiting(const Ways& ways, const Texts& address) {
    for (const std::string& way : ways) {
      Text text = Filled(way, address);
      if (text.is_whole) return std::move(text.text);
    }
    return {};
  }

  // Houses that differ only in their numbers become runs, {2..20/2}.
  std::string Set(const std::string& name) {
    std::map<std::string, std::vector<int>> numbers;
    for (Texts address : addresses_) {
      const int number = std::atoi(address["number"].c_str());
      const bool is_number = number > 0 && std::to_string(number) == address["number"];
      if (is_number) address["number"] = kNumber;
      numbers[LineOf(address)].push_back(number);
    }
    std::string text = "@set " + name + " date=15/03/2026\n@order\n" +
                       Named("set").Find("order")->front() +
                       "\n@settings file=" + Named("set").Find("settings")->front() + "\n@data\n";
    for (auto& [line, those] : numbers) {
      std::ranges::sort(those);
      for (size_t i = 0, next; i < those.size(); i = next) {
        const int step = i + 1 < those.size() ? those[i + 1] - those[i] : 0;
        for (next = i + 1; next < those.size() && those[next] - those[next - 1] == step;) ++next;
        std::string run = std::to_string(those[i]);
        if (next - i > 2 && line.back() == kNumber) {
          run = kernel::Format("{%d..%d/%d}", those[i], those[next - 1], step);
        } else {
          next = i + 1;
        }
        const size_t at = line.find(kNumber);
        text += (at == line.npos ? line : line.substr(0, at) + run + line.substr(at + 1)) + "\n";
      }
    }
    return text + "@dictionary\nkeywords=O11\n";
  }

  static std::string AsWritten(std::string text) {
    std::ranges::replace(text, '^', ' ');
    std::string written;
    for (const char c : text) {
      const bool is_needless = c == ' ' && (written.empty() || written.back() == ' ');
      if (!is_needless) written += c;
    }
    return std::string(kernel::Trim(written));
  }

  std::string Table() {
    const std::vector<Rule>& columns = Named("columns").rules;
    std::string text = "id";
    for (const Rule& column : columns) text += "," + column.name;
    for (size_t i = 0; i < addresses_.size(); ++i) {
      text += "\n" + std::to_string(i + 1);
      for (const Rule& column : columns) {
        text += ",\"" + AsWritten(Suiting(column.ways, addresses_[i])) + "\"";
      }
    }
    return text + "\n";
  }

  std::string Queries() {
    std::string text = "kind\ttext\tid\n";
    const Section& written = Named("written");
    for (const Rule& rule : written.rules) AddQueries(rule.name, rule.ways, text);
    for (const char* kind : {"abbreviated", "one-typo", "two-typos", "wrong-postcode", "absent"}) {
      if (written.Find(kind) == nullptr) AddQueries(kind, *written.Find("clean"), text);
    }
    return text;
  }

  void AddQueries(const std::string& kind, const Ways& ways, std::string& text) {
    for (size_t added = 0, tries = 0; added < kQueriesOfKind && tries < 30'000; ++tries) {
      const size_t chosen = Below(addresses_.size());
      Texts address = addresses_[chosen];
      if (kind.ends_with("-typo") || kind.ends_with("-typos")) {
        for (int slips = kind.starts_with("two") ? 2 : 1; slips > 0; --slips) {
          Misspell(address[Below(3) > 0 && !address["street"].empty() ? "street" : "town"]);
        }
      }
      if (kind == "wrong-postcode") address["postcode"] = TextIn(OneOf(addresses_), "postcode");
      if (kind == "absent" && !MakeAbsent(address, added % 2 == 0)) continue;
      const std::string& way = OneOf(ways);
      const Text filled = Filled(way, address);
      if (!filled.is_whole || !SaysAll(way, address)) continue;
      std::string query = AsWritten(filled.text);
      if (kind == "abbreviated") query = Abbreviated(query);
      text += kind + "\t" + query + "\t";
      text += (kind == "absent" ? "" : std::to_string(chosen + 1)) + "\n";
      ++added;
    }
  }

  // Without its flat or firm, another address may be meant.
  bool SaysAll(std::string_view way, const Texts& address) const {
    return std::ranges::all_of(*Named("set").Find("said"), [&](const std::string& names) {
      const auto texts = kernel::Split(names, ' ');
      return TextIn(address, texts[0]).empty() || std::ranges::any_of(texts, [&](auto name) {
               return way.find("{" + std::string(name) + "}") != way.npos;
             });
    });
  }

  // Neighbouring letters change places, or one of them is dropped, doubled or another one.
  void Misspell(std::string& text) {
    for (int tries = 0; tries < 50; ++tries) {
      const size_t at = Below(text.size());
      if (at == 0 || at + 1 >= text.size() || !kernel::IsLetter(text[at]) ||
          !kernel::IsLetter(text[at + 1]) || text[at] == text[at + 1]) {
        continue;
      }
      const size_t way = Below(4);
      if (way == 0) std::swap(text[at], text[at + 1]);
      if (way == 1) text.erase(at, 1);
      if (way == 2) text.insert(at, 1, text[at]);
      if (way == 3) text[at] = static_cast<char>('a' + Below(26));
      return;
    }
  }

  // A number that the street lacks, or a street that the town lacks.
  bool MakeAbsent(Texts& address, bool by_number) {
    if (address["street"].empty() || address["number"].empty()) return false;
    address["firm"].clear();  // which may well be in the street
    const std::string& changed = address[by_number ? "number" : "street"] =
        by_number ? std::to_string(1 + Below(200)) : TextIn(OneOf(addresses_), "street");
    return !changed.empty() && std::ranges::none_of(addresses_, [&](const Texts& other) {
      return TextIn(other, "town") == address["town"] &&
             TextIn(other, "street") == address["street"] &&
             (!by_number ||
              std::atoi(TextIn(other, "number").c_str()) == std::atoi(changed.c_str()));
    });
  }

  std::string Abbreviated(std::string text) {
    text = kernel::Lower(kernel::Fold(0, 0, text));
    for (const Rule& rule : Named("short").rules) {
      for (size_t at = 0; (at = text.find(rule.name, at)) != text.npos; ++at) {
        if (!kernel::IsLetter(kernel::CharAt(text, at + rule.name.size()))) {
          text.replace(at, rule.name.size(), OneOf(rule.ways));
        }
      }
    }
    return text;
  }

  static void WritePacked(const fs::path& path, const std::string& text) {
    std::ofstream(path) << kernel::ToUtf8(text);
    RunProgram({"gzip", "-nf", path}, "/dev/null");
  }

  std::vector<Section> sections_;
  std::vector<Texts> addresses_;
  std::set<std::string> taken_;
  int number_ = 0;
  std::mt19937 random_;
};

}  // namespace
}  // namespace bench

int main(int argc, char** argv) {
  if (argc < 2 || argv[1][0] == '-') {
    std::cerr << "Usage: generate_towns FOLDER [COUNTRY...]\n"
                 "Countries are the files in bench/towns; without any, all of them are made.\n";
    return 2;
  }
  std::vector<std::string> names(argv + 2, argv + argc);
  for (const auto& file : std::filesystem::directory_iterator(INVENTED_TOWNS)) {
    if (argc == 2) names.push_back(file.path().stem());
  }
  std::filesystem::create_directories(argv[1]);
  for (const std::string& name : names) {
    const auto file = std::filesystem::path(INVENTED_TOWNS) / (name + ".txt");
    bench::Maker(bench::ReadCountry(file)).Write(argv[1], name);
  }
  return 0;
}
