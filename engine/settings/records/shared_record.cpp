#include "engine/settings/records/shared_record.h"

#include "engine/settings/records/record_readers.h"

namespace settings {
namespace {

bool BeginsWith(const Value& value, char letter) { return value.First().starts_with(letter); }

// "F,S11": F for the street behind the number, P for the one before it, and which streets.
void ReadNumberAssociation(const Value& value, DDFVelmoraSharedSettings& record) {
  record.numberAssociation = BeginsWith(value, 'F') ? DDFVelmoraSharedSettings::kNumberBeforeStreet
                             : BeginsWith(value, 'P')
                                 ? DDFVelmoraSharedSettings::kNumberBehindStreet
                                 : 0;
  Fields fields(value, value.First());
  fields.Next();
  record.numberStreet = fields.OptionalElement();
}

void ReadStreetAssociation(const Value& value, DDFVelmoraSharedSettings& record) {
  record.streetAssociation = BeginsWith(value, 'F')   ? DDFVelmoraSharedSettings::kTypeBeforeName
                             : BeginsWith(value, 'P') ? DDFVelmoraSharedSettings::kTypeBehindName
                                                      : 0;
}

constexpr Key<DDFVelmoraSharedSettings> kSharedKeys[] = {
    {"NumberAssociation", ReadNumberAssociation},
    {"StreetAssociation", ReadStreetAssociation},
    {"StreetDesc",
     [](const Value& value, DDFVelmoraSharedSettings& record) {
       record.streetDesc = value.Descriptors();
     }},
    {"Premise",
     [](const Value& value, DDFVelmoraSharedSettings& record) {
       record.premise = value.Descriptors(&record.floorWords);
     }},
    {"CareOf", ReadToleranceWords<&DDFVelmoraSharedSettings::careOf>},
    {"PremiseOrderExclude", ReadCodes<&DDFVelmoraSharedSettings::orderExclude>},
};

}  // namespace

void ReadRecord(const Request& request, DDFVelmoraSharedSettings& record) {
  SectionReader section(request, "VelmoraShared");
  if (section.Exists()) ReadKeys(section, kSharedKeys, record);
}

}  // namespace settings
