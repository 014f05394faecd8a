// Lists a directory of this system. std::filesystem::directory_iterator is not used for it, because
// that ends the process when memory runs out.
#pragma once

#include <string>
#include <vector>

namespace kernel {

// The names as the disk spells them, in its order, without "." and "..". False when the directory
// cannot be read to its end; the names are then those read so far.
bool ReadHostDirectory(const std::string& host_path, std::vector<std::string>* names);

}  // namespace kernel
