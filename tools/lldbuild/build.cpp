/*
 * Turns one input into the files of a data set and its companions, or into an error text.
 * BuildDataSet reads the input into a DataSet, writes stores and companions through OutputFiles,
 * reads the input a second time to compare it with what was written, and only then commits.
 * Helpers report failure by throwing, and BuildDataSet catches it, so any failure skips the
 * commit.
 */
#include "tools/lldbuild/build.h"

#include <fstream>
#include <new>

#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/indexes/dictionary_file.h"
#include "tools/lldbuild/indexes/typedown_index.h"
#include "tools/lldbuild/input/data_set.h"
#include "tools/lldbuild/output_files.h"
#include "tools/lldbuild/read_back.h"

namespace lldbuild {

namespace {

// Of writing to the directory.
void Require(KXStatus status, const OutputFiles& files) {
  if (status != 0) throw InputError(files.Directory().string() + ": " + KXErrorText(status));
}

// By this a file that was made from other input is known, also when that has the same date.
std::string BuildOf(const DataSet& set) {
  // Sixteen hexadecimal digits with leading zeros: a checksum of 31 becomes 000000000000001f.
  return kernel::Format("%016llx", static_cast<unsigned long long>(set.checksum));
}

std::string BaseSettings(const DataSet& set) {
  KXIni settings = kernel::IniFromText(set.settings);
  // The build goes into the default section, from which the settings are then turned back into
  // text.
  if (KXIniSetStr(settings, KXDefaultSection(), "Build", BuildOf(set).c_str()) != 0) {
    throw std::bad_alloc();
  }
  return kernel::IniToText(settings);
}

// What companions of a base set are stands in its own settings. Their own tell them apart when one
// has been copied over another.
std::string CompanionSettings(const DataSet& set, const std::string& file) {
  return "[KXDefault]\nDate=" + set.date + "\nBuild=" + BuildOf(set) + "\nFile=" + file + "\n";
}

void WriteStores(const DataSet& set, OutputFiles& files) {
  SetDescription description;
  description.name = set.name;
  description.date = set.date_number;
  description.build = set.checksum;
  const std::string base_settings = BaseSettings(set);
  description.settings = base_settings;
  // This index must live until the loop ends, as each additional set's index is given a pointer to
  // it.
  TypedownIndex typedown(set.store, set.typedown);
  description.typedown = typedown.Content();
  Require(WriteBaseSet(set.store, description, files), files);
  for (const auto& additional : set.additional) {
    // The description is reused: date and build stay those of the base set, while name, key,
    // suppression, settings and typedown are replaced for each set.
    description.name = additional->name;
    description.key = additional->key;
    description.suppression = additional->suppression;
    const std::string settings = CompanionSettings(set, additional->name + ".ads");
    description.settings = settings;
    TypedownIndex own_typedown(additional->store, set.typedown, &typedown);
    description.typedown = own_typedown.Content();
    Require(WriteAdditionalSet(additional->store, description, files), files);
  }
}

void WriteCompanion(const DataSet& set, const std::string& name, std::span<const uint8_t> bytes,
                    OutputFiles& files) {
  std::string_view content(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  Require(files.Write(name, {&content, 1}, CompanionSettings(set, name)), files);
}

void WriteDictionaries(const DataSet& set, OutputFiles& files) {
  // One maker serves the base set and all additional sets, so their words are formed alike.
  const WordMaker maker(set.dictionary);
  auto write = [&](const std::string& name, const StoreTree& tree, bool only_places) {
    std::vector<WordList> lists = GatherWords(tree, set.dictionary, maker, only_places);
    WriteCompanion(set, name, WriteDictionaryFile(tree, maker, std::move(lists)), files);
  };
  write(set.name + ".bkx", set.store, false);
  // The second dictionary takes the same tree but only the words of places.
  if (set.dictionary.builtin) write(set.name + ".bkb", set.store, true);
  for (const auto& additional : set.additional) {
    // A suppression set gets no dictionary.
    if (!additional->suppression) write(additional->name + ".bkx", additional->store, false);
  }
}

void WriteCompanions(const DataSet& set, OutputFiles& files) {
  WriteDictionaries(set, files);
  for (const ExtraDataFile& file : set.extra_data) {
    // Extra data files bring their full name, whereas keys and address books get their extension
    // here.
    WriteCompanion(set, file.name, file.content, files);
  }
  for (const auto& [name, keys] : set.key_files) {
    WriteCompanion(set, keys.Name() + ".kfx", keys.Content(), files);
  }
  for (const AddressBookFile& book : set.books) {
    WriteCompanion(set, book.name + ".abk", book.content, files);
  }
}

// Calls read(file) with the input from its beginning.
template <typename Read>
void WithInput(const std::filesystem::path& input, Read read) {
  auto refuse = [&](const char* why) { throw InputError(input.string() + ": " + why); };
  // With an error code a missing file does not throw here. It passes the next test and is refused
  // when it cannot be opened, with the reason.
  std::error_code missing;
  const std::filesystem::file_status kind = std::filesystem::status(input, missing);
  if (std::filesystem::exists(kind) && !std::filesystem::is_regular_file(kind)) {
    refuse("expected a file that can be read twice, not a folder or a pipe");
  }
  // Binary mode keeps line ends as they are on every platform.
  std::ifstream stream(input, std::ios::binary);
  if (!stream) refuse(KXErrorText(ReadingFailure(input)));
  InputFile file(stream, input.string());
  read(file);
}

}  // namespace

BuildReport BuildDataSet(const std::filesystem::path& input,
                         const std::filesystem::path& directory) {
  BuildReport report;
  try {
    DataSet set;
    WithInput(input, [&](InputFile& file) { ReadDataSet(file, input.parent_path(), set); });
    // The output is set up only after the input has been read, so faulty input does not even
    // create the directory.
    OutputFiles files(directory);
    WriteStores(set, files);
    WriteCompanions(set, files);
    // The stream is opened anew for the second reading, which has to come before the commit: a
    // difference must leave the old files in place.
    WithInput(input, [&](InputFile& file) { ReadBack(file, set, files.Folder()); });
    Require(files.Commit(), files);
    // Remarks are handed over only on success; after an error the report holds the error alone.
    report.remarks = std::move(set.remarks);
  } catch (const std::exception& error) {
    report.error = error.what();
  }
  return report;
}

}  // namespace lldbuild
