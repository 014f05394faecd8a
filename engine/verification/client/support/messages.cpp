#include "engine/verification/client/support/messages.h"

#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/program/system_info.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace support {
namespace {

constexpr kernel::MessageText kEnglish[] = {
    {kSupplementNotLoaded, "A Required Third Party API could Not be loaded"},
    {kKernelNotStarted, "The Kernel has not been started"},
    {kInvalidAdditionalSet, "Invalid ADS set not added"},
    {kTooManyMatches, "The maximum number of matches has been reached"},
    {kSearchTimedOut, "The search has timed out"},
    {kInvalidSuppression, "Invalid suppression configuration"},
    {kInvalidEquivalence, "Equivalence incorrectly specified"},
    {kEquivalenceRepeated, "Equivalence identical to version already stored"},
    {kNoServerInstance, "Server instance not created"},
    {kInvalidCleaningAction, "Invalid cleaning mode for specified country"},
    {-8623, "Invalid input line item configured"},
    {-8622, "Input line configuration limit exceeded"},
    {kIncompatibleData, "Data file version incompatible with product"},
    {-5553, "Failed to load French supplementary engine library"},
    {-5552, "French supplementary engine 'clean' function failed"},
    {-5551, "French supplementary engine 'open' function failed"},
    {-5550, "Failed to map French supplementary engine library"},
    {-4966, "CorrectAddress API out of memory"},
    {-4965, "CorrectAddress API issued a system error"},
    {-4964, "Failed to open EWS files"},
    {-4963, "Failed to open CorrectAddress data files"},
    {-4961, "CorrectAddress Function not mapped"},
    {-4960, "Invalid function call to SLCAS"},
};

constexpr kernel::MessageText kFrench[] = {
    {kKernelNotStarted, u"Le noyau n'a pas été initialisé"_w},
    {kTooManyMatches, u"Le nombre maximum de correspondances est dépassé"_w},
    {kSearchTimedOut, u"Le délai de recherche imparti est dépassé"_w},
    {kInvalidSuppression, "Configuration de la suppression incorrecte"},
    {kInvalidEquivalence, u"L'équivalence spécifiée est incorrecte"_w},
    {kEquivalenceRepeated, u"Equivalence identique à la version déjà stockée"_w},
    {kNoServerInstance, u"Instance du serveur non créée"_w},
    {kInvalidCleaningAction, u"Le mode de nettoyage du pays spécifié est incorrect"_w},
    {-8623, u"L'élément de ligne de saisie configuré est incorrect"_w},
    {-8622, u"La limite de configuration de la ligne de saisie est dépassée"_w},
    {kIncompatibleData, u"Version du référentiel incompatible avec le produit"_w},
    {-5553, u"Echec du chargement de la bibliothèque du moteur supplémentaire français"_w},
    {-5552, u"Echec de la fonction clean du moteur supplémentaire français"_w},
    {-5551, u"Echec de la fonction open du moteur supplémentaire français"_w},
    {-5550,
     u"Impossible d’établir un lien avec la bibliothèque du moteur supplémentaire français"_w},
};

constexpr kernel::MessageText kGerman[] = {
    {kKernelNotStarted, "Der Kernel wurde nicht gestartet"},
    {kTooManyMatches, u"Die Höchstzahl an Übereinstimmungen wurde erreicht"_w},
    {kSearchTimedOut, u"Das Zeitlimit der Suche wurde überschritten"_w},
    {kInvalidSuppression, u"Ungültige Konfiguration für Unterdrückung"_w},
    {kInvalidEquivalence, u"Äquivalent wurde nicht ordnungsgemäß angegeben"_w},
    {kEquivalenceRepeated, u"Ein mit der Version identisches Äquivalent ist bereits gespeichert"_w},
    {kNoServerInstance, "Es wurde keine Server-Instanz erstellt"},
    {kInvalidCleaningAction, u"Ungültiger Bereinigungsmodus für angegebenes Land"_w},
    {-8623, u"Es wurde ein ungültiges Eingabezeilenelement konfiguriert"_w},
    {-8622, u"Konfigurationslimit für Eingabezeile überschritten"_w},
    {kIncompatibleData, "Version der Datendatei nicht mit dem Produkt kompatibel"},
};

constexpr kernel::MessageText kDutch[] = {
    {kKernelNotStarted, "Het kernprogramma is niet opgestart"},
    {kTooManyMatches, "Maximum aantal resultaten is bereikt"},
    {kSearchTimedOut, "Zoekhandeling heeft tijdslimiet bereikt"},
    {kInvalidSuppression, "Ongeldige onderdrukkingsconfiguratie"},
    {kInvalidEquivalence, "Equivalentie incorrect gespecificeerd"},
    {kEquivalenceRepeated, "Equivalentie identiek aan reeds opgeslagen versie"},
    {kNoServerInstance, "Serverinstantie niet aangemaakt"},
    {kInvalidCleaningAction, "Ongeldige opschoonmodus voor het gespecificeerde land"},
    {-8623, "Ongeldig inputregel-item geconfigureerd"},
    {-8622, "Configuratielimiet inputregel is overschreden"},
    {kIncompatibleData, "Versie van databestand niet geschikt voor product"},
};

constexpr KXLangHandler SLGMessageTable[] = {
    {dialling::kEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kUsEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kFrench, kernel::TextOf<kFrench, kEnglish>},
    {dialling::kGerman, kernel::TextOf<kGerman, kEnglish>},
    {dialling::kDutch, kernel::TextOf<kDutch, kEnglish>},
    {0, nullptr},
};

const KXModuleTexts kModuleTexts(SLHGetMessageText);

}  // namespace
}  // namespace support

const char* SLHGetMessageText(KXStatus code, uint16_t language) {
  return KXCallMessageHandler(KXLangPickHandler(support::SLGMessageTable, language), code);
}

void SLHRegisterModule() { KXRegisterLibrary("KXSLHLD", "5.40", ":40 :1.109-"); }
