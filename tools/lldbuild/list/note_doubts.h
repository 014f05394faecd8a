// What was lost of a row, or stands in its columns without use, may tell that the address is
// another one.
#pragma once

namespace lldbuild {

class CountryWords;
struct ListedAddress;

// Says so in the address, when its town is known.
void DoubtNotes(const CountryWords& words, ListedAddress& address);

}  // namespace lldbuild
