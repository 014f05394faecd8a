// The numbers of the editor's pages and dialogs, and the page of help for each.
#pragma once

#include "gui/framework/qt/help.h"

namespace page {
inline constexpr int kTree = 59648, kLayoutManager = 171, kLayoutProperties = 128,
                     kAddressFormat = 106, kFormatOptions = 127, kCapitalisation = 116,
                     kAutoFormatting = 173, kKeywordEditor = 1344;
}  // namespace page

namespace zelsetup {

// A control without a row of its own has the help of the page or dialog that it stands on.
inline constexpr gui::HelpTopic kHelpTopics[] = {
    {page::kTree, "layout_manager.md"},
    {page::kLayoutManager, "layout_manager.md"},
    {page::kLayoutProperties, "layout_properties.md"},
    {page::kAddressFormat, "address_format.md"},
    {page::kFormatOptions, "format_options.md"},
    {page::kCapitalisation, "capitalisation.md"},
    {page::kAutoFormatting, "auto_formatting.md"},
    {page::kKeywordEditor, "keyword_editor.md"},
};

}  // namespace zelsetup
