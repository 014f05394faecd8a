// Where a key of a data set's settings is looked for. The first place that has it gives its whole
// value; nothing is merged.
//
//   1. the configuration: [<own text>.Section], then [Override.Section]
//   2. the data set, for this version of the module: [5.40.Section]
//   3. the data set: [Section]
//   4. [5.40.Common] and [Common], when the section is that of a data set or of a data map
//
// In each section the key is tried with the language in front and as it stands, before that for
// uncertified use as NonCertKey; in the configuration each of these first with the data set's name
// in front, so that one file can hold values for several data sets.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/settings.h"
#include "kernel/ini/ini.h"

struct DDFInstance {
  KXIni data = {}, overrides = {};  // without a key prefix and the fall-back to KXDefault
  std::string overrideText = {}, language = {};
  std::string set = {};       // name of the data set's own section; may be empty
  std::string identity = {};  // equal for instances that read the same settings in the same way
  std::set<std::string>* asked = nullptr;  // as DDFCreateInstance has it
};

namespace settings {

enum class Common { kIfAllowed, kNever };  // step 4 above

// The keys of one section, with a view of its own on the texts.
class Section {
 public:
  Section(const DDFInstance& instance, std::string_view name, bool uncertified = false,
          Common common = Common::kIfAllowed);
  Section(const Section&) = delete;
  Section& operator=(const Section&) = delete;

  const std::string& Name() const { return name_; }
  // Whether the section stands anywhere but in Common.
  bool Exists() const { return exists_; }
  // The lines of a value, at least one; none when the key is absent.
  std::vector<std::string> Lines(std::string_view key, DDFSettingPlace* found = nullptr);

 private:
  struct Place {
    KXIni* text;
    std::string section;
  };
  void AddPlace(KXIni& text, std::string section);

  std::string name_;
  KXIni data_, overrides_;
  std::vector<Place> places_;
  bool exists_ = false;
  std::set<std::string>* asked_;
  // What stands in front of a key, in the order in which the forms are tried.
  std::vector<std::string> data_prefixes_, override_prefixes_;
};

}  // namespace settings
