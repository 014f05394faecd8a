// Whether a program has come to all that it was sent, for programs that cannot be asked.
#pragma once

#include <cstdint>
#include <functional>

namespace desktop {

// Java takes keys in one thread, which puts them in line with all else that the program has to do,
// and comes to them in another one. Other programs do both at once.
enum class Work { kTakingKeys, kAll };

// Looks at the threads that do the work. It is done if they sleep, and go on sleeping while all
// that might wake them has its turn: every other thread of the program, and what `sync` waits for.
// One that sleeps only because a thread without a processor holds it up wakes then.
bool HasDone(Work work, uint32_t process, const std::function<void()>& sync);

}  // namespace desktop
