#include "engine/catalogue/key_finder_engine.h"

#include <algorithm>

#include "engine/auxiliary/keyfinder/client.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/flags.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"

namespace catalogue {
namespace {

constexpr KXStatus kKernelNotStarted = -8650;
constexpr uint32_t kLongestKey = 512;

KXStatus CheckKernel() {
  return KXStartCount() > 0 ? 0 : KXReportError(kKernelNotStarted, "BKC: Kernel not initialised");
}

// Residents may still be chosen below it.
bool IsWholeAddress(const LL2Data& data) {
  const LL2Level* deepest = framework::LevelBelow(data).level;
  const uint16_t flags = deepest != nullptr ? deepest->wAdsFlags : 0;
  return (flags & (datafiles::kLevelBaseEnd | datafiles::kLevelAdditionalEnd)) != 0 &&
         (flags & datafiles::kLevelHasAdditional) == 0;
}

class KeyFinderEngine : public UFEngineClient {
 public:
  KeyFinderEngine(const UFEngineCreate& request, std::unique_ptr<KFCInstance> client)
      : client_(std::move(client)),
        settings_(request.settings),
        data_settings_(request.data_settings),
        is_usa_(request.data_map->base->name == "USA") {}

  using UFEngineClient::Dispatch;

  KXStatus Dispatch(UFEnginePrompt& request) override {
    KXAllocating what("UFTemplates: unable to allocate Keyfinder prompt");
    request.lines = {"Enter Telephone Number"};
    request.longest_input = kLongestKey;
    return 0;
  }

  KXStatus Dispatch(UFEnginePrepareInput& request) override {
    Prepared prepared;
    RETURN_IF_ERROR(Prepare(request.text, request.base_is_usa, &prepared));
    request.prepared = std::move(prepared.number);
    request.answered = prepared.recognised;
    return 0;
  }

  // The data list a number in its national form, "01632960040". One that is not found as it was
  // typed, "+44 1632 960040", is looked for in that form.
  KXStatus Dispatch(UFEngineSearch& request) override {
    RETURN_IF_ERROR(Find(request.text, request.flags));
    if (!client_->matches.empty()) return 0;
    Prepared national;
    if (std::ranges::none_of(request.text, kernel::IsAnyLetter)) {
      RETURN_IF_ERROR(Prepare(request.text, is_usa_, &national));
    }
    if (!national.recognised && !is_usa_) RETURN_IF_ERROR(FindNumberIn(request.text, &national));
    // Whole keys are compared, so a number of no known pattern can do no harm.
    return national.number.empty() ? 0 : Find(national.number, request.flags);
  }

  KXStatus Dispatch(UFEngineEndSearch&) override {
    KFCFreeMatches release{client_.get()};
    return KFCDispatch(release);
  }

  KXStatus Dispatch(UFEngineResultCount& request) override {
    request.held = request.found = static_cast<uint32_t>(client_->matches.size());
    request.collect = true;
    return 0;
  }

  KXStatus Dispatch(UFEngineResult& request) override {
    if (request.index >= client_->matches.size()) return 0;
    request.data = &client_->matches[request.index];
    if (IsWholeAddress(*request.data)) request.flags = framework::entry::kBottom;
    return 0;
  }

 private:
  struct Prepared {
    std::string number = {};
    bool recognised = false;
    bool has_pattern = false;  // the country has such numbers
  };

  KXStatus Prepare(std::string_view text, bool is_usa, Prepared* prepared) {
    if (pre_processor_ == nullptr) {
      KFCOpenPreProcessor open{.configuration = settings_,
                               .section = KXRunTimeSection(),
                               .settings = data_settings_.get()};
      RETURN_IF_ERROR(KFCDispatch(open));
      pre_processor_ = std::move(open.pre_processor);
    }
    KFCPreProcess prepare{.pre_processor = pre_processor_.get(),
                          .text = text,
                          .type = is_usa ? keyfinder::kKeypadNumber : keyfinder::kTelephoneNumber};
    RETURN_IF_ERROR(KFCDispatch(prepare));
    *prepared = {std::move(prepare.number), prepare.recognised,
                 (prepare.result_flags & keyfinder::kPerfectMatch) != 0};
    return 0;
  }

  // A number that was copied has its "Tel." with it, and spreadsheets drop the leading 0. As there
  // are other keys with letters or without a 0, only numbers with a pattern count.
  KXStatus FindNumberIn(std::string_view text, Prepared* national) {
    text.remove_prefix(std::min(text.find_first_of("+0123456789"), text.size()));
    const std::string number(text.begin(), std::ranges::find_if(text, kernel::IsAnyLetter));
    for (const std::string& candidate : {number, "0" + number}) {
      Prepared prepared;
      RETURN_IF_ERROR(Prepare(candidate, /*is_usa=*/false, &prepared));
      if (!prepared.has_pattern) continue;
      *national = std::move(prepared);
      break;
    }
    return 0;
  }

  KXStatus Find(std::string_view key, uint32_t flags) {
    KFCSearch search{client_.get(), key, static_cast<uint16_t>(flags)};
    return KFCDispatch(search);
  }

  const std::unique_ptr<KFCInstance> client_;
  const KXIni settings_;
  const std::shared_ptr<const DDFInstance> data_settings_;
  const bool is_usa_;
  std::shared_ptr<const KFCPreProcessor> pre_processor_;  // opened for the first number
};

}  // namespace

KXStatus KeyFinderDispatch(UFEngineInformation& request) {
  RETURN_IF_ERROR(CheckKernel());
  KFCAvailability sets{request.connection};
  RETURN_IF_ERROR(KFCDispatch(sets));
  request.usable = sets.count > 0;
  request.name = "Keyfinder";
  return 0;
}

KXStatus KeyFinderDispatch(UFEngineCreate& request) {
  RETURN_IF_ERROR(CheckKernel());
  KFCCreate create{.connection = request.connection,
                   .flags = request.startup_flags,
                   .configuration = request.settings};
  RETURN_IF_ERROR(KFCDispatch(create));
  request.client = std::make_unique<KeyFinderEngine>(request, std::move(create.instance));
  return 0;
}

}  // namespace catalogue
