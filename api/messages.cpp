/*
 * Turns an error code of the library into a readable text in the language asked for. The texts
 * stand in one table fixed at compile time, a row for each code with its translations side by
 * side. The only function hands that table, the code and the language to the kernel's lookup and
 * returns the answer as it is, so there is no state and no order of calls to keep. A new code
 * needs just a row here; without one the lookup has nothing to find.
 */
#include "api/messages.h"

#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace api {
namespace {

// The texts of a row are placed by position: English, German, French, a slot that no row fills,
// Dutch. The nullptr has to stay, or the Dutch text would slide into the fourth slot. Rows with
// English alone, such as KX_ERR_SPOTTING, leave the other slots to their default. Texts with
// accented letters are written as u"..."_w and plain ASCII ones as ordinary literals; since the
// table is constexpr, that conversion has to be a constant expression.
constexpr kernel::TranslatedMessage kMessages[] = {
    {KX_ERR_TOO_MANY_INSTANCES,
     {"Maximum number of open handles have been created",
      u"Höchstzahl offener Handles wurden erstellt"_w,
      u"Le nombre maximum de descripteurs ouverts a été créé"_w, nullptr,
      "Het maximum toegestane aantal open handles is bereikt"}},
    {KX_ERR_OPEN_FAILED,
     {"Failed to create an API instance", "Eine API-Instanzerstellung ist fehlgeschlagen",
      u"Impossible de créer une instance de l'API"_w, nullptr, "Kon geen API-instantie aanleggen"}},
    {KX_ERR_BAD_HANDLE,
     {"Invalid API instance handle", u"Ungültiger Instanzen-Handle"_w,
      "Descripteur d'instance API incorrect", nullptr, "Ongeldige API-instantiehandle"}},
    {KX_ERR_OUT_OF_SEQUENCE,
     {"Function called out of sequence", "Funktionsabfrage erfolgte in falscher Reihenfolge",
      u"Fonction appelée hors séquence"_w, nullptr, "Functie opgeroepen in verkeerde volgorde"}},
    {KX_ERR_HANDLE_IN_USE,
     {"Instance handle already being used", "Instanz-Handle wird bereits verwendet",
      u"Descripteur d'instance déjà utilisé"_w, nullptr, "Instantiehandle wordt al gebruikt"}},
    {KX_ERR_BAD_INDEX,
     {"Index not within valid range", u"Index nicht in gültigem Bereich"_w,
      u"Index non compris dans une plage autorisée"_w, nullptr, "Index niet binnen geldig bereik"}},
    {KX_ERR_BAD_VALUE,
     {"A value passed was not valid", u"Ein übergebener Wert war nicht gültig"_w,
      u"Une des valeurs transférées est incorrecte"_w, nullptr,
      "Een doorgegeven waarde was niet geldig"}},
    {KX_ERR_BAD_PARAMETER,
     {"Invalid parameter passed to API", u"Ungültiger Parameter an API übergeben"_w,
      u"Paramètre incorrect transféré à l'API"_w, nullptr,
      "Er werd een ongeldige parameter doorgegeven aan API"}},
    {KX_ERR_TRUNCATED,
     {"API output truncated", "API-Ausgabe abgeschnitten", u"Résultat de l'API tronqué"_w, nullptr,
      "API-output afgebroken"}},
    {KX_ERR_ENGINE_UNAVAILABLE,
     {"Search engine is unavailable for this dataset",
      u"Suchmaschine ist für diesen Datensatz nicht verfügbar"_w,
      u"Moteur de recherche non disponible pour ce fichier de données"_w, nullptr,
      "Zoekmechanisme is niet beschikbaar voor deze dataset"}},
    {KX_ERR_BAD_LAYOUT,
     {"The active layout is invalid", u"Das aktive Layout ist ungültig"_w,
      "Le format d'adresse actif est incorrect", nullptr, "De actieve lay-out is ongeldig"}},
    {KX_ERR_BAD_STEP,
     {"Attempted an unsuitable step", "Nicht geeignete Vorgehensweise", u"Action non appropriée"_w,
      nullptr, "Er werd een ongeschikte instaphandeling geprobeerd"}},
    {KX_ERR_DATA_UNAVAILABLE,
     {"Data set cannot be used", "Datensatz kann nicht verwendet werden",
      u"Ce fichier de données ne peut pas être utilisé"_w, nullptr,
      "Dataset kan niet worden gebruikt"}},
    {KX_ERR_SPOTTING, {"No active data set for country SPOT mode"}},
    {KX_ERR_NO_COUNTRY_FILE, {"The \"country.ini\" list file could not opened"}},
    {KX_ERR_CONNECTION_LOST,
     {"Lost connection to the server. Transaction timed out or server error",
      u"Serververbindung unterbrochen. Transaktionszeitlimit überschritten oder Server-Fehler aufgetreten."_w,
      u"Perte de connexion au serveur. Délai de transaction dépassé ou erreur du serveur"_w,
      nullptr,
      "Serververbinding is verbroken. Transactie heeft de tijdslimiet overschreden of er is een "
      "serverfout"}},
    {KX_ERR_TOO_MANY_CONNECTIONS,
     {"The maximum number of server connections has been reached",
      u"Die Höchstzahl der Server-Verbindungen wurde erreicht"_w,
      u"Le nombre maximum de connexions au serveur est dépassé"_w, nullptr,
      "Het maximum toegestane aantal serververbindingen is bereikt"}},
    {KX_ERR_BAD_MONIKER, {"The search point moniker (SPM) passed is invalid"}},
    {KX_ERR_MONIKER_EXPIRED, {"The search point moniker (SPM) passed has expired"}},
};

}  // namespace

}  // namespace api

// Codes meant for the inside alone, such as api::kPoolFull, have no row and so get no text. The
// language number is not checked here: it goes straight on to FindMessage, which decides on the
// column.
const char* UPIErrorTextHandler(KXStatus code, uint16_t language) {
  return kernel::FindMessage(api::kMessages, code, language);
}
