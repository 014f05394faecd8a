// The messages between the typedown client and its server, for both sides. Numbers are
// little-endian, texts end with NUL, records travel as engine/datafiles/records/transfer.h says.
// The parameter of a message is the version of its sender. Readers trust nothing: they report -2460
// for a message that is shorter than it says.
//
//   1200  text data set, u16 language, u16 count and u16 hidden levels (from version 1), u16 expand
//         ranges, u16 child-scan mode, u16 count and texts of the PO Box types.
//         No reply: the status is the index's feature bits.
//   1201  u16 limit, u32 mode, u32 option flags, u16 restart, u8 states wanted (from version 4),
//         u32 show-all threshold (from version 3), text constraint, text typed
//   1204  the same with, before the threshold, u32 result, u16 count and for each parent u32
//         position and u32 item word; and behind it u16 box retry (from version 4)
//   1205  u16 length, state
//   1250  u32 total, u32 flags, u32 count, entries; from version 4 on u8 1 and for each entry u32
//         length and state, or u8 0
//         entry: u32 count and for each object u32 position, u32 item word, text; u32 flags, text,
//         u16 1 and record, or u16 0
//   1254  u32 count, u32 total, u32 step flags, u32 option flags, u16 skipped, u16 hint; with
//         entries: u16 count and 3 u16 for each matched element, entries
//         entry: u32 flags, text, u32 count and u32 positions, u16 weight, record unless it stands
//         for the addresses without a street
//   1253  text; the client may answer "X" to cancel
//
//   state: u8 flags, text (both the client's), u32 entry flags, u16 count, items, text typed
//          item: u16 index, u32 link, u32 link number; for a ZIP+4 u32 position, text
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/framework/base/engine_client.h"
#include "engine/framework/base/flags.h"
#include "engine/indexes/typedown/typedown_index.h"
#include "engine/transport/transport.h"
#include "kernel/bytes.h"

namespace typedown {

inline constexpr uint32_t kVersion = 4;
inline constexpr uint32_t kFirstCode = 1200, kLastCode = 1300;
inline constexpr uint32_t kInitialise = 1200;
inline constexpr uint32_t kSearchPlaces = 1201;
inline constexpr uint32_t kSearchWithin = 1204;
inline constexpr uint32_t kRestorePlace = 1205;
inline constexpr uint32_t kPlaceList = 1250;
inline constexpr uint32_t kStillSearching = 1253;
inline constexpr uint32_t kStepList = 1254;

inline constexpr KXStatus kCancelled = framework::kTypedownCancelled;
inline constexpr uint32_t kDefaultShowAllThreshold = 750;

// A ZIP+4 code: its objects are positions, and it has no links.
inline constexpr uint32_t kIsPlusFour = framework::entry::kHiddenStage1;

// A node of the tree that an entry stands for.
struct EntryObject {
  uint32_t position = 0;
  uint32_t item_word = 0;  // which of the node's names was typed; see names.h
  std::string text = {};   // the +4 code within a run
};

// One line of a pick list.
struct PickEntry {
  uint32_t flags = 0;
  std::string text = {};
  std::vector<EntryObject> objects = {};
  std::optional<LL2Data> data = {};
  uint16_t weight = 0;
  std::vector<uint8_t> state = {};  // what a moniker needs to bring the entry back
};

}  // namespace typedown

struct TIGInitRequest {
  std::string data_set = {};
  uint16_t language = 0;
  std::vector<uint16_t> no_show_levels = {};
  bool expand_ranges = false;
  bool child_scan_mode = false;
  std::vector<std::string> po_box_types = {};
};

struct TIGSearchRequest {
  uint16_t limit = 0;
  uint32_t mode = 0;  // of a step its flags
  uint32_t option_flags = 0;
  bool restart = true;  // every search starts afresh, whatever this says
  bool wants_states = false;
  uint32_t show_all_threshold = typedown::kDefaultShowAllThreshold;
  std::string constraint = {};
  std::string text = {};

  // Of a step only.
  int32_t index = 0;
  std::vector<typedown::EntryObject> parents = {};
  bool box_retry = false;
};

struct TIGReply {
  uint32_t total = 0;
  uint32_t flags = 0;
  std::vector<typedown::PickEntry> entries = {};
  bool has_states = false;

  // Of a step only.
  uint32_t option_flags = 0;
  uint16_t skipped = 0;
  bool needs_more_text = false;
  std::vector<DDFElementCode> matched_elements = {};
};

namespace typedown {

// What the server knows of a first-stage entry.
struct PlaceState {
  uint32_t flags = 0;
  std::vector<TIXLinkInfo> links = {};
  std::vector<EntryObject> objects = {};  // in their place with kIsPlusFour
  std::string typed = {};
};

// Bits of the first byte of a state.
inline constexpr uint8_t kStateShowsAll = 0x1;
inline constexpr uint8_t kStateOfBoxes = 0x2;
inline constexpr uint8_t kStateOfNoStreet = 0x4;
inline constexpr uint8_t kStateIsTextOnly = 0x8;

void WriteInitRequest(const TIGInitRequest& request, ByteWriter& out);
[[nodiscard]] KXStatus ReadInitRequest(const COMMessage& message, TIGInitRequest* request);

// The code is kSearchPlaces or kSearchWithin.
void WriteSearchRequest(uint32_t code, const TIGSearchRequest& request, ByteWriter& out);
[[nodiscard]] KXStatus ReadSearchRequest(const COMMessage& message, TIGSearchRequest* request);

std::vector<uint8_t> PackState(const PlaceState& state);
// The same state with further flags and the given text in place of the client's earlier one.
std::vector<uint8_t> WithClientText(std::span<const uint8_t> state, uint8_t flags,
                                    std::string_view text);
void WriteRestoreRequest(std::span<const uint8_t> state, ByteWriter& out);
[[nodiscard]] KXStatus ReadRestoreRequest(const COMMessage& message, PlaceState* state);

// The version is that of the request.
void WritePlaceList(const TIGReply& reply, uint32_t version, ByteWriter& out);
void WriteStepList(const TIGReply& reply, ByteWriter& out);
// Reads either list.
[[nodiscard]] KXStatus ReadList(const COMMessage& message, TIGReply* reply);

}  // namespace typedown
