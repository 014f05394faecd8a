// The one list of the suite's engines and servers, for every program that searches or serves.
#pragma once

#include "engine/framework/base/catalogue.h"

namespace catalogue {

// Lives as long as the process.
const UFCatalogue& Everything();

}  // namespace catalogue
