// The display language. English is built in; any other is a resource file beside the program
// (kernel/program/resource_file.h) with one group, [Texts], named from the program's key and the
// language's dialling code: KXZIM031.lng. A choice from the menu acts at the next start.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "gui/framework/base/texts.h"
#include "kernel/types.h"

inline constexpr KXStatus kNoLocalisedResources = -4210;

struct XLanguage {
  std::string name;
  uint16_t number = 0;
};

class CBabelFish {
 public:
  ~CBabelFish() { Unload(); }

  // Takes the language from the option -LANGUAGE:, else from the user's store.
  bool Init(const std::string& program_key, int argc, const char* const* argv);
  // Those of the kernel's languages that are built in or installed.
  const std::vector<XLanguage>& BuildLanguageList();
  uint16_t Current() const { return current_; }

  bool SetLanguage(uint16_t number);
  // For a language from the configuration, which yields to the user's own choice.
  bool SetLanguageIfDefaulted(uint16_t number);
  // Brings the kernel, once it is started, and the display to one language.
  bool SyncLanguage();
  // Stores a language for the next start, if `confirm` agrees to the notice, which is in that
  // language. False when it is not installed.
  bool OnLanguageCommand(uint16_t number, const std::function<bool(const std::string&)>& confirm);
  bool Unload();

 private:
  std::string FileName(uint16_t number) const;
  std::optional<gui::Translation> Load(uint16_t number) const;

  std::string base_name_;
  uint16_t current_ = 0;
  bool defaulted_ = false;
  std::vector<XLanguage> languages_;
};
