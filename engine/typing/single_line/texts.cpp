/*
 * Holds what the client says to people, in up to six texts for each message, and gives it out by
 * two ways. Prompts are found by their place in a table, which the Text enumeration numbers, and
 * error messages by the status code that stands in each row. The kernel gets at the messages and
 * their levels through two functions that a constant object hands over when it is made, while
 * RegisterClient itself only reports the library.
 */
#include "engine/typing/single_line/texts.h"

#include "engine/framework/base/messages.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace single_line {
namespace {

using kernel::Translation;

// For messages that read the same in every language: it fills the same five places that the
// translated rows fill.
constexpr Translation Untranslated(const char* text) { return {text, text, text, text, text}; }

// In the order of Text.
constexpr Translation kStrings[] = {
    {"Enter search", "Suche eingeben", "Entrez la recherche", u"Introducir búsqueda"_w,
     "Breng zoekgegevens in"},
    {"Exact", "Exakt", "Exacte", "Exacto", "Exact"},
    {"Close", u"Schließen"_w, "Proche", "Cerrar", "Sluiten"},
    {"Normal", "Normal", "Normale", "Normal", "Normaal"},
    {"Extensive", u"Ausführlich"_w, "Etendue", "Extensivo", "Uitgebreid"},
    {"Minimum search range", "Minimaler Suchbereich", "Plage minimale de recherche",
     u"Rango mínimo de búsqueda"_w, "Minimaal zoekbereik"},
    {"Maximum search range", "Maximaler Suchbereich", "Plage maximale de recherche",
     u"Rango máximo de búsqueda"_w, "Maximaal zoekbereik"},
};

// Each row carries its own code, so gaps such as that from -8655 to -8660 need no filler. Two rows
// give a sixth text, in English again; the others stop at five. Texts with accents are written as
// u"..."_w because a plain literal would hold the bytes of whatever character set the compiler is
// set to.
constexpr kernel::TranslatedMessage kMessages[] = {
    {kKernelNotStarted,
     {"Kernel not initialised within BKC", "Kernel wurde nicht in BKC initialisiert",
      u"Noyau non initialisé dans le moteur BKC"_w, u"El núcleo no se ha iniciado en BKC"_w,
      u"Kernprogramma niet geïnitialiseerd binnen BKC"_w, "Kernel not initialized within BKC"}},
    {-8651,
     {"BKC function unavailable", u"BKC-Funktion ist nicht verfügbar"_w,
      "Fonction BKC non disponible", u"Función BKC no disponible"_w,
      "BKC-functie niet beschikbaar"}},
    {kBadRange,
     {"Maximum search range cannot be less than minimum",
      "Maximaler Suchbereich kann nicht kleiner sein als minimaler Bereich",
      u"La plage maximale de recherche ne doit pas être inférieure à la plage minimale"_w,
      u"El rango máximo de búsqueda no puede ser inferior al mínimo"_w,
      "Het maximale zoekbereik kan niet kleiner zijn dan het minimale"}},
    {kNoTerm,
     {"Search term must contain at least one character",
      "Der Suchbegriff muss mindestens ein Zeichen enthalten",
      u"Le terme à rechercher doit contenir au moins un caractère"_w,
      u"El término de la búsqueda ha de contener al menos un carácter"_w,
      "De zoekterm moet tenminste een teken bevatten"}},
    {kClientOutOfMemory,
     {"Client out of memory", u"Kein Arbeitsspeicher mehr auf dem Client verfügbar"_w,
      u"Mémoire du client insuffisante"_w, "Cliente sin memoria",
      u"Onvoldoende geheugen beschikbaar op cliënt"_w}},
    {kMatchLimit,
     {"Search match limit exceeded", u"Grenzwert für Übereinstimmungen wurde überschritten"_w,
      u"Limite de correspondance de recherche dépassée"_w,
      u"Límite de coincidencia de la búsqueda superado"_w, "Adressenmaximum overschreden"}},
    {kCancelled,
     {"Search cancelled", "Suche abgebrochen", u"Recherche annulée"_w, u"Búsqueda cancelada"_w,
      "Zoekhandeling geannuleerd"}},
    {kTimedOut,
     {"Search has timed out", u"Das Zeitlimit der Suche wurde überschritten"_w,
      u"Le délai de recherche imparti est dépassé"_w, u"Tiempo de espera de la búsqueda superado"_w,
      "Zoekhandeling heeft tijdslimiet bereikt"}},
    {kBadBookSetting,
     {"Address Book Ini Key Syntax Error", u"Adressbuch Ini Schlüsselsyntax-Störung "_w,
      "Erreur de syntaxe principale d'Ini de carnet d'adresses ",
      "Error de sintaxis dominante de Ini de la agenda ",
      "Fout van de Syntaxis van Ini van het Boek van het adres de Zeer belangrijke "}},
    {kBookNotInitialised,
     {"Address Book not initialised", "Adressbuch nicht initialisiert ",
      u"Carnet d'adresses non initialisé "_w, "Agenda no inicializada ",
      u"Het geïnitialiseerde niet Boek van het adres"_w, "Address Book not intialised"}},
    {kBookNotFound,
     {"Address Book file not found", "Adressbuchakte nicht gefunden",
      u"Dossier de carnet d'adresses non trouvé"_w, "Archivo de la agenda no encontrado",
      "Het gevonden niet dossier van het Boek van het adres"}},
    {kInvalidSearch, Untranslated("Invalid Search")},
    {kInvalidPostcode, Untranslated("Incomplete or Incorrect Postcode")},
    {kInvalidArea, Untranslated("Invalid Area Code")},
};

// The language is passed on as it came; FindMessage alone decides what a code outside the table or
// an unknown language gives.
const char* BKCMessageHandler(KXStatus code, uint16_t language) {
  return kernel::FindMessage(kMessages, code, language);
}

// The condition covers all three comparisons: kMatchLimit gives 1, as do a cancelled search and a
// missing term, while kTimedOut gives 0, and so does a code that the table lacks.
uint16_t BKCStatusLevel(KXStatus code) {
  return code == kCancelled || code == kMatchLimit || code == kNoTerm ? 1 : 0;
}

// Nothing reads this object, and no other file can name it, so it does its work by being
// constructed. Removing it as unused would cut the kernel off from the messages and levels above.
const KXModuleTexts kModuleTexts(BKCMessageHandler, BKCStatusLevel);

}  // namespace

// The value of text is the index, without a check: Text::kClose is 2 and gives the row of "Close".
// A new value must be put at the same place in the enumeration and in kStrings.
const char* TextIn(uint16_t language, Text text) {
  return kStrings[static_cast<size_t>(text)].In(language);
}

// The messages are not passed here but by kModuleTexts. When this file is linked from a static
// library, a call to a function such as this one is also what brings it, and that object, into the
// program.
void RegisterClient() { KXRegisterLibrary("KXBKCLD", "5.40", ":44 :1.114-"); }

}  // namespace single_line
