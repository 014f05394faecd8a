// What the scoring of one position overwrites. It is kept only so that scoring allocates nothing.
#pragma once

namespace matching {

struct Scratch {};

}  // namespace matching
