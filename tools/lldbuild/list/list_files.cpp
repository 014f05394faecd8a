// The files of a list: its text, the settings, and the data set that is made of it.
#include <fstream>
#include <sstream>

#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/files/current_folder.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/list_to_set.h"

namespace lldbuild {

namespace {

constexpr std::string_view kMark = "# Made of a list by lldbuild --list, which replaces this file.";

// The settings of these files, parted by blanks.
SettingsText SettingsIn(const std::filesystem::path& folder, std::string_view files) {
  std::istringstream nothing;
  InputFile input(nothing, folder.string());
  SettingsText settings;
  for (std::string_view file : kernel::Split(files, ' ')) settings.ReadFile(input, folder, file);
  return settings;
}

std::string ContentOf(const std::filesystem::path& list) {
  std::ifstream stream(list, std::ios::binary);
  std::ostringstream content;
  const bool is_empty = stream.is_open() && stream.peek() == EOF && !stream.bad();
  if (!is_empty && !(content << stream.rdbuf())) {
    throw InputError(list.string(), KXErrorText(ReadingFailure(list)));
  }
  return content.str();
}

// What stands above the addresses.
std::string HeadOf(const ListCountry& country) {
  KXDate today;
  KXDateToday(&today);
  std::string head(kMark);
  head.append("\n@set ").append(country.data_set).append(" date=");
  head += kernel::DateText("dd/mm/yyyy", today) + "\n@order\n";
  head.append(country.order).append("\n@settings file=");
  for (std::string_view file : kernel::Split(country.settings, ' ')) {
    head.append("settings/").append(file).append(" ");
  }
  head.back() = '\n';
  return head + "@data\n";
}

void WriteSet(const std::filesystem::path& set, const std::string& text) {
  std::error_code error;
  const bool is_file = std::filesystem::is_regular_file(set, error);
  const bool is_device = !is_file && std::filesystem::exists(set, error);  // such as /dev/null
  std::string first;
  if (is_file) std::getline(std::ifstream(set), first);
  if (!first.empty() && first != kMark)
    throw InputError(set.string(), "is there already, and was not made of a list");
  const std::filesystem::path old = is_file ? std::filesystem::canonical(set) : set;
  std::filesystem::path fresh = old;
  if (!is_device) fresh += ".new";  // so that a full disk leaves the old one
  const bool is_planted = kernel::IsPlantedLink(set) || kernel::IsPlantedLink(fresh);
  if (is_planted) throw InputError(set.string(), KXErrorText(kFileInUse));
  std::ofstream stream(fresh, std::ios::binary);
  const bool is_written = (stream << text).flush().good();
  stream.close();
  error.clear();
  if (is_written && !is_device) std::filesystem::rename(fresh, old, error);
  if (is_written && !error) return;
  if (!is_device) std::filesystem::remove(fresh, error);
  throw InputError(set.string(), KXErrorText(kWriteFailed));
}

}  // namespace

CountryWords WordsIn(const std::filesystem::path& folder, const ListCountry& country) {
  return {country, SettingsIn(folder, country.settings), SettingsIn(folder, country.towns)};
}

ListReport WriteSetOfList(const std::filesystem::path& list, const std::filesystem::path& set,
                          const CountryWords& words) {
  ListReport report;
  try {
    const std::string addresses = AddressesOfList(ContentOf(list), list.string(), words, report);
    WriteSet(set, HeadOf(words.Country()) + addresses);
  } catch (const InputError& error) {
    const std::string place = error.has_place ? "" : list.string() + ": ";
    return {.error = place + error.what(), .remarks = {}, .summary = {}};
  } catch (const std::exception& error) {
    return {.error = error.what(), .remarks = {}, .summary = {}};
  }
  return report;
}

ListReport WriteSetOfList(const std::filesystem::path& list, const std::filesystem::path& set,
                          const ListCountry& country) {
  const std::filesystem::path settings = set.parent_path() / "settings";
  try {
    if (!std::filesystem::exists(settings / country.towns)) {
      throw InputError(set.string(),
                       "expected beside it the folder share/zel/examples/settings, with " +
                           std::string(country.towns));
    }
    return WriteSetOfList(list, set, WordsIn(settings, country));
  } catch (const std::exception& error) {
    return {.error = error.what(), .remarks = {}, .summary = {}};
  }
}

}  // namespace lldbuild
