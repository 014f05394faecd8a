// Whether a program has come to all that it was sent, for programs that cannot be asked.
#pragma once

#include <cstdint>
#include <functional>

namespace desktop {

// Looks at the threads that take the program's keys. They have taken all of them if they sleep, and
// go on sleeping while all that might wake them has its turn: every other thread of the program,
// and what `sync` waits for. One that sleeps only because a thread without a processor holds it up
// wakes then.
bool IsAtRest(uint32_t process, const std::function<void()>& sync);

}  // namespace desktop
