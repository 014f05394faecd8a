#include "engine/settings/records/tokeniser_record.h"

#include "engine/settings/records/record_readers.h"

namespace settings {
namespace {

constexpr size_t kMostPostcodeElements = 32;
constexpr Choice kFullPartial[] = {{"Full", 1}, {"Partial", 0}};
constexpr Choice kCertification[] = {{"CERTONLY", 1}, {"NONCERTONLY", 0}};

void ReadPostcodeElements(const Value& value, PostcodeFormat& format) {
  format.elements = value.Codes();
  if (format.elements.size() > kMostPostcodeElements) value.Refuse();
}

void ReadCertification(const Value& value, PostcodeFormat& format) {
  format.certified = Fields(value, value.First()).One(kCertification) != 0;
  format.uncertified = !format.certified;
}

constexpr Key<PostcodeFormat> kPostcodeTags[] = {
    {"PAT", ReadText<&PostcodeFormat::pattern, 255>},
    {"LEN", ReadChoice<&PostcodeFormat::full, kFullPartial>},
    {"OUT", ReadText<&PostcodeFormat::output, 255>},
    {"SUB", ReadNumber<&PostcodeFormat::maxSubs>},
    {"MIS", ReadNumber<&PostcodeFormat::maxMistakes>},
    {"LOC", ReadNumber<&PostcodeFormat::minLength>},
    {"OLT", ReadPostcodeElements},
    {"CER", ReadCertification},
    {"MRG", ReadChoice<&PostcodeFormat::merge, kYesNo>},
};

constexpr std::string_view kDescriptionTag = "DES:";

constexpr Key<POBoxFormat> kPOBoxTags[] = {
    {"DES", ReadText<&POBoxFormat::description, 255>},
    {"PAT", ReadText<&POBoxFormat::numberPattern, 255>},
    {"OLT", ReadCodesInOrder<&POBoxFormat::elements>},
    {"ALL", ReadFlag<&POBoxFormat::allWords>},
    {"CTS", [](const Value&, POBoxFormat&) {}},  // has no effect
    {"OPT", ReadFlag<&POBoxFormat::optionalNumber>},
    {"MIS", ReadNumber<&POBoxFormat::maxMistakes>},
    {"STA", ReadText<&POBoxFormat::standard, 255>},
};

void ReadPostcodeFormat(const Value& value, TokeniserRecord& record) {
  PostcodeFormat& format = record.postcodeFormats.emplace_back();
  ReadTags(value, kPostcodeTags, format);
  if (format.pattern.empty()) value.Refuse();
}

// One setting may describe a box under several names.
void ReadPOBoxFormat(const Value& value, TokeniserRecord& record) {
  POBoxFormat format;
  ReadTags(value, kPOBoxTags, format);
  if (format.description.empty()) value.Refuse();
  for (const std::string& line : value.TextLines()) {
    if (!line.starts_with(kDescriptionTag)) continue;
    format.description = line.substr(kDescriptionTag.size(), 255);
    record.poBoxFormats.push_back(format);
  }
}

// "0O": 0 is accepted for O.
template <std::vector<Substitute> TokeniserRecord::*member>
void ReadSubstitutes(const Value& value, TokeniserRecord& record) {
  for (const std::string& pair : value.List()) {
    if (pair.size() != 2) return value.Refuse();
    (record.*member).push_back({pair[0], pair[1]});
  }
}

void ReadReject(Fields& line, PostcodeReject& reject) {
  reject.text = line.Next();
  while (line.More()) {
    for (char letter : line.Next()) {
      if (letter != 'B' && letter != 'A') return line.Setting().Refuse();
      (letter == 'B' ? reject.before : reject.after) = true;
    }
  }
}

void ReadPartialPostcode(Fields& line, PartialPostcode& part) {
  part.element = line.Element();
  part.first = line.Word();
  part.last = line.Word();
}

constexpr Key<TokeniserRecord> kTokeniserKeys[] = {
    {"PostcodeAlphaSubs", ReadSubstitutes<&TokeniserRecord::alphaSubs>},
    {"PostcodeNumericSubs", ReadSubstitutes<&TokeniserRecord::numericSubs>},
    {"PostcodeSpacing", ReadText<&TokeniserRecord::spacing, 31>},
    {"PostcodeReject", ReadRows<&TokeniserRecord::rejects, ReadReject>},
    {"PostcodeScanning", ReadFlag<&TokeniserRecord::postcodeScanning>},
    {"PostcodeFindMultiples", ReadFlag<&TokeniserRecord::postcodeFindMultiples>},
    {"PostcodeScanAllTokensExact", ReadFlag<&TokeniserRecord::postcodeScanAllTokensExact>},
    {"SearchPartialPostcodes", ReadRows<&TokeniserRecord::partialParts, ReadPartialPostcode>},
    {"AreaCodes", ReadList<&TokeniserRecord::areaCodes>},
    {"SplitTokenSpotting", ReadLines<&TokeniserRecord::splitTokens, 255>},
    {"DontAddSingleAlphaToPrevToken", ReadFlag<&TokeniserRecord::dontAddSingleAlphaToPrevToken>},
    {"SingleInputLineElement", ReadList<&TokeniserRecord::singleLine>},
    {"InputElementRestriction", ReadRows<&TokeniserRecord::restrictions, ReadAlternatives>},
    {"NonDepartementWords", ReadList<&TokeniserRecord::nonDepartementWords>},
};

}  // namespace

void ReadRecord(const Request& request, TokeniserRecord& record) {
  SectionReader section(request, "Tokeniser");
  if (!section.Exists()) return;
  ReadKeys(section, kTokeniserKeys, record);
  section.Numbered("PostcodeFormats", 0xFFFF, "PostcodeFormat",
                   [&](const Value& value) { ReadPostcodeFormat(value, record); });
  section.Numbered("POBoxFormats", 0xFFFF, "POBoxFormat",
                   [&](const Value& value) { ReadPOBoxFormat(value, record); });
}

}  // namespace settings
