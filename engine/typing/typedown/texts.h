// What the typedown client says to people, in six languages.
#pragma once

namespace typedown {

enum class Text {
  kNoStreet,
  kPromptForPlace,
  kPromptForStreet,
  kPromptForOrganisation,
  kPromptForBox,
  kPromptForAll,
  kPromptForStreetOrBox,
  kPromptForStreetOrOrganisation,
  kFirstMode,  // and the five further choices of the search mode
  kThreshold = kFirstMode + 6,
  kEngineName,
};

// In the current language.
const char* UTDString(Text text);

// Makes the build mark, the texts of the typedown codes and their levels known to the kernel.
void RegisterClient();

}  // namespace typedown
