/*
 * Holds the translated texts of the tokeniser: messages by error code and labels by address
 * object. The messages reach the kernel through a lookup made from their table, while ObjectLabel
 * searches the labels itself, for the descriptions of input lines. RegisterModule makes the
 * library known to the kernel.
 */
#include "engine/tokeniser/messages.h"

#include <mutex>

#include "engine/datafiles/records/element_data.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace tokeniser {
namespace {

// A text's position decides its language: English, German, French, an unused fourth place and
// Dutch. The nullptr has to stay, or the Dutch text would move into the fourth place. Some codes
// have an English text only.
constexpr kernel::TranslatedMessage kMessages[] = {
    {-12001,
     {"Unknown tokeniser API request", "Unbekannte Tokeniser API-Anforderung",
      "Demande de l'API du tokeniser inconnue", nullptr, "Onbekende 'tokeniser' API-verzoek"}},
    {kKernelNotInitialised,
     {"Kernel not initialised", "Kernel nicht initialisiert", u"Noyau non initialisé"_w, nullptr,
      u"Kernprogramma niet geïnitialiseerd"_w}},
    {kNoCountryFile,
     {"Cannot find country.ini", "Kann die Datei country.ini nicht finden",
      "Fichier country.ini introuvable", nullptr, "Kan country.ini niet vinden"}},
    {kBadCountryFile,
     {"Bad country.ini format", u"Ungültiges country.ini-Format"_w,
      "Le format du fichier country.ini est incorrect", nullptr, "Onjuist country.ini formaat"}},
    {kTooManyInputLines,
     {"Too many input spec lines", "Zu viele Eingabespezifikationszeilen",
      u"Le nombre de lignes de spécification entré est trop élevé"_w, nullptr,
      "Teveel inputspec regels"}},
    {kInvalidInputItem,
     {"Invalid input item", u"Ungültiges Eingabeelement"_w, u"Elément entré incorrect"_w, nullptr,
      "Ongeldig input-item"}},
    {kInvalidPostcodeFormat,
     {"Invalid postcode format", u"Ungültiges Format der Postleitzahl"_w,
      "Format du code postal incorrect", nullptr, "Ongeldige postcodeformaat"}},
    {-12008, {"Unable to load foreign cities list"}},
    {-12009, {"Unable to perform country spotting"}},
    {-12010, {"Unable to perform city spotting"}},
    {-12200,
     {"Unknown country spotting API request", "Unbekanntes Land erkennt API-Anforderung",
      u"Un pays inconnu a détecté une demande de l'API"_w, nullptr,
      "API-verzoek vaststellen onbekend land"}},
    {kSpottingKernelNotStarted,
     {"Kernel not initialised", "Kernel ist nicht initialisiert", u"Kernel non initialisé"_w,
      nullptr, u"Kernel niet geïnitialiseerd"_w}},
};

// Nothing else names this object, and nothing outside can, so its construction at program start is
// its whole use.
const KXModuleTexts kModuleTexts(kernel::TextOfMessage<kMessages>);

struct Label {
  uint16_t object;
  kernel::Translation text;
};

// ObjectLabel takes the first row that matches, so an object needs just one.
constexpr Label kLabels[] = {
    {datafiles::kName, {"Name", "Name", "Nom", nullptr, "Naam"}},
    {datafiles::kOrganisation,
     {"Organisation", "Unternehmen", "Organisation", nullptr, "Organisatie"}},
    {datafiles::kPremise,
     {"Building Number or Name", "Hausnummer oder Name des Hauses", u"Nom ou numéro de bâtiment"_w,
      nullptr, "Naam of nummer van gebouw"}},
    {datafiles::kStreet, {"Street", u"Straße"_w, "Rue", nullptr, "Straatnaam"}},
    {datafiles::kPoBox, {"PO Box", "Postfach", u"Boîte postale"_w, nullptr, "Postbus"}},
    {datafiles::kPlace,
     {"Town or Country", "Ort (Stadt) oder Land", "Ville ou Pays", nullptr, "Stad of land"}},
    {datafiles::kPostcode, {"Postcode", "Postleitzahl", "Code postal", nullptr, "Postcode"}},
    {datafiles::kCountry, {"Country", "Land", "Pays", nullptr, "Land"}},
};

}  // namespace

// May be called repeatedly and from several threads: call_once lets one call register, and the
// others wait until it is done.
void RegisterModule() {
  static std::once_flag once;
  std::call_once(once, [] { KXRegisterLibrary("KXTOKLD", "5.40", ":41 :1.107.1.8"); });
}

// The language is asked for at each call, so a change shows in the next label. An object without a
// row gives an empty text and not null, because DescribeLine appends the result to a string.
const char* ObjectLabel(uint16_t object) {
  for (const Label& label : kLabels) {
    if (label.object == object) return label.text.In(KXCurrentLanguage());
  }
  return "";
}

}  // namespace tokeniser
