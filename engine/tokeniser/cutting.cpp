/*
 * Files each piece between commas as a token, a filler or an addition to the token before,
 * together with the line and number it was typed at. CutIntoTokens settles lines, quotes and
 * overlong pieces, then AddPiece decides what becomes of the piece. BuildAddressLines goes the
 * other way: it sorts the block's pieces by number, appends the raw text of each to its line and
 * swaps in the postcode. It relies on the line count that the last cut left in the block.
 */
#include "engine/tokeniser/cutting.h"

#include <algorithm>
#include <iterator>

#include "engine/indexes/keyfinder/telephone.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

constexpr size_t kLongestJoinedInput = 1024;
constexpr size_t kLongestRebuiltLine = 95;

// Without double quotes, and without single ones that enclose it all.
std::string Cleaned(std::string_view raw) {
  std::string text(raw);
  std::erase(text, '"');
  kernel::TrimInPlace(text);
  if (text.starts_with('\'') && text.ends_with('\'')) {
    // A lone ' passes both tests; size() - 2 then wraps round, and substr(1) of one character is
    // simply empty.
    text = std::string(kernel::Trim(std::string_view(text).substr(1, text.size() - 2)));
  }
  return text;
}

void AppendBehind(std::string& text, char separator, std::string_view piece, size_t longest) {
  if (!text.empty()) text += separator;
  text += piece;
  kernel::CutAt(text, longest);
}

// Neither token may be bound by the layout, so AddPiece sets `determined` before it asks. With
// kJoinNumbers "12, A" becomes "12 A", but the B of "High Street, B" stays alone.
bool JoinsLastToken(const TOKTokenBlock& block, const TOKToken& token, LoneLetters letters) {
  const bool is_letter = token.text.size() == 1 && kernel::IsAnyLetter(token.text[0]);
  if (letters == LoneLetters::kStay || !is_letter || block.tokens.empty()) return false;

  const TOKToken& last = block.tokens.back();
  return token.determined.IsUnrestricted() && last.determined.IsUnrestricted() &&
         (letters == LoneLetters::kJoin || kernel::IsDigit(last.text.back()));
}

// Behind the last field of "01632 960012, 07700 900123" stands one more number of it.
bool IsFurtherNumber(std::string_view text, size_t line, const InputLayout& layout) {
  return line > 0 && line == layout.lines.size() &&
         layout.lines.back().elements.Has(datafiles::kTelephoneKey) &&
         std::ranges::count_if(text, kernel::IsDigit) >= keyfinder::kFewestDigits;
}

void AddPiece(InputPiece piece, const InputLayout& layout, LoneLetters letters,
              TOKTokenBlock& block) {
  const InputLine& line = piece.line < layout.lines.size() ? layout.lines[piece.line]
                                                           : kernel::OfProcess<const InputLine>();
  if (line.elements.mask == 0) block.all_lines_in_layout = false;

  std::string text = Cleaned(piece.raw);
  const bool is_barcode = !line.barcode_item.empty();
  if (is_barcode) {
    block.barcode_item = line.barcode_item;
    AppendBehind(block.barcode, ',', text, kLongestText);
  } else {
    AppendBehind(block.joined, ',', piece.raw, kLongestJoinedInput);
  }
  if (is_barcode || !kernel::HasAlnum(text)) {
    block.fillers.push_back(std::move(piece));
    return;
  }

  TOKToken token;
  static_cast<InputPiece&>(token) = std::move(piece);
  token.text = std::move(text);
  token.user = line.elements;
  if (token.user.mask == 0) token.determined.mask = kUnrestricted;
  if (JoinsLastToken(block, token, letters)) {
    AppendBehind(block.tokens.back().text, ' ', token.text, kLongestText);
    // The letter gets no piece of its own, so it is rebuilt on the line of the token it joined,
    // behind a blank.
    AppendBehind(block.tokens.back().raw, ' ', token.text, kLongestText);
  } else {
    block.tokens.push_back(std::move(token));
  }
}

// A part that is longer than a token may be goes on in the next one, behind the last word that
// fits.
size_t EndOfPiece(std::string_view part) {
  // The word that crosses the limit opens the next piece: 90 letters and " long note" give the
  // letters, then "long note". A first word that crosses it is returned whole, and the caller
  // drops its excess.
  if (part.size() < kLongestText) return part.size();
  const size_t end = kernel::WordStart(part, kLongestText - 1);
  return end > 0 ? end : kernel::WordEnd(part, 0);
}

void AppendToLine(std::string& line, std::string piece, bool joined = false) {
  std::erase(piece, '"');
  if (piece.empty()) return;
  if (!line.empty() && !joined && line.back() != ',') line += ' ';
  line += piece;
  kernel::CutAt(line, kLongestRebuiltLine);
}

// Rules may have moved tokens; the pieces of the input come in the order in which they were typed.
std::vector<const InputPiece*> PiecesAsTyped(const TOKTokenBlock& block) {
  std::vector<const InputPiece*> pieces;
  for (const TOKToken& token : block.tokens) pieces.push_back(&token);
  for (const InputPiece& filler : block.fillers) pieces.push_back(&filler);
  // Pieces with equal numbers keep the order of the block, tokens before fillers.
  std::ranges::stable_sort(pieces, {}, &InputPiece::piece);
  return pieces;
}

// On the line behind the last one that has a text, if there is such a line.
void AppendPostcodeLine(std::vector<std::string>& lines, const std::string& postcode) {
  if (lines.empty()) return;
  // For "High Street", "Anytown", "", "" this ends at 2, so the postcode gets the third line. If
  // the last line is filled, the postcode goes behind its text.
  size_t free = lines.size();
  while (free > 0 && lines[free - 1].empty()) --free;
  AppendToLine(lines[std::min(free, lines.size() - 1)], postcode);
}

// Brackets around the postcode belong to the line, and those of "S(990101)" to the postcode.
std::string WithPostcode(std::string_view raw, std::string_view postcode) {
  // Only the stretch from the first to the last letter or digit is replaced, so "(AB1 2CE)" keeps
  // its brackets. In "S(990101)" the opening bracket lies inside that stretch, and `end` moves on
  // to take in the closing one.
  const auto first = std::ranges::find_if(raw, kernel::IsAlnum);
  auto end =
      std::ranges::find_if(raw.rbegin(), std::make_reverse_iterator(first), kernel::IsAlnum).base();
  if (end != raw.end() && *end == ')' && std::find(first, end, '(') != end) ++end;
  return std::string(raw.begin(), first).append(postcode).append(end, raw.end());
}

void BuildAddressLines(TOKTokenBlock& block, TOKBuildAddressLines& request) {
  KXAllocating what("Allocating address lines");
  std::string postcode(request.postcode.empty() ? block.postcode.located : request.postcode);
  if (!block.euro_prefix.empty()) postcode = block.euro_prefix + "-" + postcode;
  // Cleared last, or the prefix and its dash would remain. The empty text then takes the typed
  // postcode out.
  if (!request.place_postcode) postcode.clear();

  const TOKToken* replaced = nullptr;
  if (request.replace_postcode && block.postcode.token) {
    const TOKToken& token = block.tokens[*block.postcode.token];
    if (token.MayBe(datafiles::kPostcode)) replaced = &token;
  }

  request.lines.assign(block.line_count, {});
  for (const InputPiece* piece : PiecesAsTyped(block)) {
    std::string& line = request.lines[piece->line];
    AppendToLine(line, piece == replaced ? WithPostcode(piece->raw, postcode) : piece->raw,
                 piece->joined);
    if (piece->open_quote) AppendToLine(line, ",", /*joined=*/true);
  }
  if (request.replace_postcode && replaced == nullptr) AppendPostcodeLine(request.lines, postcode);
}

}  // namespace

void CutIntoTokens(std::string_view text, const InputLayout& layout, LoneLetters letters,
                   TOKTokenBlock& block) {
  std::vector<TOKToken> memory = std::move(block.tokens);
  memory.clear();
  block = {};
  block.tokens = std::move(memory);
  block.all_lines_in_layout = true;
  auto has_room = [&] { return block.tokens.size() + block.fillers.size() < kMostTokens; };

  bool in_quotes = false, more = !text.empty();
  uint16_t line = 0;
  // Joined letters use up no room, so the number needs a limit of its own, or it would wrap and
  // upset the order in PiecesAsTyped.
  for (uint16_t number = 0; more && has_room() && number < UINT16_MAX; ++number) {
    const size_t comma = text.find(',');
    const std::string_view part = kernel::Trim(text.substr(0, comma));
    const size_t end = EndOfPiece(part);
    const std::string_view raw = kernel::Trim(part.substr(0, std::min(end, kLongestText)));
    const bool goes_on = end < part.size();
    more = goes_on || comma != std::string_view::npos;
    const size_t start = static_cast<size_t>(part.data() - text.data());
    // While a part goes on, only this piece is removed, and the same comma is found again. A comma
    // at the very end still brings one more, empty line.
    if (more) text.remove_prefix(goes_on ? start + end : comma + 1);

    if (IsFurtherNumber(raw, line, layout)) --line;
    // Comes before AddPiece, so that the piece that opens the quotes is marked as open and the one
    // that closes them is not.
    if (std::ranges::count(raw, '"') % 2 != 0) in_quotes = !in_quotes;
    AddPiece({std::string(raw), line, number, in_quotes && more}, layout, letters, block);
    block.line_count = line + 1u;
    if (!in_quotes && !goes_on) ++line;
  }
  // In a full block the rest of the text may be uncounted, so no mismatch is reported.
  block.layout_mismatch =
      layout.HasElements() && has_room() && block.line_count != layout.lines.size();
}

}  // namespace tokeniser

KXStatus TOKDispatch(TOKBuildAddressLines& request) {
  return kernel::AtDoor([&] {
    tokeniser::BuildAddressLines(request.instance->block, request);
    return 0;
  });
}
