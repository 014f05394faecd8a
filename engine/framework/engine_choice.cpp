// Listing the engines of the catalogue, making one the instance's, and its options.
#include <algorithm>

#include "engine/framework/layout_table.h"
#include "engine/framework/road/road.h"

namespace framework {
namespace {

// Nothing for an engine that cannot search the selected data.
std::optional<std::string> NameIfUsable(const UFInstance& instance,
                                        const UFCatalogue::Engine& engine) {
  UFEngineInformation information{.number = engine.number,
                                  .data_map = instance.data->country.data_map.get(),
                                  .connection = instance.connection.get(),
                                  .housekeeping = instance.housekeeping.get()};
  if (engine.information(information) != 0 || !information.usable) return std::nullopt;
  return std::move(information.name);
}

UFEngineCreate CreationOf(UFInstance& instance, const UFSetEngine& request) {
  const Selection& data = *instance.data;
  return {.number = request.number,
          .connection = instance.connection.get(),
          .housekeeping = instance.housekeeping.get(),
          .data_map = data.country.data_map,
          .data_settings = data.settings,
          .formatter = data.formatter.get(),
          .layout = data.ActiveLayout().layout.get(),
          .layout_name = data.ActiveLayout().name,
          .settings = instance.settings,
          .section = instance.section,
          .server_override = instance.server_override.value_or(KXIni{}),
          .language = instance.sLanguage,
          .startup_flags = instance.dwStartupFlags,
          .engine_word = request.engine_word,
          .po_box_words = data.ppsPOBoxes,
          .no_show_levels = data.picklist->noShowLevels,
          .expand_ranges = data.bExpandRanges,
          .premise_under_unexpandable_range = data.premise_under_unexpandable_range,
          .show_all_threshold = instance.show_all_threshold,
          .steps = &instance.steps,
          .progress = instance.progress,
          .progress_interval = instance.progress_interval,
          .relinquish = [&instance](UFRelinquish reason, int32_t value) {
            if (reason == UFRelinquish::kModeChanged) GiveStepsBack(instance, value);
          }};
}

KXStatus SetEngine(UFInstance& instance, const UFSetEngine& request) {
  const std::vector<UFCatalogue::Engine>& engines = instance.catalogue->engines;
  const auto engine = std::ranges::find(engines, request.number, &UFCatalogue::Engine::number);
  if (engine == engines.end() || !NameIfUsable(instance, *engine)) {
    return KXReportError(kEngineNotUsable, instance.data->country.code);
  }

  if (ListsLikeSagora(request.number)) {
    RETURN_IF_ERROR(LoadOwnLayout(*instance.data, FMTPurpose::kSagora));
  }

  ReleaseEngine(instance);
  UFEngineCreate create = CreationOf(instance, request);
  if (const KXStatus status = engine->create(create); status < 0) return status;
  instance.engine = std::move(create.client);
  instance.dwCurrentEngineID = request.number;

  // The framework sorts by the mode, so it must not remember that of an earlier engine.
  UFEngineOptions own = instance.options;
  UFEngineGetOptions get{own};
  if (IsTypedown(instance) && instance.engine->Dispatch(get) == 0) {
    instance.options.dwTDMode = own.dwTDMode;
  }
  return 0;
}

KXStatus SetOptions(UFInstance& instance, UFEngineOptions& options) {
  const uint32_t allowed_modes = instance.options.allowed_modes;
  instance.options = options;
  instance.options.allowed_modes = allowed_modes;
  const KXStatus status = instance.engine != nullptr
                              ? UFEngineDispatch(instance, UFEngineSetOptions{instance.options})
                              : 0;
  options = instance.options;
  return status;
}

KXStatus SetOption(UFInstance& instance, const UFSetOption& request) {
  // The engine steps in again before it returns, and that list is sorted for the new mode.
  const uint32_t mode = instance.options.dwTDMode;
  if (IsTypedown(instance) && request.kind == kModeOption)
    instance.options.dwTDMode = request.value;
  const KXStatus status =
      UFEngineDispatch(instance, UFEngineSetOption{request.kind, request.value});
  if (KXStatusLevel(status) == 0) instance.options.dwTDMode = mode;
  return status;
}

}  // namespace

void ReleaseEngine(UFInstance& instance) {
  EndSearch(instance);
  instance.engine.reset();
  instance.dwCurrentEngineID = kNoEngine;
  instance.prompts = {};
}

}  // namespace framework

KXStatus UFDispatch(UFListEngines& request) {
  return WithInstance(request.instance, framework::Needs::kData, [&](UFInstance& instance) {
    KXAllocating what("Allocating engine array");
    request.engines.clear();
    for (const UFCatalogue::Engine& engine : instance.catalogue->engines) {
      std::optional<std::string> name = framework::NameIfUsable(instance, engine);
      if (name) request.engines.push_back({engine.number, std::move(*name)});
    }
    return 0;
  });
}

KXStatus UFDispatch(const UFSetEngine& request) {
  return WithInstance(request, framework::Needs::kData, framework::SetEngine);
}

KXStatus UFDispatch(UFGetOptions& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [&](UFInstance& instance) {
    const KXStatus status = instance.engine != nullptr
                                ? UFEngineDispatch(instance, UFEngineGetOptions{instance.options})
                                : 0;
    request.options = instance.options;
    return status;
  });
}

KXStatus UFDispatch(UFSetOptions& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [&](UFInstance& instance) {
    return framework::SetOptions(instance, request.options);
  });
}

KXStatus UFDispatch(UFOptionList& request) {
  return WithInstance(request.instance, framework::Needs::kEngine, [&](UFInstance& instance) {
    UFEngineOptionList list;
    RETURN_IF_ERROR(UFEngineDispatch(instance, list));
    for (const UFOptionDescriptor& option : list.descriptors) {
      if (option.name == framework::kModeOptionName) instance.options.dwTDMode = option.value;
    }
    request.descriptors = std::move(list.descriptors);
    return 0;
  });
}

KXStatus UFDispatch(const UFSetOption& request) {
  return WithInstance(request, framework::Needs::kEngine, framework::SetOption);
}
