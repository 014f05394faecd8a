// The delivery-point code of a United States address, which postal barcodes print and
// delivery-point validation asks for: ZIP Code, +4 code, two digits that tell the mailboxes of one
// +4 code apart, and a check digit. Without a +4 code an address has none.
#pragma once

#include <optional>
#include <string>

#include "engine/datafiles/records/element_data.h"

struct DeliveryPointCode {
  std::string code;  // all 12 digits
  std::string delivery_point;
  std::string check_digit;
};
std::optional<DeliveryPointCode> DPCBuild(const UFElementData& data);
