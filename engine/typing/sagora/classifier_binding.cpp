/*
 * Loads the library Classifier once for each start of the kernel, hands it the words of the data
 * sets and copies its answers into memory of our own. ITMBindClassifier fills the Binding of the
 * process under its lock: first the function pointers, then the words of the data set, then the
 * lists of the USA. ITMClassifyInput takes a copy of the pointers and calls the library without
 * the lock, so a bind that loaded the library must come first. When the kernel stops, the shutdown
 * handler empties the Binding and the next bind begins again.
 */
#include "engine/typing/sagora/classifier_binding.h"

#include <map>
#include <mutex>
#include <span>

#include "engine/settings/records/common_record.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/settings.h"
#include "engine/settings/vocabulary.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/process.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace sagora {
namespace {

constexpr char kLibraryName[] = "Classifier.dll";

// Indexed by classifier::Type, so the order must follow that enum: entry 4 is STREET because
// kStreet is 4. A new type needs its name at the matching place, or the trace shows it under a
// wrong name or as UNRECOGNISED.
constexpr const char* kTypeNames[] = {"UNRECOGNISED",
                                      "SUBPREMISE",
                                      "PREMISE",
                                      "PREMISE_NAME",
                                      "STREET",
                                      "TOWN",
                                      "POSTCODE",
                                      "PO_BOX",
                                      "STATE",
                                      "TOWN_OR_STATE",
                                      "STREET_OR_TOWN",
                                      "LOBBY",
                                      "SUBURB",
                                      "RURAL_DELIVERY",
                                      "SUBURB_OR_TOWN",
                                      "LOBBY_OR_TOWN",
                                      "STREET_OR_SUBURB_OR_TOWN",
                                      "PREMISE_NAME_OR_STREET",
                                      "LEADING_TEXT",
                                      "PREMISE_OR_POSTCODE",
                                      "PREMISE_NAME_OR_STREET_OR_TOWN",
                                      "PREMISE_SUFFIX",
                                      "ADDITIONAL_GEOGRAPHIC_DATA",
                                      "POSTAL_LOCALITY",
                                      "POSTAL_LOCALITY_OR_TOWN",
                                      "BOX",
                                      "DIRECTIONAL"};

// StartLibrary fills this only after the library has started, so a null classify means that there
// is none to ask.
struct Functions {
  decltype(&ClassifyElements) classify = nullptr;
  decltype(&FreeAddressElements) free = nullptr;
  // Both may be missing.
  decltype(&SetResources) set_resources = nullptr;
  decltype(&SetWords) set_words = nullptr;
};

// Shared by the threads of the process; its members are read and changed only while lock is held.
struct Binding {
  std::mutex lock;
  // is_tried is set after a failed load too, which keeps later binds from loading again.
  // has_usa_words waits until all six lists have been handed over.
  bool is_tried = false, has_usa_words = false;
  Functions functions;
  std::map<std::string, std::string> words;  // that the library has of each data set
};

// Forgets the pointers and the words handed over, so that after another start of the kernel the
// library is started and given its words afresh. It takes the lock of ITMBindClassifier and so
// waits for a bind that is under way.
KXStatus ITMShutdownHandler(int) {
  Binding& binding = kernel::OfProcess<Binding>();
  const std::lock_guard guard(binding.lock);
  binding.is_tried = binding.has_usa_words = false;
  binding.functions = {};
  binding.words.clear();
  return 0;
}

// Leaves function null and reports the name if the library lacks it. A caller for whom that is no
// error must suppress the report itself.
template <typename Function>
KXStatus BindFunction(void* library, const char* name, Function*& function) {
  function = reinterpret_cast<Function*>(KXLibraryBind(library, name));
  if (function != nullptr) return 0;
  return KXReportError(
      kNoClassifier,
      std::string("ITM: Classification engine could not establish function pointer for ") + name);
}

// The library's own codes are ours when they are negative; others would pass for success.
KXStatus StatusOf(int result, const char* what) {
  // If Initialise gives 1, the caller gets kNoClassifier and the message ends in "failed to start:
  // 1"; a result of -3 is passed on as it is.
  if (result <= 0) return result;
  return KXReportError(kNoClassifier,
                       kernel::Format("ITM: Classification engine %s: %d", what, result));
}

// Looks for the four required functions before it calls Initialise, so a library that lacks one of
// them is not started. StandardiseElements must exist but is not kept. bound is written at the
// very end, so after a failure the caller's pointers are still null.
KXStatus StartLibrary(void* library, Functions* bound) {
  Functions functions;
  decltype(&StandardiseElements) standardise = nullptr;
  decltype(&Initialise) initialise = nullptr;
  RETURN_IF_ERROR(BindFunction(library, "ClassifyElements", functions.classify));
  RETURN_IF_ERROR(BindFunction(library, "StandardiseElements", standardise));
  RETURN_IF_ERROR(BindFunction(library, "FreeAddressElements", functions.free));
  RETURN_IF_ERROR(BindFunction(library, "Initialise", initialise));
  RETURN_IF_ERROR(StatusOf(initialise(), "failed to start"));
  // Must come after the required functions, whose absence has to be reported. From here to the
  // return a missing function is no error; its pointer stays null, and the code that would call it
  // tests for that.
  const KXErrorSuppression quiet;
  (void)BindFunction(library, "SetResources", functions.set_resources);
  (void)BindFunction(library, "SetWords", functions.set_words);
  *bound = functions;
  return 0;
}

KXStatus LoadClassifier(Functions* functions) {
  void* library = nullptr;
  if (!kernel::LoadLibraryIfPresent(kLibraryName, &library)) {
    KXReportError(kNoClassifier, "ITM: Failed to load Classification DLL");
    return KXReportError(kNoClassifier, kernel::Format("%s could not be loaded from %s",
                                                       kLibraryName, KXProgramDir()));
  }
  // On failure functions is still empty, so the test below also holds for a library that did not
  // start.
  const KXStatus status = StartLibrary(library, functions);
  if (functions->set_resources == nullptr && KXComponentLogLevel(kComponentSagora, 1)) {
    KXComponentLog(kComponentSagora, "ClassificationEngineStartup:", "fn_SetResources not mapped");
  }
  return status;
}

// Gathers six word lists from the settings of the USA and hands them over one by one. All the
// records are read before the first list goes out, so settings that cannot be read leave the
// library's lists as they were.
KXStatus ITMSetCountryResources(const Functions& functions, const DDFInstance* settings) {
  KXAllocating what("Unable to set classification resources");
  DDFGetRecord<DDFCommonRecord> common{settings};
  DDFGetRecord<DDFVelmoraSharedSettings> shared{settings};
  DDFGetRecord<DDFVelmoraSettings> matching{settings};
  DDFRawValues leading{settings, "Velmora", "ExtendedRetentionResource4"};
  RETURN_IF_ERROR(DDFDispatch(common));
  RETURN_IF_ERROR(DDFDispatch(shared));
  RETURN_IF_ERROR(DDFDispatch(matching));
  RETURN_IF_ERROR(DDFDispatch(leading));

  using Words = std::vector<std::string>;
  // Takes words by value because the library wants pointers to writable text: texts points into
  // the strings of this copy, which lives until the call has returned. That is long enough, as
  // SetResources copies what it is given.
  auto hand_over = [&](classifier::Type list, const char* name, Words words) {
    std::vector<char*> texts;
    for (std::string& word : words) texts.push_back(word.data());
    if (KXComponentLogLevel(kComponentSagora, 2)) {
      KXComponentLog(kComponentSagora,
                     "SetResources:", kernel::Format("%s: %zu", name, words.size()).c_str());
    }
    const KXStatus status = functions.set_resources(static_cast<int>(list), texts.data(),
                                                    static_cast<int>(texts.size()));
    // Only a shortage of memory stops the hand-over. If the library refuses a list for another
    // reason, the remaining lists still go out.
    return status == kOutOfMemory ? KXReportError(status) : 0;
  };
  Words boxes, units, states;
  const settings::DescriptorList& descriptors = shared.record->streetDesc;
  // The library takes one list of street words, so the three kinds of descriptor are joined; of a
  // tolerant one only its word is used.
  Words streets = descriptors.plain;
  streets.insert(streets.end(), descriptors.exact.begin(), descriptors.exact.end());
  for (const auto& tolerant : descriptors.tolerant) streets.push_back(tolerant.word);
  for (const auto& type : common.record->poBoxTypes) boxes.push_back(type.name);
  for (const Words& names : common.record->subPremiseIds) {
    units.insert(units.end(), names.begin(), names.end());
  }
  for (const auto& state : common.record->usStates) states.push_back(state.code);
  // Keeps what stands before the first comma, so "Attention,5" becomes "Attention". Without a
  // comma find gives npos and the line stays whole.
  for (std::string& line : leading.values) line = line.substr(0, line.find(','));

  RETURN_IF_ERROR(hand_over(classifier::kPoBox, "PO Box types", boxes));
  RETURN_IF_ERROR(hand_over(classifier::kStreet, "Street Descriptors", streets));
  RETURN_IF_ERROR(hand_over(classifier::kSubPremise, "Sub Premise Descriptors", units));
  RETURN_IF_ERROR(hand_over(classifier::kState, "States", states));
  RETURN_IF_ERROR(
      hand_over(classifier::kDirectional, "Directionals list", matching.record->directionals));
  RETURN_IF_ERROR(
      hand_over(classifier::kLeadingText, "Leading non-postal descriptor list", leading.values));
  return 0;
}

// The words of a data set, which its owner may have added to. A library that refuses them goes by
// its own.
KXStatus HandOverWords(Binding& binding, std::string_view data_set, const DDFInstance* settings) {
  if (binding.functions.set_words == nullptr || settings == nullptr) return 0;
  KXAllocating what("Unable to set the words of classification");
  std::string text;
  // Writes the values of a key as settings text: the values a and b of Type become the lines
  // "Type=a" and "+b". A key without values adds nothing, and the test for an empty text below
  // relies on that.
  const auto add = [&](const char* section, const char* key) {
    DDFRawValues lines{settings, section, key};
    const KXStatus status = DDFDispatch(lines);
    if (!lines.values.empty())
      text.append(key).append("=").append(kernel::Join(lines.values, "\n+")).append("\n");
    return status;
  };
  // The word kinds are read before the other keys, so that the text is empty exactly when the data
  // set has no words of its own.
  for (const auto& [kind, key] : settings::kWordKinds) RETURN_IF_ERROR(add("Words", key));
  if (text.empty()) return 0;  // an older data set, whose words the library knows
  for (const char* key : {"ShortInData", "Habits", "PostcodeLetters"})
    RETURN_IF_ERROR(add("Words", key));
  // For AUS with the line "Type=Street,St" the library gets [KXDefault], Section=AUS, [Words], the
  // line itself and [Variation1]. The country codes must be added after this, or they would not
  // stand under [Variation1].
  text = std::string("[KXDefault]\nSection=").append(data_set) + "\n[Words]\n" + text +
         "[Variation1]\n";
  for (const char* key : {"CountryISO3", "CountryISO2"}) RETURN_IF_ERROR(add("Variation1", key));

  // A data set met for the first time gets an empty entry here, which differs from text, as text
  // has content by now. Later binds with unchanged words end at the comparison.
  std::string& known = binding.words[std::string(data_set)];
  if (known == text) return 0;
  const KXStatus status = binding.functions.set_words(std::string(data_set).c_str(), text.c_str());
  if (status == kOutOfMemory) return KXReportError(status);
  if (status != 0 && KXComponentLogLevel(kComponentSagora, 1)) {
    KXComponentLog(kComponentSagora, "SetWords:", kernel::Format("refused: %d", status).c_str());
  }
  // Remembered even if the library refused the words, so the same text is not offered again at the
  // next bind. A shortage of memory has returned above, and so is tried again.
  known = std::move(text);
  return 0;
}

void ITMTraceClassification(const Classification& alternative) {
  std::string line = " ";
  for (const classifier::Element& element : alternative.elements) {
    // A number beyond the table, such as 27, is shown as entry 0 rather than read past the end.
    const char* name = kTypeNames[element.type < std::size(kTypeNames) ? element.type : 0];
    line += kernel::Format(" %s[%s]", name, kernel::Printable(element.text).c_str());
  }
  KXComponentLog(kComponentSagora, line.c_str());
}

// The copy must not depend on given, which ITMClassifyInput frees once all the cuts are copied.
Classification CopyOf(const classifier::Alternative& given) {
  // A null list counts as empty whatever count says.
  const std::span elements(given.elements, given.elements != nullptr ? given.count : 0U);
  // The cast keeps the low 16 bits, where the type stands: 0x00010004 becomes 4, kStreet.
  Classification copy{static_cast<uint16_t>(given.principal_type),
                      {elements.begin(), elements.end()}};
  // Cuts a text that fills all 256 bytes to 255 characters. This has to come before the trace,
  // which reads the texts up to their NUL.
  for (classifier::Element& element : copy.elements) element.text[sizeof element.text - 1] = '\0';
  if (KXComponentLogLevel(kComponentSagora, kLogSearchTexts)) ITMTraceClassification(copy);
  return copy;
}

}  // namespace
}  // namespace sagora

KXStatus ITMBindClassifier(std::string_view data_set, const DDFInstance* settings) {
  using namespace sagora;
  static KXHookNode<KXStopHandler> stop;
  KXChainStop().Register(stop, ITMShutdownHandler);
  Binding& binding = kernel::OfProcess<Binding>();
  // Held to the end, so that two threads cannot load the library twice or hand over words at the
  // same time.
  const std::lock_guard guard(binding.lock);
  if (!binding.is_tried) {
    const KXStatus status = LoadClassifier(&binding.functions);
    binding.is_tried = status != kOutOfMemory;  // a shortage passes
    RETURN_IF_ERROR(status);
  }
  // After an earlier failed load both optional pointers are null, so this and the next test do
  // nothing and the call succeeds. The search then reports that there is no library.
  RETURN_IF_ERROR(HandOverWords(binding, data_set, settings));
  if (binding.functions.set_resources == nullptr || binding.has_usa_words) return 0;
  if (!kernel::EqualNoCase(data_set, "USA")) return 0;
  RETURN_IF_ERROR(ITMSetCountryResources(binding.functions, settings));
  // Reached only if the hand-over succeeded; after a failure the next bind of the USA sends all
  // the lists again.
  binding.has_usa_words = true;
  return 0;
}

// Adds to alternatives without clearing it, so the caller must pass an empty list if it wants only
// the new cuts.
KXStatus ITMClassifyInput(std::string_view input, const std::string& data_set,
                          std::vector<sagora::Classification>* alternatives) {
  using namespace sagora;
  // The lock is held only for this copy, so that searches in several threads do not wait for one
  // another in the library.
  const Functions functions = [] {
    Binding& binding = kernel::OfProcess<Binding>();
    const std::lock_guard guard(binding.lock);
    return binding.functions;
  }();
  if (functions.classify == nullptr) {
    KXReportError(kNoClassifier, "ITM: Unable to search, engine not initialised.");
    return KXReportError(
        kNoClassifier, "     Please check that Classifier.dll is present along side your product.");
  }
  // Input of blanks and tabs succeeds without any cut. The test for the library comes first, so
  // its absence is reported for such input too.
  if (input.find_first_not_of(" \t") == input.npos) return 0;
  if (KXComponentLogLevel(kComponentSagora, kLogSearchTexts)) {
    KXComponentLog(kComponentSagora, "\nClassifying search");
    KXComponentLog(kComponentSagora, "  Country: ", data_set.c_str());
    KXComponentLog(kComponentSagora, "  Input:   ", kernel::Printable(input).c_str());
  }

  classifier::Alternative* given = nullptr;
  int count = 0, flag = 0;
  RETURN_IF_ERROR(StatusOf(
      functions.classify(std::string(input).c_str(), data_set.c_str(), &given, &count, &flag),
      "failed to classify"));
  // Copies the cuts in the library's order, the likeliest first. A null list or a count below one
  // adds nothing.
  const KXStatus status = kernel::AtDoor([&] {
    KXAllocating what("ITM: Unable to allocate parsed terms collection");
    for (int i = 0; i < count && given != nullptr; ++i) alternatives->push_back(CopyOf(given[i]));
    return 0;
  });
  // Runs whatever status the copying gave, as the library's memory has to go back to it in either
  // case. A failed classify has returned earlier and frees nothing.
  functions.free(given, count);
  return status;
}
