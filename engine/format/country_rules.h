// What single data sets do differently with the elements of their addresses. Each function knows
// which data sets it is for and leaves all others alone.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

namespace format {

// --- Values

// Data of local premises ("LP1") has numbers as first and last one of a run, each with a letter.
bool IsLocalPremises(std::string_view data_set);
// Two of its elements are made from others: the numbers in columns, then the name. None for all
// other elements.
std::optional<std::string> LocalPremise(std::string_view data_set, const UFElementData& data,
                                        const DDFElementCode& element);

// Australian premises have two parts without a separator between them. None for other elements.
std::optional<std::string_view> PlainPremisePart(std::string_view data_set,
                                                 const DDFElementCode& element,
                                                 std::string_view text);

// The number of a Canadian street goes in front of its other part: "10 AVE".
void OrderStreetParts(std::string_view data_set, const DDFElementCode& element, std::string& text);

// --- Whole addresses

// The number of a private mailbox at an agency in the United States, "PMB 12" or "#12"; empty for
// other texts.
std::string_view MailboxNumber(std::string_view text);
// Such a mailbox is no text without a place: it becomes a PO Box of this kind.
inline constexpr DDFElementCode kPrivateMailbox = {datafiles::kPoBox, 0, 2};
void PlacePrivateMailbox(UFElementData& data);

// Canadian units are written as their number alone where they stand in front of the premise.
void KeepUnitNumbers(UFElementData& data);

}  // namespace format
