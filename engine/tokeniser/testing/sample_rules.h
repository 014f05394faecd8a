// Settings for the tokeniser's tests and its fuzz target.
#pragma once

#include <string>

namespace tokeniser {

inline constexpr char kBritishRules[] = R"(
PostcodeFormats=4
PostcodeFormat1=PAT:AANN?NAA
+OUT:AANN\ NAA
+SUB:1
+MIS:1
PostcodeFormat2=PAT:AAN?NAA
+OUT:AAN\ NAA
+SUB:1
+MIS:1
PostcodeFormat3=PAT:AN?NAA
+OUT:AN\ NAA
PostcodeFormat4=PAT:AAN
+LEN:Partial
PostcodeAlphaSubs=0O,1I,5S
PostcodeNumericSubs=O0,I1,L1,S5
PostcodeScanning=Yes
AreaCodes=AB,EH,G
DontAddSingleAlphaToPrevToken=Yes
POBoxFormats=1
POBoxFormat1=DES:P?O?Box
+DES:Post Office Box
+PAT:+d
+STA:PO BOX
)";

// A data set that has most elements, with these keys in [Tokeniser].
inline std::string SampleSettings(const std::string& rules) {
  return R"(
[KXDefault]
Section=Set
[Set]
PremiseLevels=3,2,2,1
+Number,Building
+Flat,Sub-building
+Door
OrganisationLevels=1,1
+Organisation
StreetLevels=1,1
+Street
PostcodeLevels=2,1,1
+Postcode
+Extension
POBoxLevels=1,2
+PO Box,Bag
PlaceLevels=3,3,1,2
+Region code,Region,Other name of the region
+County
+Town,Other town
CountryLevels=1,1
+Country
[Common]
USStateList=NY,New York
+IN,Indiana
+VA,Virginia
+WV,West Virginia
CANProvinceList=BC,British Columbia,Colombie-Britannique
[KeyFinderPreProcessor]
[Tokeniser]
)" + rules;
}

}  // namespace tokeniser
