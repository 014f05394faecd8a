// What the help window says.
#include "apps/zelpaste/pages/help.h"

namespace zelpaste {
namespace {

constexpr char kConfigurationHelp[] =
    "---- List box configuration ------\n\n"
    "An address is normally typed into your application, line by line. Where a field is a "
    "list box or a combo box, such as one that offers the states of the USA, the right entry "
    "has to be selected instead. This utility works out the keys that do so.\n\n"
    "Choose the country and the layout that you paste with, then press New and choose the "
    "paste line that goes into the list box. Layouts are made in the main configuration "
    "program; only those that it has saved are offered here.\n\n"
    "Have your application at hand. You will be asked for:\n\n"
    "1. the keys that move through the list box,\n"
    "2. all its entries, exactly and in their order,\n"
    "3. any entries that differ from the Orvo output.\n\n"
    "Configure changes a line that has been set up, and Delete makes it paste plain text "
    "again. Press Save at the end, and start the capture program anew: it reads its layouts only "
    "then.";

constexpr char kChoosingBehaviourHelp[] =
    "---- Choosing list box behaviour -\n\n"
    "An entry is selected by pressing keys for you, so this utility must know which keys move "
    "through the list box.\n\n"
    "Try it in your application. If Home selects the first entry, and a letter jumps to the "
    "next entry that begins with it, the list box has the standard Windows behaviour. Nearly "
    "all do, and it is the safe choice.\n\n"
    "Otherwise choose User defined, and name the keys on the next page.";

constexpr char kDefiningBehaviourHelp[] =
    "---- Defining list box behaviour -\n\n"
    "Select first item: the keys that select the first entry, wherever the selection stands. "
    "They are always pressed first. Usually this is {home}.\n\n"
    "Up one item, Down one item: the one key that moves the selection to the entry above, or "
    "below. Usually these are {up} and {down}.\n\n"
    "---- First Character Indexing ----\n\n"
    "In many list boxes a character jumps to the next entry that begins with it: the second "
    "entry that begins with z is reached by typing z twice. This takes far fewer keys than "
    "stepping down, and the up and down keys are then not needed.\n\n"
    "Only some list boxes do this. If yours ignores letters, or collects them into a word, "
    "switch it off.";

constexpr char kMappingTypeHelp[] =
    "---- Choosing mapping type -------\n\n"
    "The Orvo output is the text that the paste line would type, such as New York.\n\n"
    "Choose identical if the list box has an entry with the same text for every output. Upper "
    "and lower case do not matter.\n\n"
    "Choose differ if any entry is written another way, such as NY, or if one entry stands "
    "for several outputs. You then say on the next page which output selects which entry.\n\n"
    "If you are unsure, press Compare. For a line that holds a place or a country it lists "
    "all outputs beside the entries.";

constexpr char kMappingListHelp[] =
    "---- Mapping selection screen ----\n\n"
    "Each row is one mapping. On the right is an Orvo output. On the left is the entry that "
    "is selected for it, or the keys that are pressed. An output that fits no row pastes "
    "nothing.\n\n"
    "The first row that fits is used. The rows are kept in order for you, with the most "
    "restrictive texts before those with wildcards.\n\n"
    "Add\tmakes a new mapping (Insert).\n"
    "Edit\tchanges the selected one (Enter).\n"
    "Delete\tremoves it (Delete).\n"
    "Reset All\tmaps each entry from its own text.";

constexpr char kEditingMappingsHelp[] =
    "---- Editing mappings ------------\n\n"
    "A mapping says what happens when the paste line gives one output. Type that output on "
    "the left. For a place or a country you can also press Generate, and select it from all "
    "that the data hold.\n\n"
    "Map to listbox item selects the entry that you choose; its keys are worked out for you.\n\n"
    "Map to keypress presses keys of your own instead, for example to type into a combo box "
    "what its list lacks.";

constexpr char kKeypressesHelp[] =
    "---- Custom Keypresses ---------------\n\n"
    "Plain text is typed as it stands. Other keys are written as {name}, in upper or lower "
    "case:\n\n"
    "{tab} {space} {del} {enter} {bksp} {esc}\n"
    "{shift} {alt} {ctrl} {F1} to {F12}\n"
    "{ins} {home} {end} {up} {down} {left} {right}\n"
    "{linefeed} {formfeed}\n\n"
    "Keys that are pressed together are written {name1 + name2}, with a blank on each side of "
    "the plus: {shift + tab}, {alt + G}.\n\n"
    "A key that is pressed several times is written {name N}:\n"
    "{enter 2} = {enter}{enter}\n\n"
    "In a mapping, {match} types the output itself.";

constexpr char kWildcardsHelp[] =
    "---- Wildcard Settings -----------\n\n"
    "With wildcards one mapping serves several outputs.\n\n"
    "?\tis any one character, anywhere.\n"
    "*\tis zero or more, only at the end.\n\n"
    "london\tfits London alone.\n"
    "lon?on\tfits London and Lonton.\n"
    "lond*\tfits London and Londonderry.\n\n"
    "A * by itself catches every output that has no other mapping.";

// In the order of Topic.
constexpr std::string_view kTopicTexts[] = {
    kConfigurationHelp, kChoosingBehaviourHelp, kDefiningBehaviourHelp, kMappingTypeHelp,
    kMappingListHelp,   kEditingMappingsHelp,   kKeypressesHelp,        kWildcardsHelp};

}  // namespace

std::string_view TextOfTopic(Topic topic) { return kTopicTexts[static_cast<size_t>(topic)]; }

}  // namespace zelpaste
