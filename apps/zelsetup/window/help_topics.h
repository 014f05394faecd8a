// The numbers of the editor's pages and dialogs, and the page of help for each.
#pragma once

#include "apps/zelsetup/commands.h"
#include "gui/framework/qt/help.h"

namespace page {
inline constexpr int kTree = 59648, kLayoutManager = 171, kLayoutProperties = 128,
                     kAddressFormat = 106, kFormatOptions = 127, kCapitalisation = 116,
                     kAutoFormatting = 173, kKeywordEditor = 1344;
inline constexpr int kPasting = 104, kPastingOptions = 131, kPopupOptions = 107,
                     kUserInterface = 132, kDatasetManager = 153, kMappingEditor = 200,
                     kDatasetProperties = 145, kAdditionalData = 174, kAddenza = 158,
                     kFormOfAddress = 161, kAddenzaSets = 2207, kNotifications = 221;
// Controls with a page of their own.
inline constexpr int kRecordButton = 115, kServerAddress = 177;
}  // namespace page

namespace zelsetup {

// A control without a row of its own has the help of the page or dialog that it stands on.
inline constexpr gui::HelpTopic kHelpTopics[] = {
    {setup_command::kSave, "servers.md"},
    {setup_command::kLayoutManager, "layout_manager.md"},
    {setup_command::kUserInterface, "user_interface.md"},
    {setup_command::kDatasetManager, "dataset_manager.md"},
    {setup_command::kNotifications, "notifications.md"},
    {setup_command::kNewLayout, "layout_manager.md"},
    {setup_command::kCopyLayout, "layout_manager.md"},
    {setup_command::kDeleteLayout, "layout_manager.md"},
    {page::kTree, "layout_manager.md"},
    {page::kLayoutManager, "layout_manager.md"},
    {page::kLayoutProperties, "layout_properties.md"},
    {page::kAddressFormat, "address_format.md"},
    {page::kFormatOptions, "format_options.md"},
    {page::kCapitalisation, "capitalisation.md"},
    {page::kAutoFormatting, "auto_formatting.md"},
    {page::kKeywordEditor, "keyword_editor.md"},
    {page::kPasting, "pasting.md"},
    {page::kPastingOptions, "pasting_options.md"},
    {page::kRecordButton, "key_sequences.md"},
    {page::kPopupOptions, "popup_options.md"},
    {page::kUserInterface, "user_interface.md"},
    {page::kDatasetManager, "dataset_manager.md"},
    {page::kAdditionalData, "dataset_manager.md"},
    {page::kServerAddress, "servers.md"},
    {page::kMappingEditor, "mapping_editor.md"},
    {page::kDatasetProperties, "dataset_properties.md"},
    {page::kFormOfAddress, "dataset_properties.md"},
    {page::kAddenza, "addenza.md"},
    {page::kAddenzaSets, "addenza.md"},
    {page::kNotifications, "notifications.md"},
};

}  // namespace zelsetup
