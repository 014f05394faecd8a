/*
 * Keeps one record for each server, map and release date, and fills them from what servers report.
 * RefreshDataInfo numbers each refresh and stamps the records it finds or creates with that
 * number, so whatever else is filed for the server must be older and ExpireOldDatasets can mark
 * it. The Collect methods copy out of the records under the lock of the store, through Find.
 * Borrowers book errors without that lock, which is why the error fields are atomic.
 */
#include "api/pool/data_store.h"

#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/housekeeping/valid_combinations.h"

using api::kDataTag;

namespace {

// Cap of the error count. Since each good use takes one off, ten good uses are enough to clear the
// worst record.
constexpr uint16_t kMostDataErrors = 10;
constexpr uint32_t kHour = 3600000;
constexpr unsigned kDataMapAttribute = 16;

// Date and time as one decimal number that sorts by time: 14:05:09 on 1 June 2026 gives
// 20260601140509. That needs 64 bits, hence the wide factor.
uint64_t LocalTimeNumber() {
  KXDate date;
  KXTime time;
  KXDateToday(&date);
  KXTimeNow(&time);
  return api::DateNumber(date) * uint64_t{1000000} + time.hours * 10000u + time.minutes * 100u +
         time.seconds;
}

// "01 June 2026 (2)": the brackets hold the word that follows the date in the data's own text.
std::string VersionTextOf(const HKHDataSet& set) {
  std::string text = kernel::DateText("dd mmmm yyyy", set.date);
  const auto words = kernel::Split(set.date_text, ' ');
  // Without a second word the brackets are left out and the text is the date alone.
  if (words.size() > 1 && !words[1].empty()) text += " (" + std::string(words[1]) + ")";
  return text;
}

// Reads through map.base without a check, so the caller must have skipped maps that have none. The
// status and the error fields of the rank keep their defaults here; copies get the current values
// from the record.
CSimpleDataSet DescribeMap(const HKDataMap_t& map, CServer& server, uint64_t refreshed) {
  return {.id = map.name,
          .base_id = map.base->name,
          .name = map.description,
          .version_text = VersionTextOf(*map.base),
          .country = map.base->description,
          .copyright = map.base->copyright,
          .default_engine = HKHAllowsZim(map) ? KX_ENGINE_SINGLE_LINE : KX_ENGINE_TYPEDOWN,
          .rank = {.server = &server,
                   .data_refreshed = refreshed,
                   .data_version = api::DateNumber(map.base->date)}};
}

}  // namespace

void CSimpleDataSet::Dump() const {
  // At trace level 2 or below only the ID and the status are written.
  const bool whole = AppTraceLevel() > 2;
  std::string text = "\nID:                " + id;
  if (whole) {
    text += "\nBase ID:          " + base_id + "\nName:             " + name +
            "\nVersion:          " + version_text + "\nCountry:          " + country +
            "\nCopyright:        " + copyright;
  }
  text += kernel::Format("\nStatus:           %-6d", status);
  if (whole) text += kernel::Format("\nAttributes:       %-6u\n", kDataMapAttribute);
  KXLogWrite(text.c_str());
}

// Two borrowers at once may count as one, which the ranking can bear. Nothing is written while all
// is well, so searches share no memory here.
void CDataStore::BookDataError(KXStatus code) {
  // An error that does not concern the data files says nothing of this record, so it changes
  // neither the code nor the count.
  if (code != 0 && !IsDataFileError(code)) return;
  if (error_code_ != code) error_code_ = code;
  const uint16_t count = error_count_;
  // The code is cleared by the first good use, the count only step by step. After three failures
  // one success leaves code 0 and count 2, so the ranking still sees that the data were in
  // trouble.
  if (code == 0 && count > 0) error_count_ = count - 1;
  if (code != 0 && count < kMostDataErrors) error_count_ = count + 1;
}

// The stored rank has only what the last refresh said; errors and use are added at the moment of
// asking. The caller holds the lock of the store, which guards the description and the number of
// borrowers.
CServerRankItem CDataStore::Rank() const {
  CServerRankItem rank = description_.rank;
  rank.data_error_level = DataErrorLevel(error_code_);
  rank.data_error_count = error_count_;
  rank.data_in_use = IsInUse();
  return rank;
}

void CDataStore::LogCreation() const {
  if (!KXComponentLogLevel(KXUPIDATA, api::kLogDumps) &&
      !KXComponentLogLevel(KXUPIRESOURCES, api::kLogDumps)) {
    return;
  }
  KXComponentLog(kDataTag, "Created new data resource : 0x",
                 kernel::Format("%p", static_cast<const void*>(this)).c_str());
  KXComponentLog(api::kResourceTag, GetSignature().Text().c_str());
}

// Only a refresh drops records. One that expired by age would take its data from the callers until
// the next refresh, which may be a day away.
CDataResourceStore::CDataResourceStore(uint32_t old_dataset_timeout)
    : CResourceStore({.shared = true, .linger = api::kLingerForEver, .expiry_interval = 3 * kHour}),
      old_dataset_timeout_(old_dataset_timeout) {}

// The visitor may read or mark records but must not grab, release or free, because the lists are
// being walked. That is why ExpireOldDatasets first marks and then frees.
template <typename Visit>
void CDataResourceStore::ForEachRecord(Lock& lock, Visit visit) {
  for (const auto& [signature, group] : AllGroups(lock)) {
    for (const auto& record : group.free) visit(*record, signature);
    for (const auto& record : group.engaged) visit(*record, signature);
  }
}

void CDataResourceStore::GiveBack::operator()(CDataStore* record) const {
  const KXStatus status = kernel::AtDoor([&] {
    Lock lock(*store);
    store->Release(lock, *record);
    return 0;
  });
  // A deleter runs inside destructors, which must not throw, so a failure is reported here and
  // goes no further.
  if (status != 0) KXReportError(status, "Unable to free data resource");
}

CDataResourceStore::Borrowed CDataResourceStore::AcquireDataSet(const CDataSignature& signature) {
  Lock lock(*this);
  Loan loan;
  (void)Grab(lock, signature, api::GrabMode::kReuseOnly, &loan);  // reuse alone never fails
  // Without a match the pointer is null, and a null unique_ptr does not call its deleter.
  return Borrowed(loan.resource, {this});
}

// The pointers are good only while the caller keeps the lock. An empty ID matches each map, and an
// invalid record is left out even while it is lent.
std::vector<const CDataStore*> CDataResourceStore::Find(Lock& lock, const CServerRefList& servers,
                                                        std::string_view id, bool newest_only) {
  std::vector<const CDataStore*> records;
  ForEachRecord(lock, [&](const CDataStore& record, const CDataSignature& signature) {
    const bool wanted = record.valid && !(newest_only && record.outdated_) &&
                        (id.empty() || kernel::EqualNoCase(signature.data, id)) &&
                        std::ranges::count(servers, signature.server) != 0;
    if (!wanted) return;
    // With newest_only the record of the latest refresh wins for each ID. The numbers run across
    // servers: if one reported GBR in refresh 4 and another in refresh 5, the second takes the
    // place of the first in the list. Without newest_only nothing counts as the same, so old
    // releases are listed too.
    const auto same = std::ranges::find_if(records, [&](const CDataStore* other) {
      return newest_only && kernel::EqualNoCase(other->description_.id, signature.data);
    });
    if (same == records.end()) {
      records.push_back(&record);
    } else if ((*same)->refresh_number_ < record.refresh_number_) {
      *same = &record;
    }
  });
  return records;
}

std::vector<CSimpleDataSet> CDataResourceStore::CollectDataList(const CServerRefList& servers,
                                                                std::string_view id,
                                                                bool newest_only) {
  KXAllocating what("Create copy of data resource");
  Lock lock(*this);
  std::vector<CSimpleDataSet> sets;
  for (const CDataStore* record : Find(lock, servers, id, newest_only)) {
    CSimpleDataSet& set = sets.emplace_back(record->description_);
    // The description's own status is not kept up to date; the atomic code is.
    set.status = record->error_code_;
    set.rank = record->Rank();
  }
  return sets;
}

std::vector<CServerRankItem> CDataResourceStore::CollectRanks(const CServerRefList& servers,
                                                              std::string_view id) {
  KXAllocating what("Create copy of data resource");
  Lock lock(*this);
  std::vector<CServerRankItem> ranks;
  for (const CDataStore* record : Find(lock, servers, id, false)) ranks.push_back(record->Rank());
  return ranks;
}

void CDataResourceStore::CountFailure(CServer& server, std::string_view id) {
  Lock lock(*this);
  // The release is not compared, so each record of that map on the server is counted up. The error
  // code stays as it was, and so does the status that callers see.
  ForEachRecord(lock, [&](CDataStore& record, const CDataSignature& signature) {
    const bool meant = signature.server == &server && kernel::EqualNoCase(signature.data, id);
    if (meant && record.error_count_ < kMostDataErrors) ++record.error_count_;
  });
}

void CDataResourceStore::RefreshDataInfo(CServer& server, const HKCDataDetails& details) {
  if (KXComponentLogLevel(KXUPIDATA, api::kLogEvents)) {
    KXComponentLog(kDataTag, "Refresh Data Info on server: ", server.address.c_str());
  }
  const uint64_t now = LocalTimeNumber();
  Lock lock(*this);
  // Raised under the lock, so no other refresh can stamp records with the same number.
  ++refreshes_;
  for (const HKDataMap_t& map : details.maps) {
    // A map without a base has no date to file it by. A record that it had before is not stamped
    // and so becomes outdated below.
    if (map.base == nullptr) continue;
    // The description comes first because its date is part of the signature. GBR of 20260301 and
    // GBR of 20260601 are two records, so borrowers of the older one keep theirs.
    CSimpleDataSet description = DescribeMap(map, server, now);
    Loan loan;
    // This store has no maximum, so it always lends.
    (void)Grab(lock, {&server, map.name, description.rank.data_version}, api::GrabMode::kNormal,
               &loan);
    CDataStore& record = *loan.resource;
    record.description_ = std::move(description);
    record.refresh_number_ = refreshes_;
    // A release that comes back meets its old record again, so earlier errors and the outdated
    // mark are taken back.
    record.error_code_ = 0;
    record.error_count_ = 0;
    record.outdated_ = false;
    Release(lock, record);
  }
  // Only after the loop does a missing stamp mean that the server did not report the record.
  ExpireOldDatasets(lock, server);
  server.Update([](CServer::State& state) { state.data_in_error = false; });

  if (KXComponentLogLevel(KXUPIDATA, api::kLogEvents)) {
    DumpRecords(lock, KXComponentLogLevel(KXUPIDATA, api::kLogDumps));
  }
}

void CDataResourceStore::ExpireOldDatasets(Lock& lock, const CServer& server) {
  const uint32_t now = api::Now();
  ForEachRecord(lock, [&](CDataStore& record, const CDataSignature& signature) {
    if (signature.server != &server || record.refresh_number_ == refreshes_) return;
    record.outdated_ = true;
    // Once outdated, an idle record goes if its last use failed or if it has been idle beyond the
    // timeout: with 600000, one idle for exactly 600000 ms stays and one idle for 600001 goes.
    const bool no_longer_wanted =
        !record.IsInUse() &&
        (record.error_code_ != 0 || api::Elapsed(record.idle_since, now, old_dataset_timeout_));
    // With a timeout of 0 even a lent record becomes invalid at once; it is freed when it comes
    // back.
    if (!record.valid || (old_dataset_timeout_ != 0 && !no_longer_wanted)) return;
    record.valid = false;
    if (KXComponentLogLevel(KXUPIDATA, api::kLogEvents)) {
      KXComponentLog(kDataTag, "Old dataset timed out : ", signature.Text().c_str());
    }
  });
  FreeIdle(lock, [](const CDataStore& record) { return !record.valid; });
}

void CDataResourceStore::DumpRecords(Lock& lock, bool detailed) {
  KXComponentLog(kDataTag,
                 "\n---- CDataResourceStore Dump ----\n"
                 "Server Address               |Data ID  |Data Version");
  for (const auto& [signature, group] : AllGroups(lock)) {
    KXComponentLog(api::kResourceTag, signature.Text().c_str());
    if (!detailed) {
      KXComponentLog(kDataTag,
                     kernel::Format("\tFree Resources: %-10zu   Engaged Resources: %-10zu",
                                    group.free.size(), group.engaged.size())
                         .c_str());
      continue;
    }
    unsigned number = 0;
    for (const auto* list : {&group.free, &group.engaged}) {
      for (const auto& record : *list) {
        KXComponentLog(kDataTag, kernel::Format(" -BANK %5u %s%s", number++,
                                                record->IsInUse() ? "BUSY  " : "FREE  ",
                                                record->IsOutdated() ? "[OLD]  " : "  ")
                                     .c_str());
      }
    }
  }
}
