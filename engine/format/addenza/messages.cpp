#include "engine/format/addenza/messages.h"

#include "engine/format/addenza/resources/outside_lookup.h"
#include "engine/format/addenza/set_files/set_file.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/program/system_info.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace addenza {
namespace {

constexpr kernel::MessageText kEnglish[] = {
    {-2300, "Bad function code to library"},
    {-2301, "Kernel must be preinitialised"},
    {kNothingFound, "One or more addenza items not found"},
    {kDamaged, "Internal or data error"},
    {kUnknownResource, "Plugin not found for this addenza set"},
    {kAlreadyOpen, "Addenza file already open by this addenza handle"},
    {-2306, "Bad addenza entry detected (data error)"},
    {-2307, "Addenza set is not open"},
    {-2308, "No country code specified"},
    {kResourceFailed, "Problem initialising plugin"},
    {-2310, "Bad argument to plugin - no result returned"},
    {kNewerFormat, "New Addenza file format detected"},
};

constexpr kernel::MessageText kDutch[] = {
    {-2300, "Onjuiste functiecode voor bibliotheek"},
    {-2301, "Kernel moet eerst worden gestart"},
    {kNothingFound, "Een of meer Addenza-items niet gevonden"},
    {kDamaged, "Interne fout of fout in de gegevens"},
    {kUnknownResource, "Plug-in voor deze Addenza-set niet gevonden"},
    {kAlreadyOpen, "Addenza-bestand is al geopend door deze Addenza-handle"},
    {-2306, "Onjuist Addenza-item gevonden (fout in de gegevens)"},
    {-2307, "Addenza-set is niet geopend"},
    {-2308, "Geen landcode opgegeven"},
    {kResourceFailed, "Probleem bij het starten van de plug-in"},
    {-2310, "Onjuist argument voor plug-in - geen resultaat"},
    {kNewerFormat, "Nieuwe Addenza-bestandsindeling gevonden"},
};

constexpr kernel::MessageText kFrench[] = {
    {-2300, u"Code de fonction incorrect pour la bibliothèque"_w},
    {-2301, u"Le noyau doit d'abord être initialisé"_w},
    {kNothingFound, u"Un ou plusieurs éléments Addenza introuvables"_w},
    {kDamaged, u"Erreur interne ou de données"_w},
    {kUnknownResource, "Module introuvable pour ce jeu Addenza"},
    {kAlreadyOpen, u"Fichier Addenza déjà ouvert par ce descripteur Addenza"_w},
    {-2306, u"Entrée Addenza incorrecte détectée (erreur de données)"_w},
    {-2307, "Le jeu Addenza n'est pas ouvert"},
    {-2308, u"Aucun code pays spécifié"_w},
    {kResourceFailed, u"Problème lors de l'initialisation du module"_w},
    {-2310, u"Argument incorrect pour le module - aucun résultat renvoyé"_w},
    {kNewerFormat, u"Nouveau format de fichier Addenza détecté"_w},
};

constexpr kernel::MessageText kGerman[] = {
    {-2300, u"Falscher Funktionscode für Bibliothek"_w},
    {-2301, "Kernel muss zuerst gestartet werden"},
    {kNothingFound, "Ein oder mehrere Addenza-Elemente nicht gefunden"},
    {kDamaged, "Interner Fehler oder Datenfehler"},
    {kUnknownResource, u"Plug-in für diesen Addenza-Satz nicht gefunden"_w},
    {kAlreadyOpen, u"Addenza-Datei wurde von diesem Addenza-Handle bereits geöffnet"_w},
    {-2306, "Falscher Addenza-Eintrag gefunden (Datenfehler)"},
    {-2307, u"Addenza-Satz ist nicht geöffnet"_w},
    {-2308, u"Kein Ländercode angegeben"_w},
    {kResourceFailed, "Problem beim Starten des Plug-ins"},
    {-2310, u"Falsches Argument für Plug-in - kein Ergebnis"_w},
    {kNewerFormat, "Neues Addenza-Dateiformat gefunden"},
};

// The same in all languages.
constexpr kernel::MessageText kOutsideTexts[] = {
    {kUnknownEngine, "3rd party Engine not found"},
    {kLibraryMissing, "Unable to load shared library for DPV"},
    {kFunctionMissing, "Unable to bind functions for DPV engine"},
    {kFunctionFailed, "Error returned from DPV engine function call"},
    {kLookupFailed, "Error returned from DPV engine lookup"},
    {-3484, "Shared library for DPV engine was never loaded"},
    {kDeliveryPointsUpdating, "DPV data updating"},
};

template <const auto& texts>
const char* TextOf(KXStatus code) {
  return kernel::FindMessage(texts, code);
}

constexpr KXLangHandler kLanguages[] = {
    {dialling::kEnglish, TextOf<kEnglish>},
    {dialling::kDutch, TextOf<kDutch>},
    {dialling::kFrench, TextOf<kFrench>},
    {dialling::kGerman, TextOf<kGerman>},
    {0, nullptr},
};

const char* MessageText(KXStatus code, uint16_t language) {
  return KXCallMessageHandler(KXLangPickHandler(kLanguages, language), code);
}

const KXModuleTexts kSetFileTexts(MessageText);
const KXModuleTexts kResourceTexts([](KXStatus code, uint16_t) {
  return TextOf<kOutsideTexts>(code);
});

}  // namespace

void RegisterSetFiles() { KXRegisterLibrary("KXWD2LD", "2.40", ":86 :1.118-"); }

void RegisterOutsideLookup() {
  KXRegisterLibrary("KX3PTLD", "1.00", ":1 :1.39-");
  KXRegisterLibrary("KXBDWLD", "1.00", ":1 :1.50-");
}

}  // namespace addenza
