#include "engine/datafiles/element_code.h"
