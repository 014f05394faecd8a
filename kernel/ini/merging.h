// What several programs write into one configuration at the same time: the editor, the pasting
// wizard, the migrator, an installer, a second editor.
#pragma once

#include <string>
#include <vector>

#include "kernel/ini/ini.h"

namespace kernel {

// Makes the changes that lead from `origin` to `edited` in `current`, and no others: what a person
// did not change stays as the others left it, comments and settings that are switched off too.
//
//   - Where somebody else has changed the same key, the edit wins. What they had written there is
//     added to `replaced`: "[Orders] GBRComment=Theirs".
//   - Of lists such as DataMappings each entry is merged by itself, and so is each line of a
//     layout, whatever number it has by now.
//   - A layout that one has removed and the other has changed stays whole.
[[nodiscard]] KXStatus ApplyIniEdits(const KXIni& origin, const KXIni& edited, KXIni& current,
                                     std::vector<std::string>* replaced = nullptr);

// For two texts that should say the same, as those of two servers, where nobody knows what they
// said before: an origin by which ApplyIniEdits adds to `other` what only `text` has, and leaves
// the rest as it is in each. If `text` is out of date, lines that `other` lacks in a layout have
// been removed there.
[[nodiscard]] KXStatus FindCommonOrigin(const KXIni& text, const KXIni& other, bool is_out_of_date,
                                        KXIni& origin);

}  // namespace kernel
