// Builds an instance from what its client sends and what its data set says, and hands it the tokens
// of a search. Nothing here opens a file.
#pragma once

#include "engine/settings/settings.h"
#include "engine/verification/matching/core/types/instance.h"

// The first steps of an instance's life, in this order.
void SLGTakeInstanceConfig(SLGInstance& instance, protocol::CreateMessage config, DataSetKind kind);
// `data_map` is the section that describes the data map: see settings::DataMapSection.
[[nodiscard]] KXStatus SLGOpenSettingsRecords(SLGInstance& instance, const DDFInstance& settings,
                                              const std::string& data_map = "Base");
[[nodiscard]] KXStatus SLGSetupSearch(SLGInstance& instance);

// Forgets the last search, and sorts the tokens of the next into their lists.
void SLGTakeSearchRequest(SLGInstance& instance, const protocol::SearchMessage& message);
void SLGInitToken(SLGInstance& instance, SLGToken& token, const protocol::Token& sent);
