/*
 * Answers requests for settings in two steps. Creating an instance fixes the texts to read and an
 * identity made from their contents; a record request extends that identity to a cache key and
 * parses only when the cache has nothing for it. Private requests take the same path through Load
 * but leave the cache alone. A refusal travels back as a status, together with the place of the
 * setting that caused it.
 */
#include "engine/settings/settings.h"

#include "engine/settings/lookup.h"
#include "engine/settings/record_cache.h"
#include "engine/settings/records/record_readers.h"
#include "kernel/error.h"
#include "kernel/ini/section_values.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace {

constexpr kernel::TranslatedMessage kMessages[] = {
    {kInvalidSetting,
     {"Invalid Definition in data file", nullptr,
      u"Définition incorrecte dans le fichier de données"_w}},
    {kInvalidRule, {"Priority rule is invalid"}},
    {kAmbiguousRule, {"Priority rule evaluation is ambiguous"}},
};

const KXModuleTexts kModuleTexts(kernel::TextOfMessage<kMessages>);

// Without the section, the key prefix and the mode that the caller's view happens to have.
KXIni OwnView(const KXIni& ini) {
  KXIni view;
  view.text = ini.text;
  KXIniSetMode(view, kIniNoDefault);
  return view;
}

// Only sections with a dot in their names can override anything. The copy shares them with the
// configuration: there is one for each data map that a client uses, and they may be long.
KXIni CopyOfOverrides(const KXIni& configuration) {
  KXIni overrides = OwnView(kernel::IniCopy(configuration));
  // The names are gathered first and deleted in one go, so the list of sections does not change
  // while it is walked. [Other] goes, [Override.Velmora] stays.
  kernel::NameSet others;
  for (const std::string& section : kernel::IniSections(overrides)) {
    if (section.find('.') == section.npos) others.insert(section);
  }
  kernel::IniDeleteSections(overrides, others);
  return overrides;
}

template <typename Record, typename Pointer>
std::string Identity(const DDFGetRecord<Record, Pointer>& request) {
  // The line breaks keep name "A" with map "BC" apart from name "AB" with map "C". The record type
  // need not be in the key, because each type has a cache of its own.
  std::string identity = request.instance->identity;
  identity.append(request.name).append("\n").append(request.dataMap);
  return identity.append(request.uncertified ? "\nNonCert" : "\n");
}

template <typename Record, typename Pointer>
KXStatus Load(DDFGetRecord<Record, Pointer>& request, settings::Loading& loading, Record& record) {
  settings::ReadRecord(
      {*request.instance, request.name, request.dataMap, request.uncertified, loading}, record);
  // The status is that of the first refusal, and so is the place that goes to the caller.
  if (!loading.Ok()) request.refused = std::move(loading.refused);
  return loading.status;
}

}  // namespace

KXStatus DDFDispatch(DDFCreateInstance& request) {
  return kernel::AtDoor([&] {
    KXRegisterLibrary("KXDDFLD", "5.40", "1.85-");
    auto instance = std::make_shared<DDFInstance>();
    instance->data = OwnView(request.data);
    // The configuration may be edited while the instance lives; the records read so far would not
    // notice, so those to come must not either.
    if (request.overrides.text != nullptr) instance->overrides = CopyOfOverrides(request.overrides);
    instance->overrideText = request.overrideText;
    instance->language = request.language;
    instance->asked = request.asked;
    instance->set = kernel::IniValue(instance->data, "KXDefault", "Section");
    // Everything here that can change a record's content must be part of the identity, or two
    // different data sets would share one record. Fingerprints stand for the texts, so instances
    // opened separately from equal texts get equal identities.
    instance->identity = instance->set + "\n" +
                         kernel::IniValue(instance->data, "KXDefault", "Date") + "\n" +
                         std::to_string(kernel::IniFingerprint(instance->data)) + "\n" +
                         std::to_string(kernel::IniFingerprint(instance->overrides)) + "\n" +
                         request.overrideText + "\n" + request.language + "\n";
    // Set last: an exception on the way here leaves the pointer that the caller had before.
    request.instance = std::move(instance);
    return 0;
  });
}

template <typename Record>
KXStatus DDFDispatch(DDFGetRecord<Record>& request) {
  settings::Loading loading;
  return kernel::AtDoor([&] {
    KXAllocating what(loading.allocating);
    auto& cache = settings::RecordCache<Record>::Get();
    const std::string identity = Identity(request);
    // A miss also clears what a reused request still held, so after a failed parse the caller is
    // left with null.
    request.record = cache.Find(identity);
    if (request.record != nullptr) return 0;
    auto record = cache.New(identity);
    KXStatus status = Load(request, loading, *record);
    // Only a record that was read without error is shared. The caller gets what Share returns, not
    // the record parsed here, so that simultaneous first requests can end up with the same one.
    if (status == 0) request.record = cache.Share(identity, record);
    return status;
  });
}

template <typename Record>
KXStatus DDFDispatch(DDFGetPrivateRecord<Record>& request) {
  settings::Loading loading;
  return kernel::AtDoor([&] {
    KXAllocating what(loading.allocating);
    auto record = std::make_unique<Record>();
    KXStatus status = Load(request, loading, *record);
    // A failure drops the half-filled record and also any record from an earlier use of the
    // request.
    request.record = status == 0 ? std::move(record) : nullptr;
    return status;
  });
}

KXStatus DDFDispatch(DDFRawValues& request) {
  return kernel::AtDoor([&] {
    // The lines are not split or checked: a line "A,B" comes back as one value.
    request.values = settings::Section(*request.instance, request.section).Lines(request.key);
    return 0;
  });
}

// The bodies of these templates are visible only here, so every record type that others request
// needs its line below; without it their calls compile but do not link. Each line provides the
// shared and the private form.
#define RECORD(Type)                                  \
  template KXStatus DDFDispatch(DDFGetRecord<Type>&); \
  template KXStatus DDFDispatch(DDFGetPrivateRecord<Type>&);

RECORD(DDFCommonRecord)
RECORD(DDFLayoutRules)
RECORD(settings::FormatRecord)
RECORD(DDFVelmoraSettings)
RECORD(settings::TokeniserRecord)
RECORD(DDFBrenvikRecord)
RECORD(settings::ClientRecord)
RECORD(settings::PickListRecord)
RECORD(DDFVelmoraSharedSettings)
RECORD(settings::AddenzaDataSet)
RECORD(settings::KeyFinderRecord)
RECORD(settings::AddenzaSet)
RECORD(settings::SuppressionRules)
RECORD(settings::DefinedAddenzaSet)
RECORD(DDFElementTable)
RECORD(settings::Habits)

#undef RECORD

namespace settings {

// No additional set gives "Base", a single one its own identifier, and two or more give "Common"
// whatever they are.
std::string DataMapSection(std::span<const std::string> additional_sets) {
  if (additional_sets.empty()) return "Base";
  return additional_sets.size() == 1 ? additional_sets[0] : "Common";
}

}  // namespace settings
