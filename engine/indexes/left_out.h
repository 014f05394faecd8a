// Of the tables that say how typed lines are read, a test leaves out one row at a time: some search
// has to miss it.
#pragma once

namespace indexes {

inline const void* left_out = nullptr;

}  // namespace indexes
