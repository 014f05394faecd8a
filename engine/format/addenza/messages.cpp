/*
 * Ties numeric error codes to texts in several languages and announces three modules by name. The
 * texts sit in one constant table, and a static object hands the lookup function made from it to
 * the kernel's type for module texts before main's work begins. The two register functions name
 * the modules that belong to these codes; a start of the delivery point library calls
 * RegisterOutsideLookup before doing anything else.
 */
#include "engine/format/addenza/messages.h"

#include "engine/format/addenza/resources/outside_lookup.h"
#include "engine/format/addenza/set_files/set_file.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace addenza {
namespace {

// The texts of a row stand by language: English, German, French, an empty fourth place and Dutch.
// Position alone decides the language, so a missing text needs its nullptr when another follows.
// Rows with a single text, from kUnknownEngine on, are in English only. Texts with accented
// letters are u"" literals with _w, the others plain ones. The table is a template argument below,
// so it must stay a constant with static storage.
constexpr kernel::TranslatedMessage kMessages[] = {
    {-2300,
     {"Bad function code to library", u"Falscher Funktionscode für Bibliothek"_w,
      u"Code de fonction incorrect pour la bibliothèque"_w, nullptr,
      "Onjuiste functiecode voor bibliotheek"}},
    {-2301,
     {"Kernel must be preinitialised", "Kernel muss zuerst gestartet werden",
      u"Le noyau doit d'abord être initialisé"_w, nullptr, "Kernel moet eerst worden gestart"}},
    {kNothingFound,
     {"One or more addenza items not found", "Ein oder mehrere Addenza-Elemente nicht gefunden",
      u"Un ou plusieurs éléments Addenza introuvables"_w, nullptr,
      "Een of meer Addenza-items niet gevonden"}},
    {kDamaged,
     {"Internal or data error", "Interner Fehler oder Datenfehler",
      u"Erreur interne ou de données"_w, nullptr, "Interne fout of fout in de gegevens"}},
    {kUnknownResource,
     {"Plugin not found for this addenza set", u"Plug-in für diesen Addenza-Satz nicht gefunden"_w,
      "Module introuvable pour ce jeu Addenza", nullptr,
      "Plug-in voor deze Addenza-set niet gevonden"}},
    {kAlreadyOpen,
     {"Addenza file already open by this addenza handle",
      u"Addenza-Datei wurde von diesem Addenza-Handle bereits geöffnet"_w,
      u"Fichier Addenza déjà ouvert par ce descripteur Addenza"_w, nullptr,
      "Addenza-bestand is al geopend door deze Addenza-handle"}},
    {-2306,
     {"Bad addenza entry detected (data error)", "Falscher Addenza-Eintrag gefunden (Datenfehler)",
      u"Entrée Addenza incorrecte détectée (erreur de données)"_w, nullptr,
      "Onjuist Addenza-item gevonden (fout in de gegevens)"}},
    {-2307,
     {"Addenza set is not open", u"Addenza-Satz ist nicht geöffnet"_w,
      "Le jeu Addenza n'est pas ouvert", nullptr, "Addenza-set is niet geopend"}},
    {-2308,
     {"No country code specified", u"Kein Ländercode angegeben"_w, u"Aucun code pays spécifié"_w,
      nullptr, "Geen landcode opgegeven"}},
    {kResourceFailed,
     {"Problem initialising plugin", "Problem beim Starten des Plug-ins",
      u"Problème lors de l'initialisation du module"_w, nullptr,
      "Probleem bij het starten van de plug-in"}},
    {-2310,
     {"Bad argument to plugin - no result returned",
      u"Falsches Argument für Plug-in - kein Ergebnis"_w,
      u"Argument incorrect pour le module - aucun résultat renvoyé"_w, nullptr,
      "Onjuist argument voor plug-in - geen resultaat"}},
    {kNewerFormat,
     {"New Addenza file format detected", "Neues Addenza-Dateiformat gefunden",
      u"Nouveau format de fichier Addenza détecté"_w, nullptr,
      "Nieuwe Addenza-bestandsindeling gevonden"}},
    {kUnknownEngine, {"3rd party Engine not found"}},
    {kLibraryMissing, {"Unable to load shared library for DPV"}},
    {kFunctionMissing, {"Unable to bind functions for DPV engine"}},
    {kFunctionFailed, {"Error returned from DPV engine function call"}},
    {kLookupFailed, {"Error returned from DPV engine lookup"}},
    {-3484, {"Shared library for DPV engine was never loaded"}},
    {kDeliveryPointsUpdating, {"DPV data updating"}},
};

// No code here uses this object by name: what it does happens in its constructor, during static
// initialisation. It must therefore not depend on objects that other files initialise dynamically.
const KXModuleTexts kModuleTexts(kernel::TextOfMessage<kMessages>);

}  // namespace

void RegisterSetFiles() { KXRegisterLibrary("KXWD2LD", "2.40", ":86 :1.118-"); }

// The outside lookup consists of two modules with version texts of their own, so one call
// announces both.
void RegisterOutsideLookup() {
  KXRegisterLibrary("KX3PTLD", "1.00", ":1 :1.39-");
  KXRegisterLibrary("KXBDWLD", "1.00", ":1 :1.50-");
}

}  // namespace addenza
