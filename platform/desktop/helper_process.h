// For a copy of this process that goes on when the program hangs, is stopped or is killed. Only the
// thread that called fork lives on in it.
#pragma once

namespace desktop {

// What the copy does first. It keeps only one of the program's files, or windows would stay that
// the program had open, and Ctrl+C and Ctrl+Z in a terminal no longer reach it.
void LeaveProgram(int kept_file);

// Another thread may have held a lock when the process was copied, which then nobody gives back. A
// copy that hangs so is ended after half a minute, unless HasStarted is called before.
void EndUnlessStarted();
void HasStarted();

}  // namespace desktop
