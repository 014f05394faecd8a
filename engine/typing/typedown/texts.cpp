/*
 * Holds the wording of the typedown client and makes it available in the current language. Prompts
 * and choices stand in a table indexed by Text, while error messages are listed with their codes
 * and handed to the kernel through a module object. UTDString reads the language at each call, so
 * a change of language shows from the next call on.
 */
#include "engine/typing/typedown/texts.h"

#include <iterator>

#include "engine/framework/base/messages.h"
#include "engine/typing/typedown/typedown_wire.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace typedown {
namespace {

using kernel::Translation;

// In the order of Text.
constexpr Translation UTDStrings[] = {
    {"<Addresses with no street>", u"<Adressen ohne Straßennamen>"_w, "<Adresses sans rue>",
     "<Direcciones sin calle>", "<Adressen zonder straatnaam>"},
    {"Enter place or postcode", "Ort oder Postleitzahl eingeben",
     "Entrez un lieu ou un code postal", u"Introducir lugar o código postal"_w,
     "Woonplaats of postcode invoeren"},
    {"Enter street name", u"Straßenname eingeben"_w, "Entrez le nom de la rue",
     "Introducir nombre de calle", "Straatnaam invoeren"},
    {"Enter organisation name", "Firmenname eingeben", "Entrez le nom de l'organisation",
     u"Introducir nombre de organización"_w, "Organisatienaam invoeren", "Enter organization name"},
    {"Enter PO Box number", "Postfach eingeben", u"Entrez le numéro de boîte postale"_w,
     u"Introducir número de apartado de correos"_w, "Postbusnummer invoeren"},
    {"Enter street name, organisation or PO Box type",
     u"Straßenname, Firma oder Postfachtyp eingeben"_w,
     u"Entrez un nom de rue, une organisation ou un type de boîte postale"_w,
     "Enter street name, organisation or PO Box type",
     "Straatnaam, organisatie of Postbustype invoeren",
     "Enter street name, organization or PO Box type"},
    {"Enter street name or PO Box type", u"Straßenname oder Postfachtyp eingeben"_w,
     u"Entrez un nom de rue ou un type de boîte postale"_w, "Enter street name or PO Box type",
     "Straatnaam of Postbustype invoeren"},
    {"Enter street name or organisation", u"Straßenname oder Firma eingeben"_w,
     "Entrez un nom de rue ou une organisation", "Enter street name or organisation",
     "Straatnaam of organisatie invoeren", "Enter street name or organization"},
    {"Place/postcode and street", u"Ort/PLZ und Straße"_w, u"Localité/code postal et rue"_w,
     u"Código postal/lugar y calle"_w, "Plaatsnaam/postcode en straat"},
    {"Place/postcode and organisation", "Ort/PLZ und Firma",
     u"Localité/code postal et organisation"_w, u"Código postal/lugar y organización"_w,
     "Plaatsnaam/postcode en organisatie", "Place/postcode and organization"},
    {"Place/postcode and PO Box", "Ort/PLZ und Postfach",
     u"Localité/code postal et boîte postale"_w, u"Código postal/lugar y apartado de correos"_w,
     "Plaatsnaam/postcode en postbus"},
    {"Street only", u"Nur Straße"_w, "Rue uniquement", u"Sólo calle"_w, "Alleen straat"},
    {"Organisation only", "Nur Firma", "Organisation uniquement", u"Sólo organización"_w,
     "Alleen organisatie", "Organization only"},
    {"PO Box only", "Nur Postfach", u"Boîte postale uniquement"_w, u"Sólo apartado de correos"_w,
     "Alleen postbus"},
    {"Search threshold", u"Grenzwert für Suche"_w, "Seuil de recherche", u"Umbral de búsqueda"_w,
     "Zoekmaximum"},
    {"Typedown", "Typedown", "Typedown", "Typedown", "Typedown"},
};
// kEngineName must remain the last value of Text. kFirstMode is 8, so the six modes take rows 8 to
// 13, kThreshold is 14 and kEngineName 15, which calls for 16 rows. A row without its value fails
// to compile, but two swapped rows do not. Only the rows with "organisation" in their English text
// have a sixth text, which spells it with z.
static_assert(std::size(UTDStrings) == static_cast<size_t>(Text::kEngineName) + 1);

// Each row carries its own code, so unlike the strings above these do not depend on the order of
// an enumeration.
constexpr kernel::TranslatedMessage kMessageTexts[] = {
    {-8300,
     {"Bad function code", "Falscher Funktionscode", "Code de fonction incorrect",
      u"Código de funcionamiento erróneo"_w, "Ongeschikte functiecode"}},
    {-8413,
     {"Search term must be more specific", u"Suchbegriff muss präziser sein"_w,
      u"La recherche de terme doit être plus spécifique"_w,
      u"El término de búsqueda debe ser más específico"_w, "Zoekterm moet specifieker zijn"}},
};

// Cancelling is the one status with level 1; every other code gets 0, whether or not it has a text
// here.
uint16_t MessageLevel(KXStatus code) { return code == kCancelled ? 1 : 0; }

// The table is a template argument, so it must stay a constant with static storage.
const KXModuleTexts kModuleTexts(kernel::TextOfMessage<kMessageTexts>, MessageLevel);

}  // namespace

// The index is not checked. A mode is asked for as kFirstMode plus 0 to 5: plus 3 gives row 11,
// "Street only", while plus 6 would already give the threshold's text.
const char* UTDString(Text text) {
  return UTDStrings[static_cast<size_t>(text)].In(KXCurrentLanguage());
}

// C++ may put off building kModuleTexts until something in its source file is first used, and this
// call is such a use.
void RegisterClient() { KXRegisterLibrary("KXUTDLD", "5.40", ":144 :1.195.1.12-"); }

}  // namespace typedown
