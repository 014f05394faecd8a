#include "engine/framework/base/texts.h"

#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace framework {
namespace {

// In the order of Text.
constexpr kernel::Translation kTexts[] = {
    {"Enter selection", "Auswahl eingeben", "Saisissez votre choix", u"Introduzca la selección"_w,
     "Selectie invoeren"},
    {"( Orvo standard layout )", "( Orvo-Standard-Layout )", "( format d'adresse Orvo standard )",
     u"(Diseño estándar de Orvo)"_w, "( Orvo-standaard-lay-out )"},
    {"( Enter building details )", u"( Gebäude eingeben )"_w, u"( Saisissez le bâtiment )"_w,
     "( Introduzca el edificio )", "( Gebouw invoeren )"},
    {"< Default >", "< Standard >", u"< Par défaut >"_w, "< Predeterminado >", "< Standaard >"},
    {"[odd]", "[ungerade]", "[impair]", "[impar]", "[oneven]"},
    {"[even]", "[gerade]", "[pair]", "[par]", "[even]"},
    {"Too many matches to display, enter refinement or use another search",
     u"Zu viele Übereinstimmungen, bitte eingrenzen oder anders suchen"_w,
     "Trop de correspondances, affinez ou changez de recherche",
     u"Demasiadas coincidencias, precise o haga otra búsqueda"_w,
     "Te veel treffers, verfijn of zoek opnieuw"},
    {"Too many matches to display, enter refinement or select to show all matches",
     u"Zu viele Übereinstimmungen, bitte eingrenzen oder wählen, um alle anzuzeigen"_w,
     u"Trop de correspondances, affinez ou sélectionnez pour tout afficher"_w,
     "Demasiadas coincidencias, precise o seleccione para mostrar todo",
     "Te veel treffers, verfijn of kies om alles te tonen"},
    {"Exact matches shown, enter refinement to see more",
     u"Genaue Übereinstimmungen angezeigt, für weitere bitte eingrenzen"_w,
     u"Correspondances exactes affichées, affinez pour en voir plus"_w,
     u"Se muestran las coincidencias exactas, precise para ver más"_w,
     "Exacte treffers getoond, verfijn voor meer"},
    {"Exact matches shown, enter refinement or select to show all matches",
     u"Genaue Übereinstimmungen angezeigt, bitte eingrenzen oder wählen, um alle anzuzeigen"_w,
     u"Correspondances exactes affichées, affinez ou sélectionnez pour tout afficher"_w,
     "Se muestran las coincidencias exactas, precise o seleccione para mostrar todo",
     "Exacte treffers getoond, verfijn of kies om alles te tonen"},
    {"PO Box", "Postfach", u"Boîte postale"_w, "Apartado de correos", "Postbus"},
    {"PO Box types", "Postfacharten", u"Types de boîte postale"_w, "Tipos de apartado",
     "Soorten postbus"},
    {"and other PO Box types", "und andere Postfacharten", u"et autres types de boîte postale"_w,
     "y otros tipos de apartado", "en andere soorten postbus"},
    {"<Addresses with no street>", u"<Adressen ohne Straße>"_w, "<Adresses sans rue>",
     "<Direcciones sin calle>", "<Adressen zonder straat>"},
    {"locality", "Ort", u"localité"_w, "localidad", "plaats"},
    {"street", u"Straße"_w, "rue", "calle", "straat"},
    {"building number", "Hausnummer", u"numéro"_w, u"número"_w, "huisnummer"},
    {"building number/name", u"Hausnummer/Gebäude"_w, u"numéro/bâtiment"_w, u"número/edificio"_w,
     "huisnummer/gebouw"},
    {"apartment/unit number", "Wohnungsnummer", u"numéro d'appartement"_w, u"número de piso"_w,
     "appartementnummer"},
    {"apartment/suite/unit number", u"Wohnungs-/Büronummer"_w, u"numéro d'appartement/de bureau"_w,
     u"número de piso/oficina"_w, "appartement-/kantoornummer"},
    {"flat/unit number", "Wohnungsnummer", u"numéro d'appartement"_w, u"número de piso"_w,
     "flatnummer"},
    {"sub-building", u"Gebäudeteil"_w, u"partie du bâtiment"_w, "parte del edificio", "gebouwdeel"},
    {"organisation", "Firma", u"société"_w, "empresa", "organisatie", "organization"},
    {"department", "Abteilung", "service", "departamento", "afdeling"},
    {"PO Box", "Postfach", u"boîte postale"_w, "apartado de correos", "postbus"},
    {"person", "Person", "personne", "persona", "persoon"},
    {" or person", " oder Person", " ou personne", " o persona", " of persoon"},
    {"ZIP Code", "ZIP-Code", "code ZIP", u"código ZIP"_w, "ZIP-code"},
    {"+4 code", "+4-Code", "code +4", u"código +4"_w, "+4-code"},
    {"Enter box number", "Fachnummer eingeben", u"Saisissez le numéro de boîte"_w,
     u"Introduzca el número de buzón"_w, "Busnummer invoeren"},
    {"Enter building number", "Hausnummer eingeben", u"Saisissez le numéro"_w,
     u"Introduzca el número"_w, "Huisnummer invoeren"},
    {"Enter apartment/unit number", "Wohnungsnummer eingeben",
     u"Saisissez le numéro d'appartement"_w, u"Introduzca el número de piso"_w,
     "Appartementnummer invoeren"},
    {"Enter flat/unit number", "Wohnungsnummer eingeben", u"Saisissez le numéro d'appartement"_w,
     u"Introduzca el número de piso"_w, "Flatnummer invoeren"},
    {"Enter PO box number", "Postfachnummer eingeben", u"Saisissez le numéro de boîte postale"_w,
     u"Introduzca el número de apartado"_w, "Postbusnummer invoeren"},
    {"Enter ", "", "Saisissez ", "Introduzca ", ""},
    {"", " eingeben", "", "", " invoeren"},
    {", ", ", ", ", ", ", ", ", "},
    {" or ", " oder ", " ou ", " o ", " of "},
    {"N/A", "k. A.", "S.O.", "N/D", "n.v.t."},
};
static_assert(std::size(kTexts) == static_cast<size_t>(Text::kNotApplicable) + 1);

}  // namespace

const char* TextOf(Text text) { return kTexts[static_cast<size_t>(text)].In(KXCurrentLanguage()); }

}  // namespace framework
