/*
 * Picks the display language at start, loads its texts and keeps display and kernel in step.
 * SetLanguage makes the change: it reads the texts through Load, has a running kernel accept the
 * same number, and then replaces the translation and current_. Init must come first, since file
 * names are built from the base_name_ it sets. defaulted_ records that the user made no usable
 * choice, which lets a configured language or the kernel's own take over later.
 */
#include "gui/framework/base/language.h"

#include <algorithm>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/list.h"
#include "kernel/program/command_line.h"
#include "kernel/program/language.h"
#include "kernel/program/resource_file.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

constexpr uint16_t kBuiltInLanguage = dialling::kEnglish;
constexpr uint32_t kLastLanguage = 999;
constexpr char kLanguageKey[] = "Language";
constexpr char kLanguageFileExtension[] = "!lng";
constexpr char kTextGroup[] = "Texts";

// 0 when the arguments name none.
uint16_t LanguageOption(int argc, const char* const* argv) {
  uint16_t chosen = 0;
  kernel::ArgumentReader reader(argc, argv, nullptr);
  std::string option, value;
  // The last valid option wins. A number out of range is passed over, so 31 followed by 5000 gives
  // 31.
  for (KXStatus kind; (kind = reader.Next(&option, &value)) != kArgumentEnd;) {
    if (kind != kArgumentKernel || !kernel::EqualNoCase(option, "LANGUAGE")) continue;
    const int32_t number = kernel::ToLong(value);
    if (number > 0 && number < static_cast<int32_t>(kLastLanguage))
      chosen = static_cast<uint16_t>(number);
  }
  return chosen;
}

}  // namespace

bool CBabelFish::Init(const std::string& program_key, int argc, const char* const* argv) {
  if (!base_name_.empty()) return true;
  base_name_ = program_key;

  const CAppCommon& common = CAppCommon::Instance();
  const uint16_t option = LanguageOption(argc, argv);
  const uint32_t chosen = option != 0 ? option : common.ReadRegistryDWORD("", kLanguageKey, 0);
  // With no option and nothing stored, chosen is 0 and SetLanguage is not tried. A language that
  // cannot be set also counts as no choice.
  defaulted_ = chosen == 0 || chosen > kLastLanguage || !SetLanguage(static_cast<uint16_t>(chosen));
  if (defaulted_) {
    SetLanguage(kBuiltInLanguage);
  } else if (option != 0) {
    common.WriteRegistryDWORD("", kLanguageKey, option);
  }
  return true;
}

std::string CBabelFish::FileName(uint16_t number) const {
  return kernel::Format("%s%03u", base_name_.c_str(), number);
}

std::optional<gui::Translation> CBabelFish::Load(uint16_t number) const {
  gui::Translation translation;
  // An empty translation leaves the built-in texts in use, whereas no value at all means that the
  // file could not be read.
  if (number == kBuiltInLanguage) return translation;

  KXIni file;
  if (!kernel::ReadResourceFile(FileName(number).c_str(), kLanguageFileExtension, file)) return {};
  for (const std::string& key : kernel::IniKeys(file, kTextGroup)) {
    const int32_t text_number = kernel::ToLong(key);
    // Text numbers have 16 bits. Without this test the key 65536 would wrap to 0 in the cast.
    if (text_number <= 0 || text_number > UINT16_MAX) continue;
    translation[static_cast<uint16_t>(text_number)] =
        kernel::UnescapeResource(kernel::IniValue(file, kTextGroup, key.c_str()));
  }
  return translation;
}

const std::vector<XLanguage>& CBabelFish::BuildLanguageList() {
  languages_.clear();
  const kernel::List known(KXLanguageList());
  for (uint32_t i = 0; known && i < KXListCount(known.get()); ++i) {
    const auto& entry = *static_cast<const KXLanguageEntry*>(KXListItemPtr(known.get(), i));
    if (entry.code == kBuiltInLanguage ||
        KXFileExists(KXProgramDir(), FileName(entry.code).c_str(), kLanguageFileExtension)) {
      languages_.push_back({entry.name, entry.code});
    }
  }
  return languages_;
}

bool CBabelFish::SetLanguage(uint16_t number) {
  // This returns before the kernel is asked, which is why SyncLanguage sets the kernel itself.
  if (number == current_) return true;

  std::optional<gui::Translation> translation = Load(number);
  const bool kernel_runs = KXStartCount() > 0;
  // The kernel is asked only once the texts are there. Nothing on display has changed yet, so a
  // failure leaves the old texts and current_ in place.
  const bool usable =
      translation && (!kernel_runs || (KXLanguageKnown(number) && KXSetLanguage(number) == 0));
  if (!usable) {
    CErrorLog::Instance().Report(kNoLocalisedResources, FileName(number) + ".lng", true);
    return false;
  }

  gui::SetTranslation(std::move(*translation));
  current_ = number;
  CAppCommon::Instance().LoadProductStrings();
  return true;
}

bool CBabelFish::SetLanguageIfDefaulted(uint16_t number) {
  if (!defaulted_) return true;
  // Cleared before the attempt, so only the first call can act, even if it fails.
  defaulted_ = false;
  return SetLanguage(number);
}

bool CBabelFish::SyncLanguage() {
  const uint16_t of_kernel = KXCurrentLanguage();
  const bool follows_kernel = defaulted_ || current_ == 0;
  const auto& installed = BuildLanguageList();
  const uint16_t wanted = follows_kernel ? of_kernel : current_;
  const bool has_texts =
      std::ranges::find(installed, wanted, &XLanguage::number) != installed.end();
  if (!SetLanguage(has_texts ? wanted : kBuiltInLanguage)) return false;

  // Names of data and messages of the engine stand in the same windows as the program's texts.
  const bool is_american = follows_kernel && !has_texts && of_kernel == dialling::kUsEnglish;
  // A language set before the kernel started is known to the display alone, so the kernel is told
  // here. If it runs in US English without texts for that, the display takes the built-in English
  // and this call is left out.
  return is_american || KXSetLanguage(current_) == 0;
}

bool CBabelFish::OnLanguageCommand(uint16_t number,
                                   const std::function<bool(const std::string&)>& confirm) {
  const CAppCommon& common = CAppCommon::Instance();
  if (number == current_) {
    // This takes back another choice that was made since the start.
    const bool other_stored = common.ReadRegistryDWORD("", kLanguageKey, number) != number;
    // With nothing stored, the read yields number itself and nothing is written.
    return !other_stored || common.WriteRegistryDWORD("", kLanguageKey, number);
  }
  const auto& installed = BuildLanguageList();
  if (std::ranges::find(installed, number, &XLanguage::number) == installed.end()) return false;
  // Loaded for the notice alone; the texts on display stay.
  const std::optional<gui::Translation> translation = Load(number);
  if (!translation) return false;

  const auto translated = translation->find(text::kLanguageAtRestart.number);
  const std::string notice =
      translated != translation->end() ? translated->second : text::kLanguageAtRestart.english;
  // A refusal stores nothing and still counts as success.
  if (!confirm(gui::FillIn(notice, {common.short_product_name}))) return true;
  return common.WriteRegistryDWORD("", kLanguageKey, number);
}

bool CBabelFish::Unload() {
  gui::SetTranslation({});
  // With 0 here the next SetLanguage loads again, even for the language shown last.
  current_ = 0;
  return true;
}
