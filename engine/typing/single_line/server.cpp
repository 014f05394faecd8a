#include "engine/typing/single_line/server.h"

#include <algorithm>

#include "engine/framework/server/map_dictionaries.h"
#include "engine/settings/records/common_record.h"
#include "engine/tokeniser/country_table.h"
#include "engine/transport/management.h"
#include "engine/typing/single_line/task.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

constexpr uint32_t kApiNumber = 9;

BKSIndexFlags IndexFlagsOf(std::string_view data_set) {
  using namespace dictionary;
  if (kernel::EqualNoCase(data_set, "USA")) return kPostcodeIsPlace | kZipPlusFour;
  return kernel::EqualNoCase(data_set, "AUS") ? kPostcodeIsPlace : 0;
}

KXStatus BKGOpenIndex(BKGInstance& instance, const HKDataMap_t& map) {
  KXAllocating what("BKG: unable to create index info");
  framework::MapDictionaries dictionaries;
  RETURN_IF_ERROR(
      framework::DictionariesOf(map, *instance.data, IndexFlagsOf(map.base->name), dictionaries));
  instance.shifts = dictionaries.shifts;
  BKSOpenRequest open{.indexes = dictionaries.files,
                      .habits = instance.habits.get(),
                      .progress = [&instance] { return instance.progress(); },
                      .match = [&instance](BKSMatchReport& at) { return instance.match(at); }};
  RETURN_IF_ERROR(BKSDispatch(open));
  instance.index = std::move(open.instance);
  return 0;
}

// The setting's first line is its switch, each further one a book.
KXStatus OpenBooks(BKGInstance& instance, const framework::MappingView& about) {
  KXIni configuration = about.server_configuration;
  const auto lines = kernel::IniLines(configuration, KXDefaultSection(), "AddressBook");
  if (about.base->address_books.empty() || lines.empty() || !kernel::IsTrue(lines[0])) return 0;
  std::vector<book::Shelf> shelves;
  RETURN_IF_ERROR(settings::Fetch({about.settings.get()}, instance.layout_rules));
  for (const HKHDataSet* set : about.base->address_books) {
    shelves.push_back({set->name, set->directory});
  }
  shelves.push_back({about.base->name, about.base->directory});
  return ABKCreateBooks(shelves, std::span(lines).subspan(1), &instance.books);
}

KXStatus BKGOpenData(COMConnection& client, BKGInstance& instance) {
  RETURN_IF_ERROR(USGAcquireMappingData(client, &instance.mapping));
  RETURN_IF_ERROR(USGOpenMappingData(*instance.mapping, &instance.data));
  const framework::MappingView& about = USGGetMappingData(*instance.mapping);
  instance.kind = TOKLookupCountry(about.base->name).kind;
  std::ignore = tokeniser::AcquireCountryData(instance.countries);
  RETURN_IF_ERROR(settings::Fetch({about.settings.get()}, instance.habits));
  instance.has_names = std::ranges::any_of(about.data_map->additional, [](const HKHDataSet* set) {
    return (set->contents & HKHDataSet::kNames) != 0;
  });
  std::shared_ptr<const DDFCommonRecord> common;
  RETURN_IF_ERROR(settings::Fetch({about.settings.get()}, common));
  for (const auto& type : common->poBoxTypes) instance.box_types.push_back(type.name);
  RETURN_IF_ERROR(instance.abbreviations.Read(about.settings.get()));
  RETURN_IF_ERROR(BKGOpenIndex(instance, *about.data_map));
  return OpenBooks(instance, about);
}

// After a failure the connection has no instance: the old one may be of another data map.
KXStatus BKGInit(COMConnection& client, const COMMessage& message) {
  KXRegisterLibrary("KXBKGLD", "5.40", ":75 :1.144-");
  ABKInitialise();

  KXAllocating what("BKG: unable to allocate instance");
  auto instance = std::make_shared<BKGInstance>();
  KXStatus status = Read(message, &instance->settings);
  if (status == 0) status = BKGOpenData(client, *instance);
  if (status != 0) instance = nullptr;
  client.SetUserData(instance);
  return status;
}

KXStatus BKGAddressBookSearch(Task& task, int32_t book) {
  std::string text;
  for (const Item& item : task.request.items) {
    text += item.text + (text.empty() ? " " : &item != &task.request.items.back() ? ", " : "");
  }
  const KXStatus status = ABKSearchBook(task.instance.books, book, text);
  if (status != 0) return status == book::kNothingFound ? 0 : status;

  KXAllocating what("BKG: Unable to allocate memory for AB result structure");
  std::vector<book::Result> hits;
  RETURN_IF_ERROR(ABKGetResults(task.instance.books, book, &hits));
  const settings::Variation& form = task.instance.layout_rules->variations.front();
  for (const book::Result& hit : hits) {
    Result result{kFullScore, kFinal | kFromBook};
    // Layouts would leave out what has no place in the addresses of the country.
    const bool has_places = std::ranges::all_of(hit.parts, [&](const auto& part) {
      return DDFFindItemOrderEntry(form, form.orders.normal, part.first).has_value();
    });
    if (hit.parts.empty() || !has_places) {
      UFAddElement(result.data, {datafiles::kOrganisation, 0, 0},
                   std::string_view(hit.text).substr(hit.text.find('^') + 1));
    } else {
      for (const auto& [element, part] : hit.parts) UFAddElement(result.data, element, part);
    }
    RETURN_IF_ERROR(task.outbox.Add(result, {1, 0}));
  }
  return 0;
}

// The book whose prefix is all that stands before the first comma.
int32_t BookOf(const BKGInstance& instance, const BKGSearchRequest& request) {
  const bool has_comma = request.items.size() > 1 || request.ends_with_comma;
  if (instance.books.empty() || !has_comma) return book::kNone;
  const std::string& first = request.items.front().text;
  int32_t number = book::kNone;
  if (first.find(' ') == std::string::npos) (void)ABKFindBook(instance.books, first, &number);
  return number;
}

class BKGHandler final : public transport::Handler {
 public:
  explicit BKGHandler(std::chrono::milliseconds second) : second_(second) {}

  KXStatus HandleMessage(COMConnection& client, const COMMessage& message) override {
    if (message.parameter > kVersion) return KXReportError(transport::kVersionNotSupported);
    if (message.code == kInitialise) return BKGInit(client, message);
    if (message.code == kSearch) return BKGSearch(client, message);
    // A stop may come after its search has ended.
    return message.code == kStop ? 0 : KXReportError(transport::kUnknownMessage);
  }

  KXStatus DescribeApi(COMApiInfo& info) override {
    info = {.id = kApiNumber, .name = "Brenvik API"};
    return 0;
  }

 private:
  KXStatus BKGSearch(COMConnection& client, const COMMessage& message) const {
    const std::shared_ptr<BKGInstance> instance = client.UserData<BKGInstance>();
    if (instance == nullptr) return KXReportError(dictionary::kNotStarted);
    BKGSearchRequest request;
    RETURN_IF_ERROR(Read(message, &request));
    if (request.items.empty()) return 0;

    // A lone item has no results below which it could be looked for.
    const bool has_extra = (request.flags & kLastIsExtra) != 0 && request.items.size() > 1;
    const auto terms =
        static_cast<ptrdiff_t>(std::min(request.items.size() - has_extra, dictionary::kMostTerms));
    Watch watch(client, request, message.parameter, second_);
    instance->progress = [&watch] { return watch.BKGProgress(); };
    Outbox outbox(client, request, message.parameter, watch);
    Task task{{.terms = {request.items.begin(), request.items.begin() + terms}},
              *instance,
              request,
              has_extra ? &request.items.back() : nullptr,
              watch,
              outbox};
    const int32_t book = BookOf(*instance, request);
    RETURN_IF_ERROR(book != book::kNone ? BKGAddressBookSearch(task, book)
                                        : SearchDictionary(task));
    return outbox.Finish();
  }

  const std::chrono::milliseconds second_;
};

}  // namespace

KXStatus RegisterServer(transport::EndPoint& end_point, std::chrono::milliseconds second) {
  return kernel::AtDoor([&] {
    return COMDispatch(
        COMRegister{&end_point, kInitialise, kLastCode, std::make_shared<BKGHandler>(second)});
  });
}

}  // namespace single_line

KXStatus BKGRegister(transport::EndPoint& end_point) {
  return single_line::RegisterServer(end_point, std::chrono::seconds(1));
}
