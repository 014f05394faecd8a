// What the Sagora client and the library Classifier agree on. The library cuts a line without
// commas into the elements of an address; any other that exports these functions may take its
// place. Texts are Windows-1252.
#pragma once

#include <cstdint>

namespace classifier {

// What a text is. Also the numbers of the word lists of SetResources.
enum Type : uint32_t {
  kUnrecognised = 0,
  kSubPremise = 1,
  kPremise = 2,
  kPremiseName = 3,
  kStreet = 4,
  kTown = 5,
  kPostcode = 6,
  kPoBox = 7,
  kState = 8,
  kTownOrState = 9,
  kStreetOrTown = 10,
  kLobby = 11,
  kSuburb = 12,
  kRuralDelivery = 13,
  kSuburbOrTown = 14,
  kLobbyOrTown = 15,
  kStreetOrSuburbOrTown = 16,
  kPremiseNameOrStreet = 17,
  kLeadingText = 18,
  kPremiseOrPostcode = 19,
  kPremiseNameOrStreetOrTown = 20,
  kPremiseSuffix = 21,
  kAdditionalGeographicData = 22,
  kPostalLocality = 23,
  kPostalLocalityOrTown = 24,
  kBox = 25,
  kDirectional = 26,
};

struct Element {
  uint32_t type;
  char text[256];
  uint16_t group;  // the same for the words of one item
  uint16_t reserved;
};
static_assert(sizeof(Element) == 264);

// One way to cut the input into pieces.
struct Alternative {
  uint32_t principal_type;  // in its low 16 bits; kStreet: a street and nothing else
  Element* elements;
  uint16_t count;
  uint16_t reserved;
};

}  // namespace classifier

// All may be called from any thread. Those with a result give 0 for success.
#pragma GCC visibility push(default)
extern "C" {
int Initialise();
// Adds words to those that the library knows for the USA; it copies them.
int SetResources(int list, char** texts, int count);
// Takes the section [Words] of a data set's settings in place of what the library knows of it.
int SetWords(const char* data_set, const char* settings);
// The likeliest cut comes first. An unknown data set or an input without words has none.
int ClassifyElements(const char* input, const char* data_set,
                     classifier::Alternative** alternatives, int* count, int* flag);
void FreeAddressElements(classifier::Alternative* alternatives, int count);
int StandardiseElements();
}
#pragma GCC visibility pop
