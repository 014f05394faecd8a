// What a list shows depends on where it is and on the text that stands there, not on the keys,
// looks into entries and steps back that led to it.
#include <random>

#include "engine/catalogue/testing/typedown_operator.h"
#include "engine/framework/testing/test_search.h"

namespace framework {
namespace {

// Lists of texts that typedown itself has shortened are refined at the client, and may then hold
// more than typedown finds. With this threshold the client has each place's list as a whole.
constexpr uint32_t kAllOfAPlace = 200;

// A list as a person sees it, with the addresses that can be taken from it.
Lines Describe(TestSearch& search) {
  Lines lines = search.List();
  for (size_t i = 0; i < lines.size(); ++i) {
    const bool is_final = (search.items[i].flags & entry::kBottom) != 0;
    if (is_final) lines[i] += " = " + search.Address(static_cast<int32_t>(i));
  }
  return lines;
}

// Types parts of addresses key by key, changes its mind and goes back key by key, and compares each
// list with that of a person who has come to the same place and pasted the same text.
class Typist {
 public:
  Typist(const char* map, std::vector<LL2Data> addresses)
      : addresses_(std::move(addresses)),
        typed_({.map = map, .engine = kTypedownEngine, .catalogue = &catalogue::Everything()}),
        pasted_({.map = map, .engine = kTypedownEngine, .catalogue = &catalogue::Everything()}) {
    typed_.SetThreshold(kAllOfAPlace);
    pasted_.SetThreshold(kAllOfAPlace);
  }

  void VisitPlace() {
    constexpr int kTexts = 8, kDeepest = 3;
    steps_.clear();
    do {
      GoToPlace(typed_);
      text_.clear();
      for (int i = 0; i < kTexts; ++i) ChangeTextTo(Draw(4) == 0 ? "" : PartsOfAnAddress());
    } while (std::ssize(steps_) + 1 < kDeepest && StepIn());
  }

 private:
  struct Step {
    std::string text;
    int32_t entry;
  };

  uint32_t Draw(size_t choices) { return static_cast<uint32_t>(random_() % choices); }

  void GoToPlace(TestSearch& search) const {
    search.Search("");
    for (const Step& step : steps_) {
      search.Refine(step.text);
      search.Ask(UFStepIn{search.instance, step.entry});
      search.List();
    }
  }

  // Of places and postcodes in the first list, of what lies there in the others.
  std::string PartsOfAnAddress() {
    Lines parts;
    for (const LL2Object& object : addresses_[Draw(addresses_.size())].objects) {
      const bool is_place = object.type == datafiles::kPlace || object.type == datafiles::kPostcode;
      const bool is_typed = object.type != datafiles::kCountry && object.type <= datafiles::kName;
      if (!is_typed || is_place != steps_.empty()) continue;
      for (const LL2Level& level : object.levels) {
        for (const LL2Tag& tag : level.tags) {
          parts.emplace_back(datafiles::FirstName(tag.sTagData));
          std::ranges::replace(parts.back(), datafiles::kNextItem, ' ');
        }
      }
    }
    if (parts.empty()) return "";
    constexpr const char* kBetween[] = {" ", "/", ", "};
    std::string text = parts[Draw(parts.size())];
    while (Draw(2) == 0) text += kBetween[Draw(3)] + parts[Draw(parts.size())];
    return kernel::Lower(text.substr(0, 25));
  }

  void ChangeTextTo(const std::string& wanted) {
    while (!wanted.starts_with(text_)) {
      text_.pop_back();
      Compare();
    }
    while (text_.size() < wanted.size()) {
      text_.push_back(wanted[text_.size()]);
      Compare();
    }
  }

  void Compare() {
    keys_ = (keys_ + " '" + text_ + "'");
    if (keys_.size() > 150) keys_.erase(0, keys_.size() - 150);
    typed_.Refine(text_);
    GoToPlace(pasted_);
    pasted_.Refine(text_);
    std::string place;
    for (const Step& step : steps_) place += step.text + " > ";
    ASSERT_EQ(Describe(typed_), Describe(pasted_)) << place << keys_;
  }

  bool StepIn() {
    const std::string text = PartsOfAnAddress();
    typed_.Refine(text);
    std::vector<int32_t> open;
    for (const UFGetItem& item : typed_.items) {
      const bool leads_on =
          (item.flags & (entry::kBottom | entry::kCantSelect | entry::kInformational)) == 0;
      if (leads_on) open.push_back(item.entry);
    }
    if (open.empty()) return false;
    steps_.push_back({text, open[Draw(open.size())]});
    return true;
  }

  std::mt19937 random_;
  const std::vector<LL2Data> addresses_;
  TestSearch typed_, pasted_;
  std::vector<Step> steps_;
  std::string text_, keys_;
};

// Begins with a street or place, steps in and out and refines at random, and compares each list
// with that of a person who has gone straight there.
class Wanderer {
 public:
  Wanderer(const char* map, uint32_t engine)
      : is_typedown_(engine == kTypedownEngine),
        here_({.map = map, .engine = engine, .catalogue = &catalogue::Everything()}),
        straight_({.map = map, .engine = engine, .catalogue = &catalogue::Everything()}) {}

  void Walk(const LL2Data& address) {
    constexpr int kMoves = 10;
    path_ = {{}};
    start_ = Name(address, {datafiles::kPlace, 1, 0});
    const std::string street = Name(address, {datafiles::kStreet, 0, 0});
    if (!is_typedown_ && !street.empty() && Draw(4) != 0) start_ = street + ", " + start_;
    way_ = start_;
    Lines list = Begin(here_);
    for (int i = 0; i < kMoves && !list.empty(); ++i) {
      texts_.insert(texts_.end(), list.begin(), list.end());
      list = Move();
      ASSERT_EQ(list, GoStraight()) << way_;
    }
  }

 private:
  struct Place {
    std::string text;   // typed in the list
    std::string entry;  // then stepped into
  };

  uint32_t Draw(size_t choices) { return static_cast<uint32_t>(random_() % choices); }
  static std::string Name(const LL2Data& address, const DDFElementCode& element) {
    std::string name(datafiles::ElementName(address, element));
    std::ranges::replace(name, datafiles::kNextItem, ' ');
    return name;
  }

  Lines Begin(TestSearch& search) const {
    const Lines list = search.Search(is_typedown_ ? "" : start_);
    return is_typedown_ ? search.Refine(start_) : list;
  }

  Lines Move() {
    Lines open;
    for (const UFGetItem& item : here_.items) {
      const bool leads_on = (item.flags & (entry::kBottom | entry::kCantSelect |
                                           entry::kInformational | entry::kDummyPoBox)) == 0;
      if (leads_on) open.push_back(item.text);
    }
    const uint32_t kind = Draw(3);
    if (kind == 0 && !open.empty()) {
      path_.back().entry = open[Draw(open.size())];
      way_ += " > " + path_.back().entry;
      const Lines list = here_.StepIn(path_.back().entry);
      path_.emplace_back();
      return list;
    }
    if (kind != 1 && path_.size() > 1) {
      path_.pop_back();
      way_ += " <";
      return here_.StepOut();
    }
    if (path_.size() == 1) return here_.List();
    std::string text = texts_[Draw(texts_.size())];
    text = text.substr(text.rfind(' ', Draw(text.size())) + 1, 1 + Draw(8));
    path_.back().text = kernel::Lower(kernel::Trim(text));
    way_ += " '" + path_.back().text + "'";
    return here_.Refine(path_.back().text);
  }

  Lines GoStraight() {
    Lines list = Begin(straight_);
    for (const Place& place : path_) {
      if (!place.text.empty()) list = straight_.Refine(place.text);
      if (&place != &path_.back()) list = straight_.StepIn(place.entry);
    }
    return list;
  }

  std::mt19937 random_;
  const bool is_typedown_;
  TestSearch here_, straight_;
  std::string start_, way_;
  std::vector<Place> path_;
  Lines texts_;
};

std::vector<LL2Data> AddressesOf(const char* map) {
  const TestKernel kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 0);
  std::vector<LL2Data> addresses;
  catalogue::TypedownSession session;
  EXPECT_EQ(0, session.Open(map));
  auto keep = [&](const LL2Data& address) { addresses.push_back(address); };
  EXPECT_EQ(0, catalogue::ForEachAddress(*session.data, keep));
  return addresses;
}

class Typing : public testing::TestWithParam<const char*> {};

TEST_P(Typing, TheListDependsOnTheTextAndNotOnTheKeysBefore) {
  Typist typist(GetParam(), AddressesOf(GetParam()));
  for (int place = 0; place < 5 && !HasFailure(); ++place) typist.VisitPlace();
}

TEST_P(Typing, TheListDependsOnThePlaceAndNotOnTheWayThere) {
  constexpr size_t kWalks = 60;
  const std::vector<LL2Data> addresses = AddressesOf(GetParam());
  for (const uint32_t engine : {kSingleLineEngine, kTypedownEngine}) {
    Wanderer wanderer(GetParam(), engine);
    for (size_t walk = 0; walk < kWalks && !HasFailure(); ++walk) {
      wanderer.Walk(addresses[walk * addresses.size() / kWalks]);
    }
  }
}

// After all places were shown, the next text shows all of its own.
TEST(TypedownList, GoesOnShowingAllAfterALookIntoAPlace) {
  const TestKernel kernel;
  TestSearch search(
      {.map = "GBR", .engine = kTypedownEngine, .catalogue = &catalogue::Everything()});
  search.SetThreshold(3);
  auto show_all = [&] {
    search.Search("");
    search.Refine("s");
    search.StepIn("show all");
  };
  show_all();
  const Lines all = search.Refine("e");
  show_all();
  search.StepIn("Samplebury");
  search.StepOut();
  EXPECT_EQ(search.Refine("e"), all);
  EXPECT_GT(all.size(), 3u);
}

// Each of them lies in another hamlet.
TEST(TypedownList, ShowsWhereAnAddressWithoutAStreetLiesAlsoFromAMoniker) {
  const TestKernel kernel;
  const TestSetup setup{
      .map = "FRX", .engine = kTypedownEngine, .catalogue = &catalogue::Everything()};
  TestSearch first(setup), second({.map = "FRX"});
  first.Search("");
  first.Refine("villexemple");
  first.Ask(UFStepIn{first.instance, 0});
  first.List();
  const UFEntryMoniker entry{
      .instance = first.instance, .entry = first.IndexOf("<Addresses"), .room = 1024};
  second.Search(first.Ask(entry).moniker,
                search_flag::kFromMoniker | search_flag::kInformationEntries);
  second.Ask(UFStepIn{second.instance, 0});
  EXPECT_THAT(second.List(), testing::ElementsAre(testing::StartsWith("1 Le Petit Mod"),
                                                  testing::StartsWith("4 Le Petit Mod")));
}

// Whoever types a building's name does not mean one of the firms in it.
TEST(TypedownList, FindsABuildingAndNotTheFirmInIt) {
  const TestKernel kernel;
  TestSearch search(
      {.map = "GBR", .engine = kTypedownEngine, .catalogue = &catalogue::Everything()});
  search.Search("");
  search.Refine("anytown");
  search.StepIn("Anytown");
  EXPECT_THAT(search.Refine("market house"),
              testing::ElementsAre(testing::StartsWith("Market House, 42 High Street")));
}

// A postcode or district of a town is a step further, and a postcode with a number an address.
TEST(TypedownList, GoesOnInThePostcodeOrDistrictTyped) {
  const TestKernel kernel;
  const struct {
    const char *map, *place, *text;
    Lines list;
  } cases[] = {
      {"GBR", "anytown", "ab1 3ef", {"Station Road >", "Station Hotel"}},
      {"GBR", "ab1 3ef", "7", {"7 Station Road|AB1 3EF"}},
      {"NZL", "5997", "12", {"12 Beach Road|5997 >", "12 Pohutukawa Drive|5997"}},
      {"NLD", "9999 xa", "12", {"No matches"}},
      {"GBR", "ab1 2cd", "rose house, high street", {"Rose House, 25 High Street|AB1 2CD >"}},
      {"AUS", "2998", "unit 2", {"Unit 2, 14 High Street|2998"}},
      {"GBR", "samplebury", "ab2 4ja high street 12", {"12 High Street|AB2 4JA"}},
      {"NLD", "voorbeeldstad", "18 9999xb", {"Hoofdstraat 18, 9999 XB >"}},
      // The client does not know what lies there without a street.
      {"GBR",
       "samplebury",
       "sample green",
       {"<Addresses with no street> >", "Ford Road >", "Green Lane >"}},
      {"GBR", "anytown", "chapel row a", {"A Chapel Row|AB1 3HN"}},
      {"AUS", "sampleton", "high st vic 12", {"12 High Street VIC|3998"}},
      {"AUS", "sampleton", "station rd nth 3", {"3 Station Road North NSW|2998"}},
      {"DEU", "musterstadt", "hauptstr.11", {"Hauptstra\xDF\x65 11, 05999"}},
      {"USA", "anytown", "main street north 104", {"104 N Main St|12395-1103"}},
      {"NZL", "example bay", "beach rd 10b", {"Flat B, 10 Beach Road|5997"}},
      {"NZL", "sampleton", "valley road 20 rd2", {"20 Valley Road, RD 2|5972"}},
      {"AUS", "sampleton", "5-7 high st", {"5-7 High Street NSW|2998 >"}},
      {"SGP", "singapore", "contoh ave 3 35 #05-12", {"35 Contoh Avenue 3, #05-12|990035"}},
      {"CAN", "saint-exemple", "10 eglise app 4", {"4-10 Rue de l'\xC9glise|J9Z 2E5"}},
      {"FRX", "saint-modele", "chapelle", {"La Chapelle, 96210 >"}},
      {"CAN", "sample bay", "harbour office 22 water st", {"Harbour Office, 22 Water St|E9Z 1B1"}},
      {"DEU",
       "musterstadt",
       "gartnerei, beispielhausen, dorfstr 12",
       {"G\xE4rtnerei Gr\xFCn, Beispielhausen, Dorfstra\xDF\x65 12, 05998"}},
      // On the way to a street, a town and a floor.
      {"USA", "anytown", "1 h", {"1 Hilltop Rd|12396-3001"}},
      {"FRX", "villexemple", "3 impasse des lylas 96100 v", {"3 Impasse des Lylas, 96100"}},
      {"DNK", "1099", "havnegade 7 s", {"Havnegade 7, st, 1099 >"}},
      {"AUS",
       "sampleton",
       "1 high street sa",
       {"1 High Street NSW|2998", "1 High Street VIC|3998"}},
  };
  for (const auto& one : cases) {
    TestSearch search(
        {.map = one.map, .engine = kTypedownEngine, .catalogue = &catalogue::Everything()});
    search.Search("");
    search.Refine(one.place);
    search.Ask(UFStepIn{search.instance, 0});
    EXPECT_EQ(search.Refine(one.text), one.list) << one.text;
  }
}

// Whoever has looked at the list before typing finds no less in it.
TEST(TypedownList, KeepsWhatFitsTheTextBesideTheStreets) {
  const TestKernel kernel;
  const struct {
    const char *place, *text;
    Lines list;
  } cases[] = {
      {"Samplebury", "mi", {"Mill Farm, Sample Green|AB2 5LX"}},
      {"Samplebury", "high street", {"High Street >", "The Red Lion"}},
      {"Samplebury", "church street samplebury", {"Church Street >", "Cloister Mews >"}},
      {"Anytown", "station road", {"Station Road >", "Goods Yard >", "Station Hotel"}},
      {"Anytown", "chapel row a", {"A Chapel Row|AB1 3HN", "Chapel Row >"}},
      {"Anytown", "high street f", {"Continue typing (too many matches)"}},
      {"Anytown", "flat", {"Continue typing (too many matches)"}},
      // The county is Sampleshire.
      {"Anytown",
       "high street sample",
       {"High Street >", "Sample Bakery", "Sample & Daughters Solicitors"}},
  };
  for (const auto& one : cases) {
    TestSearch search(
        {.map = "GBR", .engine = kTypedownEngine, .catalogue = &catalogue::Everything()});
    search.Search("");
    search.Refine(one.place);
    search.StepIn(one.place);
    EXPECT_EQ(search.Refine(one.text), one.list) << one.text;
  }
}

// A letter that ends the text begins the street or a place, or it is the house's; and a box has a
// type as well as a number.
TEST(TypedownList, OffersNoNeighbour) {
  const TestKernel kernel;
  constexpr struct {
    const char *map, *place, *text, *first;  // "" for no address
  } kCases[] = {
      {"GBR", "anytown", "high street 12 b", ""},
      {"GBR", "anytown", "high street 12 a", "12 High Street"},
      {"GBR", "anytown", "market house, 42 h", "Market House, 42 High Street"},
      {"GBR", "anytown", "market house, 42 b", ""},
      {"DEU", "musterstadt", "hauptstr 3 b", ""},
      {"DEU", "musterstadt", "hauptstr 3 m", "Hauptstra\xDF\x65 3"},
      {"AUS", "sampleton", "gpo box 12", ""},
      {"AUS", "sampleton", "private bag 12", "Sampleton Shire Council, Private Bag 12"},
      {"CAN", "sampleville", "rr 1 box 7", ""},
      {"CAN", "sampleville", "105 main st s, sampleville", ""},
      {"USA", "anytown", "12 oak ct", ""},
      {"FRX", "villexemple", "po box 77", "BP 77"},
  };
  for (const auto& test : kCases) {
    TestSearch search(
        {.map = test.map, .engine = kTypedownEngine, .catalogue = &catalogue::Everything()});
    search.Search("");
    search.Refine(test.place);
    search.Ask(UFStepIn{search.instance, 0});
    const Lines list = search.Refine(test.text);
    const std::string first = list.empty() ? "" : list.front();
    EXPECT_THAT(first, *test.first != '\0' ? testing::StartsWith(test.first)
                                           : testing::StartsWith("No matches"))
        << test.text;
  }
}

// What follows an address is typed letter by letter too: its town, its postcode, its street.
TEST(KeyByKey, AFurtherKeyNeverLosesTheAddress) {
  const TestKernel kernel;
  const struct {
    const char *map, *list, *text, *address;  // no list: in single line
  } cases[] = {
      {"FRX", "", "3 avenue de la gare 96100 villexemple", "3 Avenue de la Gare"},
      {"FRX", "", "3 rue de l eglise villexemple", "3 Rue de l"},
      {"DEU", "", "bahnhofstrasse 8 musterstadt", "Bahnhofstra\xDF\x65 8"},
      {"USA", "", "9 vineyard rd exampleville ca 93999", "9 Vineyard Rd"},
      {"USA", "", "urb las muestras 4 calle 2", "4 Calle 2"},
      {"USA", "", "rr 1 box 18 anytown", "Box 18"},
      {"CAN", "", "maple tower 11-400 king st w sampleville on k9z 4b7", "400 King St W"},
      {"IRL", "", "3 sample road, dublin 4", "3 Sample Road"},
      {"GBR", "samplebury", "8 jubilee crescent samplebury ab2 4np", "8 Jubilee Crescent"},
      {"AUG", "sampleton", "creekside 210 hume track", "Creekside, 210"},
      {"NZL", "queen street, sampleton", "unit 3, 14 queen street", "Unit 3, 14"},
      {"DEU", "dorfstr, beispielhausen", "dorfstr. 3, 05998", "3"},
  };
  for (const auto& one : cases) {
    const bool is_place =
        one.list[0] != '\0' && std::string_view(one.list).find(' ') == std::string_view::npos;
    TestSearch search({.map = one.map,
                       .engine = is_place ? kTypedownEngine : kSingleLineEngine,
                       .catalogue = &catalogue::Everything()});
    search.Search(is_place ? "" : one.list);
    if (is_place) search.Refine(one.list);
    if (one.list[0] != '\0') search.Ask(UFStepIn{search.instance, 0});
    const std::string text = one.text;
    bool was_found = false;
    for (size_t end = 1; end <= text.size(); ++end) {
      const std::string typed = text.substr(0, end);
      const Lines list = one.list[0] != '\0' ? search.Refine(typed) : search.Search(typed);
      const bool is_found = std::ranges::any_of(
          list, [&](const std::string& line) { return line.find(one.address) != line.npos; });
      EXPECT_TRUE(is_found || !was_found) << typed;
      was_found = is_found;
    }
    EXPECT_TRUE(was_found) << text;
  }
}

// Nothing on the way to an address may look as if there were none.
TEST(KeyByKey, NoBeginningOfAnAddressIsAMiss) {
  const TestKernel kernel;
  const struct {
    const char *map, *place, *street, *text, *address;  // no street: typed in the list of the place
  } cases[] = {
      {"CAN", "k0z 1s0", "", "1520 rr 2, sampleville", "1520 RR 2"},
      {"CAN", "k9z 4b7", "", "unit 12 maple tower", "Maple Tower, 12-400"},
      {"AUG", "sampleton", "", "wattle court, 2998", "Wattle Court"},
      {"AUS", "3998", "", "2/44 collins parade", "Unit 2, 44"},
      {"FRX", "96100", "", "4, 96100", ""},
      {"GBR", "anytown", "", "4 rose house", "Flat 4, Rose House"},
      {"GBR", "samplebury", "", "ivy cottage, green lane", "Ivy Cottage"},
      {"GBR", "samplebury", "", "5 jubilee crescent, samplebury ab2 4np", "5 Jubilee Crescent"},
      {"USA", "12395", "", "530 fifth ave", "530 5th Ave"},
      {"GBR", "eh97 1sa", "", "1f2, 9 castle terrace", "1F2, 9"},
      {"LPG", "ab1 2cd", "", "garden flat rose house", "Garden Flat, Rose House"},
      {"IRL", "d04 z1a1", "", "16 sample road", "16 Sample Road"},
      {"IRL", "z45 a1e1", "", "the old rectory, church street", "The Old Rectory"},
      {"NLD", "proefdam", "", "prinsenweg 5bis", "Prinsenweg 5-bis"},
      {"DEU", "musterstadt", "hauptstr", "hauptstr. 3, musterstadt", "3"},
      {"ESP", "villaejemplo", "calle mayor", "c/ mayor 7", "7"},
      {"GBR", "anytown", "high street", "flat 2, 25 high street, anytown ab1 2cd", "Flat 2, Rose"},
      {"GBR", "newport sample", "castle", "1f2, 9 castle tce, newport sample", "1F2, 9"},
      {"GBR", "samplebury", "church street", "church hall church street", "Church Hall"},
      {"GBR", "anytown", "high street", "3 rose house, ab1 2cd", "Flat 3, Rose House"},
      {"GBR", "anytown", "high street", "rose hse, high st", "Rose House"},
      {"GBR", "anytown", "high street", "anytown library, high street, anytown", "Anytown Library"},
      {"SGP", "singapore", "contoh avenue 3", "35 contoh ave 3 #02-03", "35, #02-03"},
      {"USA", "exampleville", "ocean blvd", "apartment 6 1100 ocean blvd", "1100 Apt 6"},
  };
  const auto type = [](const auto& one, uint32_t threshold) {
    TestSearch search(
        {.map = one.map, .engine = kTypedownEngine, .catalogue = &catalogue::Everything()});
    search.SetThreshold(threshold);
    search.Search("");
    search.Refine(one.place);
    search.Ask(UFStepIn{search.instance, 0});
    if (one.street[0] != '\0') {
      search.Refine(one.street);
      search.Ask(UFStepIn{search.instance, 0});
    }
    const std::string text = one.text;
    Lines list;
    for (size_t end = 1; end <= text.size(); ++end) {
      list = search.Refine(text.substr(0, end));
      ASSERT_FALSE(list.empty());
      EXPECT_THAT(list[0], testing::Not(testing::AnyOf(testing::StartsWith("No matches"),
                                                       testing::StartsWith("Address not"))))
          << text.substr(0, end);
    }
    EXPECT_THAT(list[0], testing::StartsWith(one.address)) << text;
  };
  constexpr uint32_t kUsual = 25, kAsInACity = 5;  // where no list can be shown whole
  for (const auto& one : cases) {
    type(one, kUsual);
    type(one, kAsInACity);
  }
}

INSTANTIATE_TEST_SUITE_P(Samples, Typing,
                         testing::Values("AUS", "CAN", "DEU", "FRX", "GBN", "IRL", "LPG", "SGP",
                                         "USN"),
                         [](const auto& map) { return std::string(map.param); });

}  // namespace
}  // namespace framework
