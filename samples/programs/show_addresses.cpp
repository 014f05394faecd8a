// Shows an address of each sample country in two of its layouts, with its extra data items. It
// goes on where local_engine.h has found the address: its lines, its extra data.
//
//   show_addresses                      every country
//   show_addresses GBR 12 high street   the first address with these words in a data map
//
// The installation is the one that the environment variable KXWSERVE names; ./run sets it.
#include <unistd.h>

#include <cstdio>
#include <optional>
#include <string>
#include <utility>

#include "kernel/error.h"
#include "kernel/list.h"
#include "kernel/program/command_line.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "samples/programs/console_frames.h"
#include "samples/programs/local_engine.h"

namespace {

using samples::Address;
using samples::Country;
using samples::Engine;
using samples::kLanguage;

constexpr size_t kFrameWidth = 33;  // two frames fit 80 columns
constexpr size_t kLabelWidth = 25;

struct Question {
  std::string_view data_map;
  std::string_view words;  // UTF-8
};

constexpr Question kTour[] = {
    {"AUS", "sample accountants"},    {"CAN", "assurances exemple"},
    {"DNK", "havnegade 7 1 tv"},      {"FRX", "12 bis rue de l'église"},
    {"DEU", "bäckerei beispiel"},     {"IRL", "18 sample road apartment 2"},
    {"LUX", "boulangerie exemple"},   {"NLD", "hoofdstraat 17 b"},
    {"NZL", "example lawyers"},       {"SGF", "quay tower"},
    {"ESP", "calle mayor 2 1º izda"}, {"USA", "200 main st apt 5"},
    {"GBR", "sample bakery"},         {"GBN", "kim sample 12a station road"},
};

void Print(const std::string& utf8) { std::fputs(utf8.c_str(), stdout); }

std::string Bold(const std::string& utf8) {
  return isatty(STDOUT_FILENO) != 0 ? "\033[1m" + utf8 + "\033[0m" : utf8;
}

KXStatus ShowLines(const Country& country, Address& address) {
  std::vector<samples::Frame> frames;
  for (uint16_t variation = 1; variation <= 2; ++variation) {
    FMTLoadVariationLayout load{.instance = country.formatter.get(), .variation = variation};
    RETURN_IF_ERROR(FMTDispatch(load));
    KXFAddr formatted;
    const FMTFormatAddress format{.instance = country.formatter.get(),
                                  .layout = load.layout.get(),
                                  .data = &address.data,
                                  .address = &formatted};
    RETURN_IF_ERROR(FMTDispatch(format));

    samples::Frame& frame = frames.emplace_back();
    frame.title = FMTGetLayoutComment(*load.layout);
    for (const KXFAddr::Line& line : formatted.lines) {
      if (!line.text.empty()) frame.lines.push_back(line.text);
    }
  }
  Print(samples::DrawFrames(frames, kFrameWidth));
  return 0;
}

void ShowValues(const AddenzaSetResult& result) {
  constexpr char kFontHint = 1;  // ends the part of a description that is for people
  std::string label = result.set->description.substr(0, result.set->description.find(kFontHint));
  for (const AddenzaResultLine& line : result.lines) {
    for (const AddenzaFieldValue& value : line.values) {
      if (value.field == nullptr || kernel::Trim(value.text).empty()) continue;
      const bool named = line.values.size() > 1 && !value.field->description.empty();
      const std::string text = (named ? value.field->description + ": " : "") + value.text;
      Print("    " + samples::Padded(std::exchange(label, ""), kLabelWidth) + "  " +
            kernel::ToUtf8(text) + "\n");
    }
  }
}

// Most sets know nothing about most addresses, so their statuses are not shown.
KXStatus ShowExtraData(const Country& country, const Address& address) {
  std::unique_ptr<AddenzaSets> sets;
  KXStatus status = country.addenza->CreateSets(*country.map, kLanguage, &sets);
  if (status != 0) return status;
  for (const AddenzaSetDef& set : sets->Definitions()) {
    if (status = sets->Open(set.code); status != 0) return status;
  }

  const AddenzaLookupKey key{.data = &address.data, .reference = &address.reference};
  std::span<const AddenzaSetResult> results;
  if (status = sets->Lookup({&key, 1}, false, &results); status != 0) return status;
  for (const AddenzaSetResult& result : results) ShowValues(result);
  return 0;
}

void ListDataMaps(const Engine& engine) {
  for (const HKDataMap_t& map : engine.installed->maps) {
    Print("  " + map.name + "  " + kernel::ToUtf8(map.description) + "\n");
  }
}

// Above 0 when the question has no answer, which the person has then been told.
KXStatus Answer(const Engine& engine, const Question& question) {
  constexpr KXStatus kNoAnswer = 1;
  const std::string words(question.words);
  const HKDataMap_t* map = HKHFindDataMap(question.data_map, engine.installed->maps);
  if (map == nullptr) {
    Print("There is no data map \"" + std::string(question.data_map) + "\". These are there:\n");
    ListDataMaps(engine);
    return kNoAnswer;
  }

  Country country;
  std::optional<Address> address;
  KXStatus status = OpenCountry(engine, *map, country);
  if (status == 0) status = FindAddress(country, kernel::FromUtf8(words), address);
  if (status != 0) return status;
  if (!address) {
    Print("No address of " + map->name + " has the words \"" + words + "\".\n");
    return kNoAnswer;
  }

  Print("\n" + Bold(kernel::ToUtf8(map->description)) + "  ·  " + map->name + " " + words + "\n");
  status = ShowLines(country, *address);
  return status != 0 ? status : ShowExtraData(country, *address);
}

KXStatus Tour(const Engine& engine) {
  for (const Question& question : kTour) {
    RETURN_IF_ERROR(Answer(engine, question));
  }
  Print("\nAll places and people are invented. Try your own words: ./run GBR 12 high street\n");
  return 0;
}

void ShowErrorHistory() {
  KXList* history = nullptr;
  if (KXErrorHistoryList(0, &history) != 0) return;
  for (const std::string& line : kernel::ListTexts(kernel::List(history).get())) {
    std::fprintf(stderr, "%s\n", kernel::ToUtf8(line).c_str());
  }
}

KXStatus Run(int argc, char** argv) {
  std::string data_map, words, option, value;
  kernel::ArgumentReader arguments(argc, argv, nullptr);
  while (KXStatus argument = arguments.Next(&option, &value)) {
    if (argument == kArgumentHelp) {
      Print("show_addresses [DATAMAP [WORD...]]    without arguments: one address a country\n");
      return 0;
    }
    if (argument != kArgumentPlain) continue;
    if (data_map.empty()) {
      data_map = value;
    } else {
      words += (words.empty() ? "" : " ") + value;
    }
  }

  Engine engine;
  RETURN_IF_ERROR(StartEngine(engine));
  return data_map.empty() ? Tour(engine) : Answer(engine, {data_map, words});
}

}  // namespace

int main(int argc, char** argv) {
  KXStatus status =
      KXKernelStartArgs("show_addresses", "1.00", "(1)", kStartIniOptional, argc, argv);
  if (status == 0) {
    // The engine also reports what it can do without, such as the post office's libraries. That is
    // only worth reading after a failure.
    constexpr uint32_t kHistoryWithoutLog = 3;
    KXSetThreadErrorFlags(kHistoryWithoutLog);
    status = Run(argc, argv);
    if (status < 0) ShowErrorHistory();
  }
  KXKernelStop(status);
  return status == 0 ? 0 : 1;
}
