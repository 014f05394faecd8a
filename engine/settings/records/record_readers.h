// Every type of record, and how it is read. Only settings.cpp calls these.
#pragma once

#include "engine/settings/key_table.h"
#include "engine/settings/records/addenza_records.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/client_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/records/tokeniser_record.h"

namespace settings {

// The type of the second argument picks the overload, so code that is generic over the record type
// can use one call for them all. Nothing is returned, so a caller cannot learn of a refused value
// from the result.
void ReadRecord(const Request& request, DDFCommonRecord& record);
void ReadRecord(const Request& request, DDFLayoutRules& record);
void ReadRecord(const Request& request, FormatRecord& record);
void ReadRecord(const Request& request, DDFVelmoraSettings& record);
void ReadRecord(const Request& request, TokeniserRecord& record);
void ReadRecord(const Request& request, DDFBrenvikRecord& record);
void ReadRecord(const Request& request, ClientRecord& record);
// Leaves fields without a key untouched, so the record must arrive with its defaults, such as the
// sort order.
void ReadRecord(const Request& request, PickListRecord& record);
void ReadRecord(const Request& request, DDFVelmoraSharedSettings& record);
void ReadRecord(const Request& request, AddenzaDataSet& record);
// Keeps two cases apart: dialCodes is unset when no list is given, but holds an empty list when
// the key is there without a value.
void ReadRecord(const Request& request, KeyFinderRecord& record);
// Shares the section that the request names with SuppressionRules and DefinedAddenzaSet, but each
// takes its own keys: DPField1 here, ObjDPField1 for DefinedAddenzaSet.
void ReadRecord(const Request& request, AddenzaSet& record);
void ReadRecord(const Request& request, SuppressionRules& record);
void ReadRecord(const Request& request, DefinedAddenzaSet& record);
void ReadRecord(const Request& request, DDFElementTable& record);
void ReadRecord(const Request& request, Habits& record);

// Parts of the matching settings.
void ReadSearchStages(SectionReader& section, DDFVelmoraSettings& record);
// Takes a section that is already open, not a request, and adds to the record that
// ReadSearchStages also fills.
void ReadMatchingRows(SectionReader& section, DDFVelmoraSettings& record);
void ReadRetentionSettings(SectionReader& section, RetentionSettings& settings);

}  // namespace settings
