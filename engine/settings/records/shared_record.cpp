#include "engine/settings/records/shared_record.h"

#include "engine/settings/records/record_readers.h"

namespace settings {
namespace {

using Record = DDFVelmoraSharedSettings;

bool BeginsWith(const Value& value, char letter) { return value.First().starts_with(letter); }

// "F,S11": F for the street behind the number, P for the one before it, and which streets.
void ReadNumberAssociation(const Value& value, Record& record) {
  record.numberAssociation = BeginsWith(value, 'F') ? 2 : BeginsWith(value, 'P') ? 1 : 0;
  Fields fields(value, value.First());
  fields.Next();
  record.numberStreet = fields.OptionalElement();
}

void ReadStreetAssociation(const Value& value, Record& record) {
  record.streetAssociation = BeginsWith(value, 'F') ? 1 : BeginsWith(value, 'P') ? 2 : 0;
}

constexpr Key<Record> kKeys[] = {
    {"NumberAssociation", ReadNumberAssociation},
    {"StreetAssociation", ReadStreetAssociation},
    {"StreetDesc",
     [](const Value& value, Record& record) { record.streetDesc = value.Descriptors(); }},
    {"Premise", [](const Value& value,
                   Record& record) { record.premise = value.Descriptors(&record.floorWords); }},
    {"CareOf", ReadToleranceWords<&Record::careOf>},
    {"PremiseOrderExclude", ReadCodes<&Record::orderExclude>},
};

}  // namespace

void ReadRecord(const Request& request, DDFVelmoraSharedSettings& record) {
  SectionReader section(request, "VelmoraShared");
  if (section.Exists()) ReadKeys(section, kKeys, record);
}

}  // namespace settings
