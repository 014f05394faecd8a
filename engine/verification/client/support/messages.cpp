/*
 * Holds the message texts of the search client and matching engine in several languages and hands
 * them out by error code. One constant table carries the texts, and SLHGetMessageText is the
 * single way into it, both for direct callers and for the kernel, which gets the function through
 * a static object. Registering the library itself is a separate call that does not touch the
 * table.
 */
#include "engine/verification/client/support/messages.h"

#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace support {
namespace {

// Each entry pairs a code with its texts by position: English, German, French, a fourth place that
// is null wherever it is written, and Dutch. A language without a text needs nullptr when another
// follows, or the later texts would slide into the wrong language; the entries from -5553 to -5550
// hold the German place open in this way for the French one. Places left off at the end stay
// unset. Codes stand in ascending order, and those without a name in the header are written as
// numbers. Texts with accented letters are u literals passed through _w, plain ones ordinary
// literals, and all must be constant expressions.
constexpr kernel::TranslatedMessage kMessages[] = {
    {kSupplementNotLoaded, {"A Required Third Party API could Not be loaded"}},
    {kKernelNotStarted,
     {"The Kernel has not been started", "Der Kernel wurde nicht gestartet",
      u"Le noyau n'a pas été initialisé"_w, nullptr, "Het kernprogramma is niet opgestart"}},
    {kInvalidAdditionalSet, {"Invalid ADS set not added"}},
    {kTooManyMatches,
     {"The maximum number of matches has been reached",
      u"Die Höchstzahl an Übereinstimmungen wurde erreicht"_w,
      u"Le nombre maximum de correspondances est dépassé"_w, nullptr,
      "Maximum aantal resultaten is bereikt"}},
    {kSearchTimedOut,
     {"The search has timed out", u"Das Zeitlimit der Suche wurde überschritten"_w,
      u"Le délai de recherche imparti est dépassé"_w, nullptr,
      "Zoekhandeling heeft tijdslimiet bereikt"}},
    {kInvalidSuppression,
     {"Invalid suppression configuration", u"Ungültige Konfiguration für Unterdrückung"_w,
      "Configuration de la suppression incorrecte", nullptr,
      "Ongeldige onderdrukkingsconfiguratie"}},
    {kInvalidEquivalence,
     {"Equivalence incorrectly specified", u"Äquivalent wurde nicht ordnungsgemäß angegeben"_w,
      u"L'équivalence spécifiée est incorrecte"_w, nullptr,
      "Equivalentie incorrect gespecificeerd"}},
    {kEquivalenceRepeated,
     {"Equivalence identical to version already stored",
      u"Ein mit der Version identisches Äquivalent ist bereits gespeichert"_w,
      u"Equivalence identique à la version déjà stockée"_w, nullptr,
      "Equivalentie identiek aan reeds opgeslagen versie"}},
    {kNoServerInstance,
     {"Server instance not created", "Es wurde keine Server-Instanz erstellt",
      u"Instance du serveur non créée"_w, nullptr, "Serverinstantie niet aangemaakt"}},
    {kInvalidCleaningAction,
     {"Invalid cleaning mode for specified country",
      u"Ungültiger Bereinigungsmodus für angegebenes Land"_w,
      u"Le mode de nettoyage du pays spécifié est incorrect"_w, nullptr,
      "Ongeldige opschoonmodus voor het gespecificeerde land"}},
    {-8623,
     {"Invalid input line item configured",
      u"Es wurde ein ungültiges Eingabezeilenelement konfiguriert"_w,
      u"L'élément de ligne de saisie configuré est incorrect"_w, nullptr,
      "Ongeldig inputregel-item geconfigureerd"}},
    {-8622,
     {"Input line configuration limit exceeded",
      u"Konfigurationslimit für Eingabezeile überschritten"_w,
      u"La limite de configuration de la ligne de saisie est dépassée"_w, nullptr,
      "Configuratielimiet inputregel is overschreden"}},
    {kIncompatibleData,
     {"Data file version incompatible with product",
      "Version der Datendatei nicht mit dem Produkt kompatibel",
      u"Version du référentiel incompatible avec le produit"_w, nullptr,
      "Versie van databestand niet geschikt voor product"}},
    {-5553,
     {"Failed to load French supplementary engine library", nullptr,
      u"Echec du chargement de la bibliothèque du moteur supplémentaire français"_w}},
    {-5552,
     {"French supplementary engine 'clean' function failed", nullptr,
      u"Echec de la fonction clean du moteur supplémentaire français"_w}},
    {-5551,
     {"French supplementary engine 'open' function failed", nullptr,
      u"Echec de la fonction open du moteur supplémentaire français"_w}},
    {-5550,
     {"Failed to map French supplementary engine library", nullptr,
      u"Impossible d’établir un lien avec la bibliothèque du moteur supplémentaire français"_w}},
    {-4966, {"CorrectAddress API out of memory"}},
    {-4965, {"CorrectAddress API issued a system error"}},
    {-4964, {"Failed to open EWS files"}},
    {-4963, {"Failed to open CorrectAddress data files"}},
    {-4961, {"CorrectAddress Function not mapped"}},
    {-4960, {"Invalid function call to SLCAS"}},
};

// Constructed during static initialisation, before main. The table is constexpr and so is ready by
// then, whatever order the files are initialised in. From a static library, this object is linked
// in only if something else in the file is used, which a call of SLHRegisterModule ensures.
const KXModuleTexts kModuleTexts(SLHGetMessageText);

}  // namespace
}  // namespace support

// Codes that the header marks as having no text, such as kInvalidScript, have no entry in the
// table, so a caller must be ready for null.
const char* SLHGetMessageText(KXStatus code, uint16_t language) {
  return kernel::FindMessage(support::kMessages, code, language);
}

void SLHRegisterModule() { KXRegisterLibrary("KXSLHLD", "5.40", ":40 :1.109-"); }
