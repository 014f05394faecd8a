#include "engine/auxiliary/sagora/classifier/word_tables.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "kernel/lasting.h"

namespace classifier {
namespace {

Tables Australian() {
  return {
      .country = Country::kAustralia,
      .names = "Australia",
      .street_types =
          "Alley,Arcade,Av,Ave,Avenue,Bend,Blvd,Boulevard,Boulevarde,Bvd,Cct,Chase,Circle,Circuit,"
          "Cl,Close,Corso,Court,Cr,Cres,Crescent,Crt,Ct,Dr,Drive,Esp,Esplanade,Freeway,Gardens,"
          "Gdns,Glade,Gr,Grove,Highway,Hwy,Lane,Ln,Loop,Mall,Mews,Parade,Parkway,Pde,Pl,Place,"
          "Promenade,Quay,Rd,Rise,Road,Row,Sq,Square,St,Street,Tce,Terrace,Track,Trail,Walk,Way",
      .lone_streets = "Esplanade,Esp,Promenade,Strand,Corso,Mall,Parade",
      .directions = "N,S,E,W,North,South,East,West,Nth,Sth,Central,Extension,Upper,Lower",
      .units =
          "Apartment,Apt,Desk,Factory,Fl,Flat,Flt=Flat,Floor,House,Kiosk,L=Level,Level,Lvl=Level,"
          "Office,"
          "Room,Se=Suite,Shed,Shop,Site,Studio,Suite,Townhouse,U=Unit,Unit,Villa,Warehouse",
      .boxes =
          "PO Box,P O Box=PO Box,POBox=PO Box,Box=PO Box,GPO Box,Locked Bag,Private Bag,"
          "Pvt Bag=Private Bag,"
          "Care PO,CMB,CMA,CPA,MS,RMB,RMS,RSD",
      .states =
          "ACT,NSW,NT,QLD,SA,TAS,VIC,WA,Australian Capital Territory,New South Wales,"
          "Northern Territory,Queensland,South Australia,Tasmania,Victoria,Western Australia",
  };
}

Tables NewZealand() {
  Tables tables = Australian();
  tables.country = Country::kNewZealand;
  tables.names = "New Zealand,NZ,Aotearoa";
  tables.route_types = "Highway,Hwy,SH";
  tables.boxes =
      "PO Box,P O Box=PO Box,POBox=PO Box,Box=PO Box,Private Bag,"
      "Pvt Bag=Private Bag,CMB,Counter Delivery";
  tables.rural = "RD,R D=RD";
  tables.states = {};
  return tables;
}

Tables French() {
  return {
      .country = Country::kFrance,
      .names = "France",
      .street_types =
          "All,Allee,Av,Ave,Avenue,Bd,Boulevard,Carrefour,Ch,Chaussee,Che,Chem,Chemin,Cite,Clos,"
          "Cour,Cours,Esplanade,Faubourg,Fbg,Galerie,Grand,Grande,Hameau,Imp,Impasse,Lotissement,"
          "Mail,Montee,Parvis,Passage,Petite,Pl,Place,Port,Promenade,Quai,R,Rond-Point,Route,Rte,"
          "Rue,Ruelle,Sente,Sentier,Sq,Square,Traverse,Villa,Voie",
      .route_types = "D,Departementale,N,Nationale,RD,RN,Route,Rte",
      .quarters =
          "Centre,Cite,Domaine,Hameau,Lieudit,Lieu-dit,Lotissement,Parc,Quartier,Residence,Village,"
          "ZA,ZAC,ZI,Zone",
      .links = "A,Au,Aux,D,De,Des,Du,En,Et,L,La,Le,Les,Sous,Sur",
      .boxes = "BP,B P=BP,Boite Postale=BP,CS,TSA",
      .suffixes = "Bis,Ter,Quater,Quinquies",
  };
}

Tables American() {
  return {
      .country = Country::kUsa,
      .names = "USA,US,United States,United States of America",
      .street_types =
          "Alley,Aly,Av,Ave,Avenue,Blvd,Boulevard,Cir,Circle,Court,Crescent,Crossing,Ct,Dr,Drive,"
          "Expressway,Expy,Ext,Extension,Freeway,Fwy,Highway,Hwy,Lane,Ln,Loop,Parkway,Path,Pike,"
          "Pkwy,Pl,Place,Plaza,Plz,Rd,Road,Row,Run,Sq,Square,St,Street,Ter,Terrace,Tpke,Trail,Trl,"
          "Turnpike,Walk,Way,Xing",
      .route_types = "Calle,Highway,Hwy,Route,Rt,Rte",
      .directions =
          "N,S,E,W,NE,NW,SE,SW,North,South,East,West,Northeast,Northwest,Southeast,"
          "Southwest",
      .units =
          "Apartment=Apt,Apt,Bldg,Building=Bldg,Dept,Fl,Floor=Fl,Lot,Rm,Room=Rm,Spc,Ste,"
          "Suite=Ste,Trlr,Unit",
      .boxes = "PO Box,P O Box=PO Box,POBox=PO Box,POB=PO Box,Post Office Box=PO Box,Box=PO Box",
      .rural = "RR,HC,Rural Route=RR",
      .states =
          "AK,AL,AR,AS,AZ,CA,CO,CT,DC,DE,FL,GA,GU,HI,IA,ID,IL,IN,KS,KY,LA,MA,MD,ME,MI,MN,MO,MP,MS,"
          "MT,NC,ND,NE,NH,NJ,NM,NV,NY,OH,OK,OR,PA,PR,RI,SC,SD,TN,TX,UT,VA,VI,VT,WA,WI,WV,WY,AA,AE,"
          "AP,Alabama,Alaska,Arizona,Arkansas,California,Colorado,Connecticut,Delaware,"
          "District of Columbia,Florida,Georgia,Hawaii,Idaho,Illinois,Indiana,Iowa,Kansas,Kentucky,"
          "Louisiana,Maine,Maryland,Massachusetts,Michigan,Minnesota,Mississippi,Missouri,Montana,"
          "Nebraska,Nevada,New Hampshire,New Jersey,New Mexico,New York,North Carolina,"
          "North Dakota,Ohio,Oklahoma,Oregon,Pennsylvania,Puerto Rico,Rhode Island,South Carolina,"
          "South Dakota,Tennessee,Texas,Utah,Vermont,Virginia,Washington,West Virginia,Wisconsin,"
          "Wyoming",
      .leading = "Attn,Attention,C/O",
  };
}

struct Known {
  std::shared_ptr<const Tables> australia = std::make_shared<Tables>(Australian());
  std::shared_ptr<const Tables> new_zealand = std::make_shared<Tables>(NewZealand());
  std::shared_ptr<const Tables> france = std::make_shared<Tables>(French());
  std::mutex lock;  // guards the two below
  std::shared_ptr<const Tables> usa = std::make_shared<Tables>(American());
  std::map<Type, std::vector<std::string>> added;
};

Table* ListOf(Tables& tables, Type list) {
  const std::pair<Type, Table*> lists[] = {
      {kSubPremise, &tables.units},    {kStreet, &tables.street_types},
      {kPoBox, &tables.boxes},         {kState, &tables.states},
      {kLeadingText, &tables.leading}, {kDirectional, &tables.directions}};
  for (const auto& [number, table] : lists) {
    if (number == list) return table;
  }
  return nullptr;
}

}  // namespace

std::string KeyOf(std::string_view text) {
  constexpr std::string_view kBaseLetters = "AAAAAAACEEEEIIIIDNOOOOOXOUUUUYPS";  // from 0xC0, 0xE0
  std::string key;
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    if (byte >= 0xC0) {
      key += kBaseLetters[byte % kBaseLetters.size()];
    } else if (c != '.') {
      key += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
  }
  return key;
}

Table::Table(const char* entries) {
  for (std::string_view rest = entries; !rest.empty();) {
    const size_t comma = std::min(rest.find(','), rest.size());
    Add(rest.substr(0, comma));
    rest.remove_prefix(std::min(comma + 1, rest.size()));
  }
}

void Table::Add(std::string_view entry) {
  const size_t sign = entry.find('=');
  spellings_.emplace(KeyOf(entry.substr(0, sign)), entry.substr(sign == entry.npos ? 0 : sign + 1));
}

const std::string* Table::Find(const std::string& key) const {
  const auto found = spellings_.find(key);
  return found != spellings_.end() ? &found->second : nullptr;
}

std::shared_ptr<const Tables> TablesOf(std::string_view data_set) {
  Known& known = kernel::OfProcess<Known>();
  const std::string code = KeyOf(data_set);
  if (code == "AUS" || code == "AUG" || code == "AUE") return known.australia;
  if (code == "NZL" || code == "NZG") return known.new_zealand;
  if (code == "FRX") return known.france;
  const std::lock_guard guard(known.lock);
  return code == "USA" ? known.usa : nullptr;
}

void SetAddedWords(Type list, std::vector<std::string> words) {
  Known& known = kernel::OfProcess<Known>();
  const std::lock_guard guard(known.lock);
  known.added[list] = std::move(words);
  auto tables = std::make_shared<Tables>(American());
  for (const auto& [number, added] : known.added) {
    Table* table = ListOf(*tables, number);
    if (table == nullptr) continue;
    for (const std::string& word : added) table->Add(word);
  }
  known.usa = std::move(tables);
}

}  // namespace classifier
