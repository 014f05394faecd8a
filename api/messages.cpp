#include "api/messages.h"

#include "kernel/program/language.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace api {
namespace {

constexpr kernel::MessageText kEnglish[] = {
    {KX_ERR_TOO_MANY_INSTANCES, "Maximum number of open handles have been created"},
    {KX_ERR_OPEN_FAILED, "Failed to create an API instance"},
    {KX_ERR_BAD_HANDLE, "Invalid API instance handle"},
    {KX_ERR_OUT_OF_SEQUENCE, "Function called out of sequence"},
    {KX_ERR_HANDLE_IN_USE, "Instance handle already being used"},
    {KX_ERR_BAD_INDEX, "Index not within valid range"},
    {KX_ERR_BAD_VALUE, "A value passed was not valid"},
    {KX_ERR_BAD_PARAMETER, "Invalid parameter passed to API"},
    {KX_ERR_TRUNCATED, "API output truncated"},
    {KX_ERR_ENGINE_UNAVAILABLE, "Search engine is unavailable for this dataset"},
    {KX_ERR_BAD_LAYOUT, "The active layout is invalid"},
    {KX_ERR_BAD_STEP, "Attempted an unsuitable step"},
    {KX_ERR_DATA_UNAVAILABLE, "Data set cannot be used"},
    {KX_ERR_SPOTTING, "No active data set for country SPOT mode"},
    {KX_ERR_NO_COUNTRY_FILE, "The \"country.ini\" list file could not opened"},
    {KX_ERR_CONNECTION_LOST,
     "Lost connection to the server. Transaction timed out or server error"},
    {KX_ERR_TOO_MANY_CONNECTIONS, "The maximum number of server connections has been reached"},
    {KX_ERR_BAD_MONIKER, "The search point moniker (SPM) passed is invalid"},
    {KX_ERR_MONIKER_EXPIRED, "The search point moniker (SPM) passed has expired"},
};

// What a language lacks is given in English.
constexpr kernel::MessageText kGerman[] = {
    {KX_ERR_TOO_MANY_INSTANCES, u"Höchstzahl offener Handles wurden erstellt"_w},
    {KX_ERR_OPEN_FAILED, "Eine API-Instanzerstellung ist fehlgeschlagen"},
    {KX_ERR_BAD_HANDLE, u"Ungültiger Instanzen-Handle"_w},
    {KX_ERR_OUT_OF_SEQUENCE, "Funktionsabfrage erfolgte in falscher Reihenfolge"},
    {KX_ERR_HANDLE_IN_USE, "Instanz-Handle wird bereits verwendet"},
    {KX_ERR_BAD_INDEX, u"Index nicht in gültigem Bereich"_w},
    {KX_ERR_BAD_VALUE, u"Ein übergebener Wert war nicht gültig"_w},
    {KX_ERR_BAD_PARAMETER, u"Ungültiger Parameter an API übergeben"_w},
    {KX_ERR_TRUNCATED, "API-Ausgabe abgeschnitten"},
    {KX_ERR_ENGINE_UNAVAILABLE, u"Suchmaschine ist für diesen Datensatz nicht verfügbar"_w},
    {KX_ERR_BAD_LAYOUT, u"Das aktive Layout ist ungültig"_w},
    {KX_ERR_BAD_STEP, "Nicht geeignete Vorgehensweise"},
    {KX_ERR_DATA_UNAVAILABLE, "Datensatz kann nicht verwendet werden"},
    {KX_ERR_CONNECTION_LOST,
     u"Serververbindung unterbrochen. Transaktionszeitlimit überschritten oder Server-Fehler aufgetreten."_w},
    {KX_ERR_TOO_MANY_CONNECTIONS, u"Die Höchstzahl der Server-Verbindungen wurde erreicht"_w},
};

constexpr kernel::MessageText kFrench[] = {
    {KX_ERR_TOO_MANY_INSTANCES, u"Le nombre maximum de descripteurs ouverts a été créé"_w},
    {KX_ERR_OPEN_FAILED, u"Impossible de créer une instance de l'API"_w},
    {KX_ERR_BAD_HANDLE, "Descripteur d'instance API incorrect"},
    {KX_ERR_OUT_OF_SEQUENCE, u"Fonction appelée hors séquence"_w},
    {KX_ERR_HANDLE_IN_USE, u"Descripteur d'instance déjà utilisé"_w},
    {KX_ERR_BAD_INDEX, u"Index non compris dans une plage autorisée"_w},
    {KX_ERR_BAD_VALUE, u"Une des valeurs transférées est incorrecte"_w},
    {KX_ERR_BAD_PARAMETER, u"Paramètre incorrect transféré à l'API"_w},
    {KX_ERR_TRUNCATED, u"Résultat de l'API tronqué"_w},
    {KX_ERR_ENGINE_UNAVAILABLE, u"Moteur de recherche non disponible pour ce fichier de données"_w},
    {KX_ERR_BAD_LAYOUT, "Le format d'adresse actif est incorrect"},
    {KX_ERR_BAD_STEP, u"Action non appropriée"_w},
    {KX_ERR_DATA_UNAVAILABLE, u"Ce fichier de données ne peut pas être utilisé"_w},
    {KX_ERR_CONNECTION_LOST,
     u"Perte de connexion au serveur. Délai de transaction dépassé ou erreur du serveur"_w},
    {KX_ERR_TOO_MANY_CONNECTIONS, u"Le nombre maximum de connexions au serveur est dépassé"_w},
};

constexpr kernel::MessageText kDutch[] = {
    {KX_ERR_TOO_MANY_INSTANCES, "Het maximum toegestane aantal open handles is bereikt"},
    {KX_ERR_OPEN_FAILED, "Kon geen API-instantie aanleggen"},
    {KX_ERR_BAD_HANDLE, "Ongeldige API-instantiehandle"},
    {KX_ERR_OUT_OF_SEQUENCE, "Functie opgeroepen in verkeerde volgorde"},
    {KX_ERR_HANDLE_IN_USE, "Instantiehandle wordt al gebruikt"},
    {KX_ERR_BAD_INDEX, "Index niet binnen geldig bereik"},
    {KX_ERR_BAD_VALUE, "Een doorgegeven waarde was niet geldig"},
    {KX_ERR_BAD_PARAMETER, "Er werd een ongeldige parameter doorgegeven aan API"},
    {KX_ERR_TRUNCATED, "API-output afgebroken"},
    {KX_ERR_ENGINE_UNAVAILABLE, "Zoekmechanisme is niet beschikbaar voor deze dataset"},
    {KX_ERR_BAD_LAYOUT, "De actieve lay-out is ongeldig"},
    {KX_ERR_BAD_STEP, "Er werd een ongeschikte instaphandeling geprobeerd"},
    {KX_ERR_DATA_UNAVAILABLE, "Dataset kan niet worden gebruikt"},
    {KX_ERR_CONNECTION_LOST,
     "Serververbinding is verbroken. Transactie heeft de tijdslimiet overschreden of er is een "
     "serverfout"},
    {KX_ERR_TOO_MANY_CONNECTIONS, "Het maximum toegestane aantal serververbindingen is bereikt"},
};

constexpr KXLangHandler kLanguages[] = {
    {dialling::kGerman, kernel::TextOf<kGerman, kEnglish>},
    {dialling::kEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kSpanish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kFrench, kernel::TextOf<kFrench, kEnglish>},
    {dialling::kDutch, kernel::TextOf<kDutch, kEnglish>},
    {dialling::kUsEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {0, nullptr},
};

}  // namespace

}  // namespace api

const char* UPIErrorTextHandler(KXStatus code, uint16_t language) {
  return KXCallMessageHandler(KXLangPickHandler(api::kLanguages, language), code);
}
