#include "engine/format/messages.h"

#include "engine/format/formatter.h"
#include "kernel/error.h"
#include "kernel/program/chains.h"
#include "kernel/program/language.h"
#include "kernel/program/system_info.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace format {
namespace {

constexpr kernel::MessageText kEnglish[] = {
    {-3701, "Incorrect CDF syntax"},
    {-3702, "Inaccurate item order in CDF"},
    {-3703, "Item in CDF is invalid"},
    {-3704, "Invalid example"},
    {kNoDataSet, "Cannot find country in configured datastore"},
    {-3708, "Country doesn't have this many variations"},
    {kInvalidLayout, "Incorrect formatting syntax"},
    {kTooManyLines, "Too many address lines requested"},
    {-3803, "Address line out of range"},
    {kNoLines, "No format spec in INI file"},
    {kOverflowed, "Element(s) have overflowed"},
    {kTruncated, "Element(s) truncated"},
    {-3807, "CDF version incompatible with format"},
    {-3808, "Incorrect Addenza item name"},
    {kAddenzaSetFailed, "One or more Addenza sets failed to open"},
    {-3810, "Error code no longer used"},
    {kOtherCountry, "No DataMappings match supplied countrybase setting"},
};

constexpr kernel::MessageText kDutch[] = {
    {-3701, "Onjuiste CDF-syntaxis"},
    {-3702, "Onjuiste volgorde van items in CDF"},
    {-3703, "Item in CDF is ongeldig"},
    {-3704, "Ongeldig voorbeeld"},
    {kNoDataSet, "Kan land niet vinden in de geconfigureerde gegevens"},
    {-3708, "Land heeft niet zoveel varianten"},
    {kInvalidLayout, "Onjuiste opmaaksyntaxis"},
    {kTooManyLines, "Te veel adresregels gevraagd"},
    {-3803, "Adresregel buiten bereik"},
    {kNoLines, "Geen opmaakspecificatie in INI-bestand"},
    {kOverflowed, "Element(en) passen niet"},
    {kTruncated, "Element(en) afgekapt"},
    {-3807, "CDF-versie past niet bij de opmaak"},
    {-3808, "Onjuiste naam van Addenza-item"},
    {kAddenzaSetFailed, "Een of meer Addenza-sets konden niet worden geopend"},
    {-3810, "Foutcode niet meer in gebruik"},
};

constexpr kernel::MessageText kFrench[] = {
    {-3701, "Syntaxe CDF incorrecte"},
    {-3702, u"Ordre des éléments incorrect dans le CDF"_w},
    {-3703, u"Élément non valide dans le CDF"_w},
    {-3704, "Exemple non valide"},
    {kNoDataSet, u"Pays introuvable dans les données configurées"_w},
    {-3708, "Le pays n'a pas autant de variantes"},
    {kInvalidLayout, "Syntaxe de mise en forme incorrecte"},
    {kTooManyLines, u"Trop de lignes d'adresse demandées"_w},
    {-3803, "Ligne d'adresse hors limites"},
    {kNoLines, u"Aucune spécification de format dans le fichier INI"_w},
    {kOverflowed, u"Un ou plusieurs éléments ne tiennent pas"_w},
    {kTruncated, u"Un ou plusieurs éléments ont été tronqués"_w},
    {-3807, "Version du CDF incompatible avec le format"},
    {-3808, u"Nom d'élément Addenza incorrect"_w},
    {kAddenzaSetFailed, u"Impossible d'ouvrir un ou plusieurs jeux Addenza"_w},
    {-3810, u"Code d'erreur qui n'est plus utilisé"_w},
    {kOtherCountry, u"Aucun DataMappings ne correspond au paramètre countrybase indiqué"_w},
};

constexpr kernel::MessageText kSpanish[] = {
    {-3701, "Sintaxis de CDF incorrecta"},
    {-3702, "Orden de elementos incorrecto en CDF"},
    {-3703, u"Elemento no válido en CDF"_w},
    {-3704, u"Ejemplo no válido"_w},
    {kNoDataSet, u"No se encuentra el país en los datos configurados"_w},
    {-3708, u"El país no tiene tantas variantes"_w},
    {kInvalidLayout, "Sintaxis de formato incorrecta"},
    {kTooManyLines, u"Se han solicitado demasiadas líneas de dirección"_w},
    {-3803, u"Línea de dirección fuera de rango"_w},
    {kNoLines, u"No hay especificación de formato en el archivo INI"_w},
    {kOverflowed, "Uno o varios elementos no caben"},
    {kTruncated, "Uno o varios elementos se han truncado"},
    {-3807, u"Versión de CDF incompatible con el formato"_w},
    {-3808, "Nombre de elemento de Addenza incorrecto"},
    {kAddenzaSetFailed, "No se pudieron abrir uno o varios conjuntos de Addenza"},
    {-3810, u"Código de error que ya no se utiliza"_w},
};

constexpr kernel::MessageText kGerman[] = {
    {-3701, "Falsche CDF-Syntax"},
    {-3702, "Falsche Reihenfolge der Elemente in der CDF"},
    {-3703, u"Ungültiges Element in der CDF"_w},
    {-3704, u"Ungültiges Beispiel"_w},
    {kNoDataSet, "Land in den konfigurierten Daten nicht gefunden"},
    {-3708, "Das Land hat nicht so viele Varianten"},
    {kInvalidLayout, "Falsche Formatierungssyntax"},
    {kTooManyLines, "Zu viele Adresszeilen angefordert"},
    {-3803, u"Adresszeile außerhalb des gültigen Bereichs"_w},
    {kNoLines, "Keine Formatangabe in der INI-Datei"},
    {kOverflowed, "Ein oder mehrere Elemente passen nicht"},
    {kTruncated, u"Ein oder mehrere Elemente wurden gekürzt"_w},
    {-3807, "CDF-Version passt nicht zum Format"},
    {-3808, "Falscher Name eines Addenza-Elements"},
    {kAddenzaSetFailed, u"Ein oder mehrere Addenza-Sätze konnten nicht geöffnet werden"_w},
    {-3810, "Fehlercode wird nicht mehr verwendet"},
};

constexpr KXLangHandler kMessageLanguages[] = {
    {dialling::kEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kUsEnglish, kernel::TextOf<kEnglish, kEnglish>},
    {dialling::kDutch, kernel::TextOf<kDutch, kEnglish>},
    {dialling::kFrench, kernel::TextOf<kFrench, kEnglish>},
    {dialling::kSpanish, kernel::TextOf<kSpanish, kEnglish>},
    {dialling::kGerman, kernel::TextOf<kGerman, kEnglish>},
    {0, nullptr},
};

const char* MessageText(KXStatus code, uint16_t language) {
  return KXCallMessageHandler(KXLangPickHandler(kMessageLanguages, language), code);
}

uint16_t MessageLevel(KXStatus code) {
  const bool warning =
      code == kOverflowed || code == kTruncated || code == kAddenzaSetFailed || code == -3810;
  return warning ? 1 : 0;
}

// By Word.
constexpr const char* kEnglishWords[] = {"End", nullptr};
constexpr const char* kDutchWords[] = {"Einde", nullptr};
constexpr const char* kFrenchWords[] = {"Fin", nullptr};
constexpr const char* kSpanishWords[] = {"Fin", nullptr};
constexpr const char* kGermanWords[] = {"Ende", nullptr};
constexpr KXLangTable kWordLanguages[] = {
    {dialling::kEnglish, kEnglishWords},
    {dialling::kUsEnglish, kEnglishWords},
    {dialling::kDutch, kDutchWords},
    {dialling::kFrench, kFrenchWords},
    {dialling::kSpanish, kSpanishWords},
    {dialling::kGerman, kGermanWords},
    {0, nullptr},
};

const KXModuleTexts kModuleTexts(MessageText, MessageLevel);

}  // namespace

void RegisterModule() { KXRegisterLibrary("KXFMTLD", "1.00", ":1 :1.97.1.3-"); }

KXStatus RefuseLayout(std::string_view detail) {
  return KXReportError(kInvalidLayout, std::string(detail).c_str());
}

const char* WordText(Word word) {
  const void* table = KXLangPickTable(kWordLanguages, KXCurrentLanguage());
  return KXResStringPtr(static_cast<const char* const*>(table), static_cast<uint32_t>(word));
}

}  // namespace format
