// Australian data give an identifier not only to each address, but also to a whole street or kind
// of box (a group) and to a whole locality. Such an identifier stands in a placeholder, the first
// child of what it is for. A certified search that finds no address answers with one of those that
// the exact stage has met: "99 High Street, Sampleton" gets the identifier of High Street.
#pragma once

#include "engine/datafiles/records/element_data.h"
#include "kernel/types.h"

struct SLGInstance;

namespace matching::australia {

// The letter with which an identifier begins.
enum class PointKind : char {
  kNone = 0,
  kReferenceRange = 'R',  // an ordinary address
  kPrimaryPoint = 'P',    // a building that is there only for its units
  kGroup = 'G',
  kLocality = 'L',
};

struct DeliveryIdNote {
  bool is_id = false;     // the position is, or has, the identifier of a group or locality
  bool is_alone = false;  // and no address stands beside that
};

}  // namespace matching::australia

// Notes a street or locality as a partial match, by its identifier if it has one. The record is
// that of the position, or null for a place that has not been read.
[[nodiscard]] KXStatus SLGPartialNoteCandidate(SLGInstance& instance, const LL2Data* record,
                                               uint32_t position,
                                               matching::australia::DeliveryIdNote& note);

matching::australia::PointKind SLGCountryAUSPointKind(const LL2Data& record);

// Scores the identifiers of groups or of localities, by the running stage.
[[nodiscard]] KXStatus SLGCountryAUSDeliveryIdStage(SLGInstance& instance);
