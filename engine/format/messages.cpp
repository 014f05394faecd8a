/*
 * Pairs the status codes of address formatting with texts in five languages and with a level, and
 * supplies two small helpers that go with them. The table and the level function meet in one
 * constant, which is built during static initialisation, before anything reports a code through
 * it. A report then needs no more than the code and a detail, as the refusal of a layout shows.
 * The word for an open end bypasses the table and is looked up directly in the current language.
 */
#include "engine/format/messages.h"

#include "engine/format/formatter.h"
#include "kernel/error.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace format {
namespace {

// The place in the list decides the language: English, German, French, Spanish, Dutch. A text that
// is missing in the middle therefore needs nullptr to hold its place, as the German one of
// kOtherCountry does to keep French third; those missing at the end may simply be left out. Texts
// with accented letters are written as u"..."_w, plain ASCII ones as ordinary literals.
constexpr kernel::TranslatedMessage kMessages[] = {
    {-3701,
     {"Incorrect CDF syntax", "Falsche CDF-Syntax", "Syntaxe CDF incorrecte",
      "Sintaxis de CDF incorrecta", "Onjuiste CDF-syntaxis"}},
    {-3702,
     {"Inaccurate item order in CDF", "Falsche Reihenfolge der Elemente in der CDF",
      u"Ordre des éléments incorrect dans le CDF"_w, "Orden de elementos incorrecto en CDF",
      "Onjuiste volgorde van items in CDF"}},
    {-3703,
     {"Item in CDF is invalid", u"Ungültiges Element in der CDF"_w,
      u"Élément non valide dans le CDF"_w, u"Elemento no válido en CDF"_w,
      "Item in CDF is ongeldig"}},
    {-3704,
     {"Invalid example", u"Ungültiges Beispiel"_w, "Exemple non valide", u"Ejemplo no válido"_w,
      "Ongeldig voorbeeld"}},
    {kNoDataSet,
     {"Cannot find country in configured datastore",
      "Land in den konfigurierten Daten nicht gefunden",
      u"Pays introuvable dans les données configurées"_w,
      u"No se encuentra el país en los datos configurados"_w,
      "Kan land niet vinden in de geconfigureerde gegevens"}},
    {-3708,
     {"Country doesn't have this many variations", "Das Land hat nicht so viele Varianten",
      "Le pays n'a pas autant de variantes", u"El país no tiene tantas variantes"_w,
      "Land heeft niet zoveel varianten"}},
    {kInvalidLayout,
     {"Incorrect formatting syntax", "Falsche Formatierungssyntax",
      "Syntaxe de mise en forme incorrecte", "Sintaxis de formato incorrecta",
      "Onjuiste opmaaksyntaxis"}},
    {kTooManyLines,
     {"Too many address lines requested", "Zu viele Adresszeilen angefordert",
      u"Trop de lignes d'adresse demandées"_w,
      u"Se han solicitado demasiadas líneas de dirección"_w, "Te veel adresregels gevraagd"}},
    {-3803,
     {"Address line out of range", u"Adresszeile außerhalb des gültigen Bereichs"_w,
      "Ligne d'adresse hors limites", u"Línea de dirección fuera de rango"_w,
      "Adresregel buiten bereik"}},
    {kNoLines,
     {"No format spec in INI file", "Keine Formatangabe in der INI-Datei",
      u"Aucune spécification de format dans le fichier INI"_w,
      u"No hay especificación de formato en el archivo INI"_w,
      "Geen opmaakspecificatie in INI-bestand"}},
    {kOverflowed,
     {"Element(s) have overflowed", "Ein oder mehrere Elemente passen nicht",
      u"Un ou plusieurs éléments ne tiennent pas"_w, "Uno o varios elementos no caben",
      "Element(en) passen niet"}},
    {kTruncated,
     {"Element(s) truncated", u"Ein oder mehrere Elemente wurden gekürzt"_w,
      u"Un ou plusieurs éléments ont été tronqués"_w, "Uno o varios elementos se han truncado",
      "Element(en) afgekapt"}},
    {-3807,
     {"CDF version incompatible with format", "CDF-Version passt nicht zum Format",
      "Version du CDF incompatible avec le format", u"Versión de CDF incompatible con el formato"_w,
      "CDF-versie past niet bij de opmaak"}},
    {-3808,
     {"Incorrect Addenza item name", "Falscher Name eines Addenza-Elements",
      u"Nom d'élément Addenza incorrect"_w, "Nombre de elemento de Addenza incorrecto",
      "Onjuiste naam van Addenza-item"}},
    {kAddenzaSetFailed,
     {"One or more Addenza sets failed to open",
      u"Ein oder mehrere Addenza-Sätze konnten nicht geöffnet werden"_w,
      u"Impossible d'ouvrir un ou plusieurs jeux Addenza"_w,
      "No se pudieron abrir uno o varios conjuntos de Addenza",
      "Een of meer Addenza-sets konden niet worden geopend"}},
    {-3810,
     {"Error code no longer used", "Fehlercode wird nicht mehr verwendet",
      u"Code d'erreur qui n'est plus utilisé"_w, u"Código de error que ya no se utiliza"_w,
      "Foutcode niet meer in gebruik"}},
    {kOtherCountry,
     {"No DataMappings match supplied countrybase setting", nullptr,
      u"Aucun DataMappings ne correspond au paramètre countrybase indiqué"_w}},
};

// Any code that is not named here gets level 0, even one without a text, so a new warning has to
// be added here as well as to the table.
uint16_t MessageLevel(KXStatus code) {
  const bool warning =
      code == kOverflowed || code == kTruncated || code == kAddenzaSetFailed || code == -3810;
  return warning ? 1 : 0;
}

// The table is a template argument here, so it must keep static storage; an array local to a
// function would not compile.
const KXModuleTexts kModuleTexts(kernel::TextOfMessage<kMessages>, MessageLevel);

}  // namespace

void RegisterModule() { KXRegisterLibrary("KXFMTLD", "1.00", ":1 :1.97.1.3-"); }

KXStatus RefuseLayout(std::string_view detail) {
  // A string_view need not end in a null character, for instance when it is a piece of a longer
  // layout line, hence the copy. The temporary string lives until the call returns.
  return KXReportError(kInvalidLayout, std::string(detail).c_str());
}

const char* OpenEnd() {
  // Same order of languages as in the table above. The words are literals and outlive the call,
  // though kEnd does not.
  constexpr kernel::Translation kEnd = {"End", "Ende", "Fin", "Fin", "Einde"};
  // The language is asked for at each call, so a change of it shows the next time.
  return kEnd.In(KXCurrentLanguage());
}

}  // namespace format
