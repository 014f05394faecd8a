#include "engine/catalogue/key_finder_engine.h"

#include <set>
#include <utility>

#include "engine/datafiles/records/range.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/flags.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/typing/key_finder/client.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/scanning.h"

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

// Its position, and the member if it is one house of a run.
std::pair<uint32_t, uint32_t> PlaceOf(LL2Data& address) {
  const LL2Range* run = LL2GetRangeOfData(address);
  return {framework::GreatestPosition(address),
          run != nullptr ? datafiles::ChosenMember(*run) : datafiles::kNoMember};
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
    RETURN_IF_ERROR(OpenPreProcessor());
    KFCPreProcess prepare{
        .pre_processor = pre_processor_.get(),
        .text = request.text,
        .type = request.base_is_usa ? keyfinder::kKeypadNumber : keyfinder::kTelephoneNumber};
    RETURN_IF_ERROR(KFCDispatch(prepare));
    request.prepared = std::move(prepare.number);
    request.answered = prepare.recognised;
    return 0;
  }

  // The data list a number in its national form, "01632960040". One that is not found as it was
  // typed, "Tel. +44 1632 960040", is looked for in that form. Whole keys are compared, so a number
  // of no known pattern can do no harm.
  KXStatus Dispatch(UFEngineSearch& request) override {
    RETURN_IF_ERROR(Find(request.text, request.flags));
    if (!client_->matches.empty()) return 0;
    if (is_usa_) {
      UFEnginePrepareInput national{.text = request.text, .base_is_usa = true};
      if (kernel::HasLetter(request.text)) return 0;
      RETURN_IF_ERROR(Dispatch(national));
      return national.prepared.empty() ? 0 : Find(national.prepared, request.flags);
    }
    RETURN_IF_ERROR(OpenPreProcessor());
    KFCFindNumbers typed{pre_processor_.get(), request.text};
    RETURN_IF_ERROR(KFCDispatch(typed));
    for (const std::string& number : typed.numbers) RETURN_IF_ERROR(Find(number, request.flags));
    std::set<std::pair<uint32_t, uint32_t>> known;  // a house may have both numbers
    std::erase_if(client_->matches,
                  [&](LL2Data& match) { return !known.insert(PlaceOf(match)).second; });
    return 0;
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
  KXStatus OpenPreProcessor() {
    if (pre_processor_ != nullptr) return 0;
    KFCOpenPreProcessor open{.configuration = settings_,
                             .section = KXRunTimeSection(),
                             .settings = data_settings_.get()};
    RETURN_IF_ERROR(KFCDispatch(open));
    pre_processor_ = std::move(open.pre_processor);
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
