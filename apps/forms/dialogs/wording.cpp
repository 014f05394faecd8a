/*
 * Gives the texts of dialogs in the kernel's current language. Wording takes the row of the table
 * that has the Word's number, the column of the language, and puts the inserts in place of the
 * markers. Nothing but their order ties the rows to the enumerators, so a new text has to go to
 * the same place in both.
 */
#include "apps/forms/dialogs/wording.h"

#include <array>

#include "kernel/program/language.h"
#include "kernel/text/characters.h"

namespace forms {
namespace {

struct Translations {
  const char *english, *german, *french, *dutch;
};

// An ampersand stands before the letter of the shortcut key. Inserts are placed by position, so
// the translations of a text need the same number of markers with the same meaning in the same
// order: the last row takes three in each language.
constexpr Translations kWords[] = {
    {"&OK", "&OK", "&OK", "&OK"},
    {"&Cancel", "Abb&rechen", "&Annuler", "&Annuleren"},
    {"&Retry", "&Erneut versuchen", "&Réessayer", "&Opnieuw proberen"},
    {"&Yes", "&Ja", "&Oui", "&Ja"},
    {"&No", "&Nein", "&Non", "&Nee"},
    {"All Files", "Alle Dateien", "Tous les fichiers", "Alle bestanden"},
    {"File &Name:", "Datei&name:", "&Nom du fichier :", "&Bestandsnaam:"},
    {"List Files of &Type:", "Datei&typ:", "Liste des fichiers de &type :",
     "&Vertoon bestanden van het type:"},
    {"&Directories:", "&Verzeichnisse:", "Réperto&ires :", "&Mappen:"},
    {"&Folders:", "&Ordner:", "&Dossiers :", "&Mappen:"},
    {"Dri&ves:", "Lauf&werke:", "Le&cteurs :", "&Drives:"},
    {"file", "Datei", "fichier", "bestand"},
    {"Drive %c: does not exist.\n\nPlease verify that the correct drive is given.",
     "Laufwerk %c: existiert nicht.\n\nStellen Sie sicher, dass das korrekte Laufwerk angegeben "
     "ist.",
     "Le lecteur %c: n'existe pas.\n\nVérifiez que vous avez donné le nom du lecteur approprié.",
     "Drive %c: bestaat niet.\n\nControleer of de juiste drive is opgegeven."},
    {"Read failure on drive %c:\n\nPlease verify that there is a disk in the drive.",
     "Lesefehler auf dem Laufwerk %c:\n\nVergewissern Sie sich, dass sich ein Datenträger in dem "
     "Laufwerk befindet",
     "Erreur de lecture du lecteur %c:\n\nVérifiez qu'un disque est inséré dans le lecteur.",
     "Kon drive %c: niet lezen\n\nControleer of er een schijf in de drive zit."},
    {"%s\nPath does not exist.\n\nPlease verify that the correct path is given.",
     "%s\nDer Pfad existiert nicht.\n\nStellen Sie sicher, dass der korrekte Pfad angegeben ist.",
     "%s\nCe chemin n'existe pas.\n\nVérifiez que vous avez donné le chemin correct.",
     "%s\nPad bestaat niet.\n\nControleer of het juiste pad is opgegeven."},
    {"%s\nThis %s does not exist.\n\nWould you like to create it?",
     "%s\n %s existiert nicht.\n\nErstellen?",
     "%s\nCe(tte) %s n'existe pas.\n\nSouhaitez-vous le/la créer ?",
     "%s\n%s bestaat niet\n\nWilt u het aanmaken?"},
    {"%s\nThis %s does not exist.", "%s\n %s existiert nicht.", "%s\nCe(tte) %s n'existe pas.",
     "%s\n%s bestaat niet."},
    {"%s\nThis %s already exists.\n\nReplace existing %s?",
     "%s\n %s existiert bereits.\n\nMöchten Sie %s ersetzen?",
     "%s\nCe(tte) %s existe déjà.\n\nSouhaitez-vous remplacer le/la %s existant ?",
     "%s\n%s bestaat al.\n\nHuidig(e) %s vervangen?"},
};
// This compares the number of rows through the last enumerator, so it has to name the new one when
// a Word is added at the end. It does not notice two rows that have changed places.
static_assert(std::size(kWords) == static_cast<size_t>(Word::kReplaceIt) + 1);

const char* InCurrentLanguage(const Translations& word) {
  switch (KXCurrentLanguage()) {
    case dialling::kGerman:
      return word.german;
    case dialling::kFrench:
      return word.french;
    case dialling::kDutch:
      return word.dutch;
    default:
      return word.english;
  }
}

}  // namespace

std::string Wording(Word word, std::initializer_list<std::string_view> inserts) {
  // Only the table's text is converted. The inserts go in afterwards as they are, so they must
  // already be in the kernel's characters.
  std::string text = kernel::FromUtf8(InCurrentLanguage(kWords[static_cast<size_t>(word)]));
  size_t at = 0;
  for (const std::string_view insert : inserts) {
    // The search goes on behind the last insert, so a percent sign in a file's name is not taken
    // for a marker: "%s\nThis %s" with "50%.ini" and "file" becomes "50%.ini\nThis file".
    at = text.find('%', at);
    // Inserts without a marker are dropped, and markers without an insert stay in the text.
    if (at == std::string::npos) break;
    // Two characters go, the percent sign and its letter, whichever letter that is.
    text.replace(at, 2, insert);
    at += insert.size();
  }
  return text;
}

}  // namespace forms
