// Groups installed sets into data maps, as the configuration says:
//
//   DataMappings=GBR,United Kingdom,GBR           name, description, the sets joined by "+"
//   +GBN,With names,GBRNAM+GBR
//   033MappingNames=GBR,Royaume-Uni               descriptions for one language
//
// Without DataMappings in the default section those of the section [Merrow Batch Session] count.
#pragma once

#include "engine/transport/housekeeping/data_sets.h"

// Settings without any would leave a server that is given them, for all its clients, without maps.
bool HKSHasDataMappings(const KXIni& settings);

// A line that gives no map is reported and passed over.
// More than 1,000 lines are refused: the list of all maps must fit into one message.
[[nodiscard]] KXStatus HKSBuildDataMaps(const HKHDataSets& sets, const KXIni& settings,
                                        HKHDataMaps& maps);
