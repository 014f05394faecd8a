// Where in a token each unit stands (see scoring/units).
#pragma once

namespace matching {

struct UnitIndex {};

}  // namespace matching
