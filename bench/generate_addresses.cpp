// Writes the input of a large data set: as many invented addresses as asked for, spread over
// places, streets and postcodes as those of a country are. The same number always gives the same
// set. The engines need settings to search it: those of the samples, from the given folder.
//
//   generate_addresses 5000000 samples/settings > large.set && lldbuild large.set DIRECTORY
//
// The set is a British one, or with the further argument AUS the same streets and houses as an
// Australian one, which Sagora can search.
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <string_view>

namespace {

constexpr std::array<std::string_view, 40> kStems = {
    "Alder", "Amber",   "Bram",   "Birch",  "Cold",    "Copper",  "Dapple", "Dun",
    "East",  "Elder",   "Ember",  "Fallow", "Fern",    "Flint",   "Garnet", "Gorse",
    "Hazel", "Heather", "Hollin", "Ivory",  "Juniper", "Kestrel", "Larch",  "Linden",
    "Marsh", "Meadow",  "North",  "Oaken",  "Otter",   "Pebble",  "Quarry", "Raven",
    "Rowan", "Sable",   "Sedge",  "Silver", "Thistle", "Umber",   "West",   "Willow"};
constexpr std::array<std::string_view, 20> kEndings = {
    "bury",  "by",  "combe", "cote", "den",  "ditch", "fold", "ford",   "gate", "ham",
    "hurst", "ley", "mere",  "moor", "port", "stead", "stow", "thorpe", "wick", "worth"};
constexpr std::array<std::string_view, 12> kStreetTypes = {
    "Street", "Road",  "Lane",    "Avenue",   "Close",   "Drive",
    "Way",    "Court", "Gardens", "Crescent", "Terrace", "Grove"};
constexpr std::array<std::string_view, 10> kBuildings = {
    "House", "Cottage", "Lodge", "Hall", "Barn", "Mill", "Villa", "Farm", "Court", "View"};
constexpr std::array<std::string_view, 12> kTrades = {
    "Bakery",     "Motors", "Books",     "Flowers",  "Joinery",  "Dental Practice",
    "Solicitors", "Stores", "Nurseries", "Printers", "Plumbing", "Veterinary Surgery"};
constexpr std::array<std::string_view, 5> kStates = {"NSW", "QLD", "SA", "VIC", "WA"};
constexpr std::array<std::string_view, 32> kOnsets = {
    "b", "bl", "br", "c", "ch", "cl", "cr", "d", "dr", "f",  "g",  "gl", "gr", "h",  "j", "k",
    "l", "m",  "n",  "p", "pl", "pr", "r",  "s", "sh", "sp", "st", "t",  "th", "tr", "v", "w"};
constexpr std::array<std::string_view, 10> kVowels = {"a",  "e",  "i",  "o",  "u",
                                                      "ai", "ea", "ee", "oo", "ou"};
constexpr std::array<std::string_view, 10> kCodas = {"",  "",  "",  "l",  "m",
                                                     "n", "r", "s", "ck", "nd"};

// Walks down from place to street, postcode and premise and prints each address as soon as it is
// drawn, so memory does not grow with the set. An object is good for one set, as left_ ends at
// zero.
class Generator {
 public:
  Generator(uint64_t addresses, bool is_australian)
      : is_australian_(is_australian), left_(addresses) {}

  // The heading must come first: it ends with @data, under which the addresses stand. Only the
  // British one can do without settings; main demands them with AUS.
  void Write(const char* settings) {
    if (is_australian_) {
      WriteAustralianHeading(settings);
    } else {
      WriteBritishHeading(settings);
    }
    for (uint64_t place = 0; left_ > 0; ++place) WritePlace(place);
  }

 private:
  static void WriteAustralianHeading(const char* settings) {
    std::printf(
        "@set AUS date=15/03/2026\n@order\nL1 L2 C1 S1 P1 P4 O1\n"
        "@settings file=\"%s/common.ini\" \"%s/australian.ini\" \"%s/aus.ini\"\n@data\n",
        settings, settings, settings);
  }

  static void WriteBritishHeading(const char* settings) {
    std::fputs("@set GBR date=15/03/2026 scheme=1\n@order\nL1 L2 S1 C1 P1 P2 O1\n@settings",
               stdout);
    // The line "@settings" is still open here. The files go on it if there is a folder, and the
    // text below begins with the line break that ends it.
    if (settings != nullptr) {
      std::printf(" file=\"%s/common.ini\" \"%s/british.ini\" \"%s/gbr.ini\"", settings, settings,
                  settings);
    }
    std::fputs(
        "\n[KXDefault]\nSection=BIG\n[BIG]\nIdentifier=GBR\nDescription=Large set\n"
        "Copyright=None\nCountryName=Large\nContents=Address\nKFXFiles=BIGTEL\n"
        // A set names its elements in its own section, so those of the sample do not count.
        "PremiseLevels=2,2,2\n+Building number,Building name\n+Flat[Type[Number,Sub-building name\n"
        "OrganisationLevels=2,3,1\n+Organisation,Second organisation name,Third organisation "
        "name\n+Department\n"
        "StreetLevels=2,1,1\n+Street[Name[Type\n+Dependent street[Name[Type\n"
        "PostcodeLevels=1,1\n+Postcode\n"
        "POBoxLevels=1,1\n+PO Box\n"
        "PlaceLevels=4,2,1,3,1\n+County,Postal county\n+Town\n+Locality,Other locality "
        "form,Postcode area\n+Dependent locality\n"
        "CountryLevels=1,3\n+Country,ISO code 3,ISO code 2\n"
        "[BIGTEL]\nIdentifier=BIGTEL\nDescription=Numbers\nCopyright=None\nContents=KeyFinder\n"
        "@keys BIGTEL return=address element=T11\n"
        "@data\n",
        stdout);
  }

  // A remainder, since the standard fixes the numbers of the engine but not those of its
  // distributions, which may differ between libraries. The limit must not be 0.
  uint32_t Below(uint32_t limit) { return static_cast<uint32_t>(random_() % limit); }
  template <size_t N>
  std::string Pick(const std::array<std::string_view, N>& texts) {
    return std::string(texts[Below(N)]);
  }

  // Of a hundred names so many are rare, as in a real country: 30 million addresses then have about
  // half a million names of streets, and two million of buildings and organisations.
  std::string Name(uint32_t rare, std::string_view common) {
    // With 60 for rare, draws of 0 to 59 invent a name of two syllables and 60 to 99 keep the
    // common one.
    if (Below(100) >= rare) return std::string(common);
    std::string name;
    for (int syllable = 0; syllable < 2; ++syllable) {
      name += Pick(kOnsets);
      name += Pick(kVowels);
      name += Pick(kCodas);
    }
    name[0] = static_cast<char>(name[0] - 'a' + 'A');
    return name;
  }

  // Place names come from the number alone. Place 845 has stem 5 and ending 21 % 20 = 1, Copperby;
  // 845 / 800 = 1 makes it Copperby Amber, in a British set in Ambershire. Names recur from place
  // 32800 on, where repeat 41 picks the stem of repeat 1.
  void WritePlace(uint64_t number) {
    std::string name = std::string(kStems[number % kStems.size()]) +
                       std::string(kEndings[number / kStems.size() % kEndings.size()]);
    uint64_t repeat = number / (kStems.size() * kEndings.size());
    if (repeat > 0) name += " " + std::string(kStems[repeat % kStems.size()]);
    // As 40 stems divide evenly among 5 states, a stem stays in one state: towns with Alder are
    // all in NSW.
    std::string county = is_australian_ ? std::string(kStates[number % kStates.size()])
                                        : std::string(kStems[repeat % kStems.size()]) + "shire";
    // At most 32 streets, fewer than the 40 stems, so the common names drawn on in one place all
    // differ.
    uint32_t streets = 8 + Below(25);
    for (uint32_t street = 0; street < streets && left_ > 0; ++street) {
      // "^" parts the name from the type. The 12 must stay the size of kStreetTypes.
      std::string street_name = Name(60, kStems[(number + street) % kStems.size()]) + "^" +
                                std::string(kStreetTypes[(number / 7 + street) % 12]);
      WriteStreet("L11:" + county + "; L21:" + name + "; S11:" + street_name, number, street);
    }
  }

  void WriteStreet(const std::string& above, uint64_t place, uint32_t street) {
    // House numbers run on through all postcodes of a street, so none comes twice in it.
    uint32_t number = 1, postcodes = is_australian_ ? 1 : 1 + Below(3);
    for (uint32_t postcode = 0; postcode < postcodes && left_ > 0; ++postcode) {
      char text[40];
      // Place 845, street 12 and the second postcode give NG2 2BB. The digit and the letter after
      // it together tell the street, and the first half repeats only after 26 * 26 * 99 = 66924
      // places.
      std::snprintf(text, sizeof text, "; C11:%c%c%u %u%c%c", static_cast<char>('A' + place % 26),
                    static_cast<char>('A' + place / 26 % 26),
                    static_cast<unsigned>(1 + place / 676 % 99), street % 10,
                    static_cast<char>('A' + street / 10), static_cast<char>('A' + postcode));
      if (is_australian_) {
        std::snprintf(text, sizeof text, "; C11:%u", static_cast<unsigned>(1000 + place % 9000));
      }
      std::string start = above + text + "; ";
      uint32_t premises = 8 + Below(18);
      // Each printed line takes one from left_, and all loops around it test the count too. So the
      // set may end in the middle of a street, and the unsigned count never drops below zero.
      for (uint32_t i = 0; i < premises && left_ > 0; ++i, ++number, --left_) {
        const std::string premise = Premise(number);
        std::printf("%s%s", start.c_str(), premise.c_str());
        if (!is_australian_) {
          // With at most 25 premises, i / 26 is 0 here: the texts run from 1A to 1Y and start
          // again with each postcode.
          std::printf("; A11:%u%c%s", 1 + i / 26, static_cast<char>('A' + i % 26),
                      Telephone(premise).c_str());
        }
        std::putchar('\n');
        // Only the first line of a postcode names place, street and postcode. The others leave
        // them out, so the lines must keep their order.
        start = "; ";
      }
    }
  }

  std::string Premise(uint32_t number) {
    std::string premise = "P11:" + std::to_string(number);
    // One draw decides: 0 to 5 adds a named building, 6 a flat or unit, 93 to 99 an organisation.
    // The other 86 in a hundred have just their number.
    uint32_t kind = Below(100);
    const std::string stem = Pick(kStems);
    if (kind < 6) {
      premise += "; P12:" + Name(40, stem);
      premise += " " + Pick(kBuildings);
    }
    if (kind == 6) {
      premise += (is_australian_ ? "; P41:Unit^" : "; P21:Flat^") + std::to_string(1 + Below(20));
    }
    if (kind > 92) {
      const std::string owner = Name(70, stem + Pick(kEndings));
      premise += "; O11:" + owner + " " + Pick(kTrades);
    }
    return premise;
  }

  // Organisations have telephone numbers: 01000000000, 01000000037 and so on.
  std::string Telephone(const std::string& premise) {
    if (premise.find("O11:") == std::string::npos) return {};
    // The count moves on only for premises with an organisation, so no two of them share a number.
    return " +BIGTEL=0" + std::to_string(1'000'000'000 + 37 * telephones_++);
  }

  const bool is_australian_;
  uint64_t telephones_ = 0;
  uint64_t left_;
  // Left at its default seed, so each run draws the same numbers. A draw added, dropped or moved
  // changes all that is written after it.
  std::mt19937_64 random_;
};

}  // namespace

int main(int argc, char** argv) {
  const uint64_t addresses = argc >= 2 ? std::strtoull(argv[1], nullptr, 10) : 0;
  const bool is_australian = argc == 4 && std::string_view(argv[3]) == "AUS";
  if (addresses == 0 || argc > 4 || (argc == 4 && !is_australian)) {
    std::fputs(
        "Usage: generate_addresses NUMBER [SETTINGS [AUS]] > FILE.set\n"
        "SETTINGS is the folder samples/settings. No engine can search a set without it.\n",
        stderr);
    return 2;
  }
  // With a number alone, argv[2] is the null pointer that ends argv, which stands for no settings.
  Generator(addresses, is_australian).Write(argv[2]);
  // Output is buffered, so a full disk may show only at the flush; ferror also remembers writes
  // that failed earlier.
  return std::fflush(stdout) == 0 && std::ferror(stdout) == 0 ? 0 : 1;
}
