// What a person changes in a configuration beside the settings: comments, settings switched off by
// a semicolon, and whole sections with their places.
#pragma once

#include <string>

namespace kernel {

// Makes the changes that lead from `origin` to `edited` in `current`, all of them whole texts.
//
// A comment that is new comes to stand beside the line that it stands beside in `edited`, and one
// that others have written stays. A section that `current` lacks is taken over as it is, if the
// edit has made or changed it. One that the edit has removed goes, unless others have changed its
// settings: then it stays whole. Settings of sections that both have are left alone.
std::string MergeComments(const std::string& origin, const std::string& edited,
                          const std::string& current);

// The text without the comments that `other` lacks.
std::string WithCommentsOf(const std::string& text, const std::string& other);

}  // namespace kernel
