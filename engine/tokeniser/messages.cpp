#include "engine/tokeniser/messages.h"

#include <mutex>

#include "engine/datafiles/records/element_data.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/program/system_info.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace tokeniser {
namespace {

constexpr kernel::MessageText kEnglish[] = {
    {-12001, "Unknown tokeniser API request"},
    {kKernelNotInitialised, "Kernel not initialised"},
    {kNoCountryFile, "Cannot find country.ini"},
    {kBadCountryFile, "Bad country.ini format"},
    {kTooManyInputLines, "Too many input spec lines"},
    {kInvalidInputItem, "Invalid input item"},
    {kInvalidPostcodeFormat, "Invalid postcode format"},
    {-12008, "Unable to load foreign cities list"},
    {-12009, "Unable to perform country spotting"},
    {-12010, "Unable to perform city spotting"},
    {-12200, "Unknown country spotting API request"},
    {kSpottingKernelNotStarted, "Kernel not initialised"},
};

constexpr kernel::MessageText kFrench[] = {
    {-12001, "Demande de l'API du tokeniser inconnue"},
    {kKernelNotInitialised, u"Noyau non initialisé"_w},
    {kNoCountryFile, "Fichier country.ini introuvable"},
    {kBadCountryFile, "Le format du fichier country.ini est incorrect"},
    {kTooManyInputLines, u"Le nombre de lignes de spécification entré est trop élevé"_w},
    {kInvalidInputItem, u"Elément entré incorrect"_w},
    {kInvalidPostcodeFormat, "Format du code postal incorrect"},
    {-12200, u"Un pays inconnu a détecté une demande de l'API"_w},
    {kSpottingKernelNotStarted, u"Kernel non initialisé"_w},
};

constexpr kernel::MessageText kGerman[] = {
    {-12001, "Unbekannte Tokeniser API-Anforderung"},
    {kKernelNotInitialised, "Kernel nicht initialisiert"},
    {kNoCountryFile, "Kann die Datei country.ini nicht finden"},
    {kBadCountryFile, u"Ungültiges country.ini-Format"_w},
    {kTooManyInputLines, "Zu viele Eingabespezifikationszeilen"},
    {kInvalidInputItem, u"Ungültiges Eingabeelement"_w},
    {kInvalidPostcodeFormat, u"Ungültiges Format der Postleitzahl"_w},
    {-12200, "Unbekanntes Land erkennt API-Anforderung"},
    {kSpottingKernelNotStarted, "Kernel ist nicht initialisiert"},
};

constexpr kernel::MessageText kDutch[] = {
    {-12001, "Onbekende 'tokeniser' API-verzoek"},
    {kKernelNotInitialised, u"Kernprogramma niet geïnitialiseerd"_w},
    {kNoCountryFile, "Kan country.ini niet vinden"},
    {kBadCountryFile, "Onjuist country.ini formaat"},
    {kTooManyInputLines, "Teveel inputspec regels"},
    {kInvalidInputItem, "Ongeldig input-item"},
    {kInvalidPostcodeFormat, "Ongeldige postcodeformaat"},
    {-12200, "API-verzoek vaststellen onbekend land"},
    {kSpottingKernelNotStarted, u"Kernel niet geïnitialiseerd"_w},
};

constexpr KXLangHandler kMessageLanguages[] = {
    {dialling::kEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kUsEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kFrench, kernel::TextOf<kFrench, kEnglish>},
    {dialling::kGerman, kernel::TextOf<kGerman, kEnglish>},
    {dialling::kDutch, kernel::TextOf<kDutch, kEnglish>},
    {0, nullptr},
};

const char* MessageText(KXStatus code, uint16_t language) {
  return KXCallMessageHandler(KXLangPickHandler(kMessageLanguages, language), code);
}

const KXModuleTexts kModuleTexts(MessageText);

struct Label {
  uint16_t object;
  const char *english, *german, *french, *dutch;
};

constexpr Label kLabels[] = {
    {datafiles::kName, "Name", "Name", "Nom", "Naam"},
    {datafiles::kOrganisation, "Organisation", "Unternehmen", "Organisation", "Organisatie"},
    {datafiles::kPremise, "Building Number or Name", "Hausnummer oder Name des Hauses",
     u"Nom ou numéro de bâtiment"_w, "Naam of nummer van gebouw"},
    {datafiles::kStreet, "Street", u"Straße"_w, "Rue", "Straatnaam"},
    {datafiles::kPoBox, "PO Box", "Postfach", u"Boîte postale"_w, "Postbus"},
    {datafiles::kPlace, "Town or Country", "Ort (Stadt) oder Land", "Ville ou Pays",
     "Stad of land"},
    {datafiles::kPostcode, "Postcode", "Postleitzahl", "Code postal", "Postcode"},
    {datafiles::kCountry, "Country", "Land", "Pays", "Land"},
};

}  // namespace

void RegisterModule() {
  static std::once_flag once;
  std::call_once(once, [] { KXRegisterLibrary("KXTOKLD", "5.40", ":41 :1.107.1.8"); });
}

const char* ObjectLabel(uint16_t object) {
  for (const Label& label : kLabels) {
    if (label.object != object) continue;
    const KXLangTable languages[] = {{dialling::kEnglish, label.english},
                                     {dialling::kGerman, label.german},
                                     {dialling::kFrench, label.french},
                                     {dialling::kDutch, label.dutch},
                                     {0, nullptr}};
    return static_cast<const char*>(KXLangPickTable(languages, KXCurrentLanguage()));
  }
  return "";
}

}  // namespace tokeniser
