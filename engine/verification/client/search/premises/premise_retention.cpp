/*
 * Cuts premise text out of the input before a search and puts it back into the address afterwards.
 * SLCRetainPremises looks for the first pattern that matches in a token and lets Retention rewrite
 * the block. What was cut out waits in instance.search.retained, as parts with an element each or
 * as one plain text. SLCRetainPremiseForSingapore reads that record, so it has to run later and on
 * the same instance.
 */
#include "engine/verification/client/search/premises/premise_retention.h"

#include "engine/verification/client/search/premises/premise_patterns.h"
#include "engine/verification/client/search/results/unused_input.h"
#include "engine/verification/client/support/element_texts.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

// A piece of the token that a splitting pattern matched in.
struct TokenPiece {
  std::string text;
  std::optional<DDFElementCode> element = {};  // none: it stays what the token was
};

class Retention {
 public:
  // The pattern has to be an element of the record's own retention list and no copy, since its
  // number comes from its address in that list.
  Retention(SLCInstance& instance, size_t token, const settings::PremiseRetention& pattern)
      : block_(instance.Block()),
        trace_(instance.TokenTrace()),
        retained_(instance.search.retained),
        token_(token),
        pattern_(pattern),
        number_(static_cast<int>(&pattern - instance.settings.record->retention.data()) + 1) {}

  KXStatus Apply(std::string_view text, size_t start, const PatternMatch& match) {
    TOKToken& token = block_.tokens[token_];
    const std::string_view matched = text.substr(start, match.end);
    // The end of the match counts from start, not from the beginning of the text.
    const std::string before(text.substr(0, start)), after(text.substr(start + match.end));
    retained_.pattern = &pattern_;
    TidyBlanks(token);
    trace_.Write("Premise retention: token <%s> matched pattern %d\n", std::string(matched).c_str(),
                 number_);

    const bool splits = !pattern_.split.empty();
    const std::vector<std::string> outputs =
        SLCFormatRetainedText(matched, match, splits ? pattern_.split : pattern_.output, splits);
    if (std::ranges::any_of(outputs,
                            [](const auto& it) { return it.size() >= tokeniser::kLongestText; })) {
      return KXReportError(kOutOfMemory, "SLC: Reformatting retained premise pattern");
    }

    std::vector<TokenPiece> pieces;
    if (splits) {
      pieces = ElementPieces(outputs);
    } else {
      retained_.text = outputs[0];
      trace_.Write("Simple premise retention in token %zu: <%s>\n\n", token_,
                   retained_.text.c_str());
    }
    // Nothing became a token of its own: the pattern is a simple one, or its outputs were empty,
    // invalid or meant for RET. The token then just loses the matched text.
    if (pieces.empty()) {
      token.text = kernel::Trim(before + after);
      return 0;
    }
    // Surroundings without a letter or digit are dropped, so stray punctuation makes no token. "9
    // Sample Road #05-12 Tower" can give four pieces: 9 Sample Road, 05, 12 and Tower.
    if (kernel::HasAlnum(before))
      pieces.insert(pieces.begin(), {std::string(kernel::Trim(before))});
    if (kernel::HasAlnum(after)) pieces.push_back({std::string(kernel::Trim(after))});
    return SplitInto(pieces);
  }

 private:
  // Pairs the outputs with the comma-separated targets by position. What goes beyond the shorter
  // list is left out, with a warning in the trace and no error.
  std::vector<TokenPiece> ElementPieces(const std::vector<std::string>& outputs) {
    const std::vector<std::string_view> targets = kernel::Split(pattern_.capitals, ',');
    std::vector<TokenPiece> pieces;
    for (size_t i = 0; i < std::min(targets.size(), outputs.size()); ++i) {
      const std::string target(targets[i]), text(kernel::Trim(outputs[i]));
      DDFElementCode element;
      DDFParseElement(target, element);
      // RET stands for no element: its output is set aside as plain text and makes no token.
      if (target == "RET") {
        retained_.text = text;
      } else if (!text.empty() && element.object == kAnyElement) {
        trace_.Write("WARNING: Premise retention/splitting: OLT '%s' is invalid. Ignoring. \n",
                     target.c_str());
      } else if (!text.empty()) {
        pieces.push_back({text, element});
      }
      trace_.Write("Premise retention/splitting in token %zu: OLT '%s', output string <%s>\n",
                   token_, target.c_str(), text.c_str());
    }
    if (targets.size() != outputs.size()) {
      trace_.Write(
          "WARNING: Premise retention pattern %dhas different numbers of fields for SPL and CAP\n",
          number_);
    }
    return pieces;
  }

  // Writes the pieces into the token without gaps and cuts them off one after another, so the size
  // of each piece is the place of the next cut. The pieces 9 Sample Road, 05 and 12 are joined to
  // "9 Sample Road0512", which is cut after 13 characters and its rest after 2.
  KXStatus SplitInto(const std::vector<TokenPiece>& pieces) {
    std::string joined;
    for (const TokenPiece& piece : pieces) joined += piece.text;
    if (joined.size() > tokeniser::kLongestText) {
      return KXReportError(kOutOfMemory,
                           "SLC: Building concatenated sub-token text for premise retention");
    }
    // The first piece reuses the token, hence the minus one. Too many tokens are no error: the
    // token stays whole and no parts are recorded.
    if (block_.tokens.size() + pieces.size() - 1 > kMostTokens) {
      trace_.Write("WARNING: Token splitting failed during sub-premise spotting\n\n");
      return 0;
    }

    block_.tokens[token_].text = block_.tokens[token_].raw = joined;
    for (size_t i = 0; i < pieces.size(); ++i) {
      const TokenPiece& piece = pieces[i];
      if (i + 1 < pieces.size()) {
        TOKSplitToken(block_,
                      {.token = token_ + i, .offset = piece.text.size(), .even_if_empty = true});
      }
      if (!piece.element) continue;
      // Looked up after the cut, because each cut changes the block's tokens.
      TOKToken& token = block_.tokens[token_ + i];
      TOKSetTokenItems(token, token.Kind(), {&*piece.element, 1});
      // RetainPart goes by this mark to find the unused items that a retained part covers.
      token.retained = true;
      retained_.parts.push_back({*piece.element, piece.text});
    }
    return 0;
  }

  TOKTokenBlock& block_;
  const tokeniser::Trace& trace_;
  RetainedPremise& retained_;
  const size_t token_;
  const settings::PremiseRetention& pattern_;
  const int number_;  // of the pattern, from 1
};

// True if the part had to be added. An element that the search filled stays as it is, even where
// the texts differ, such as 5 for the part 05.
bool RetainPart(const SLCInstance& instance, const RetainedPremise::Part& part, SLCMatch& match) {
  std::string text;
  if (SLHGetElementText(match.data, part.element, text) && !text.empty()) return false;

  const DDFElementCode& code = part.element;
  instance.TokenTrace().Write("OLT {%d:%d:%d} not returned by search. Retaining value <%s>\n",
                              code.object, code.level, code.tag, part.text.c_str());
  KXAllocating what("SLC: Couldn't insert client parsed SGP/SGF subpremise number");
  SLHAddElementText(match.data, false, code, part.text);
  // The added text no longer counts as unused, so the items of its tokens are consumed. The mark
  // spares other tokens that might hold the same element.
  for (protocol::UnusedItem& item : match.unused) {
    const TOKToken& token = instance.Tokens()[item.token];
    if (token.retained && (token.determined.Holds(code) || token.user.Holds(code))) Consume(item);
  }
  return true;
}

void RetainSimpleText(const SLCInstance& instance, SLCMatch& match) {
  KXAllocating what("SLC: Premise retention post-processing");
  const RetainedPremise& retained = instance.search.retained;
  const settings::PremiseRetention& pattern = *retained.pattern;
  std::string text;
  SLHGetElementText(match.data, pattern.element, text, TextChoice::kKeepItems);
  // With the retained text 05/12, the element text 9 and addLeft the result is "05/12 9". There is
  // no gap if the element was empty or the pattern is a splitting one.
  const std::string gap = text.empty() || !pattern.split.empty() ? "" : " ";
  SLHAddElementText(match.data, false, pattern.element,
                    pattern.addLeft ? retained.text + gap + text : text + gap + retained.text);
  instance.TokenTrace().Write("Simple premise retention: retaining value <%s>\n",
                              retained.text.c_str());
}

}  // namespace

KXStatus SLCRetainPremises(SLCInstance& instance) {
  const std::vector<settings::PremiseRetention>& patterns = instance.settings.record->retention;
  if (patterns.empty() || instance.settings.search_mode <= protocol::SearchMode::kPostcode)
    return 0;

  // Goes from the last token to the first, through each from left to right, and at each place
  // through the patterns in their order. The first hit ends it all, so of two patterns that fit at
  // the same place the earlier one wins.
  for (size_t token = instance.Tokens().size(); token-- > 0;) {
    if (instance.Tokens()[token].consumed) continue;
    // This has to be a copy: Apply tidies the token before it reads the captures, which are views
    // into this text.
    const std::string text = instance.Tokens()[token].text;
    for (size_t start = 0; start < text.size(); ++start) {
      for (const settings::PremiseRetention& pattern : patterns) {
        const auto match =
            SLCMatchRetentionPattern(std::string_view(text).substr(start), pattern.pattern, true);
        if (match) return Retention(instance, token, pattern).Apply(text, start, *match);
      }
    }
  }
  return 0;
}

void SLCRetainPremiseForSingapore(const SLCInstance& instance, SLCMatch& match) {
  using Flags = ElementFlags::Sgp;
  const RetainedPremise& retained = instance.search.retained;
  const bool has_premise = match.IsFull() || (match.match_flags & MatchFlags::kPremisePartial) != 0;
  // Leaves alone an address whose premise was not matched at least in part, and one that already
  // carries kPremiseRetained.
  if (!has_premise || (match.element_flags & Flags::kPremiseRetained) != 0) return;

  for (const RetainedPremise::Part& part : retained.parts) {
    if (RetainPart(instance, part, match)) match.element_flags |= Flags::kPremiseRetained;
  }
  // The plain text is used if the pattern gave no parts. Apply sets the pattern before any text,
  // so the check for a text must come before the pattern is read.
  if (retained.parts.empty() && !retained.text.empty() &&
      retained.pattern->element.object != kAnyElement) {
    RetainSimpleText(instance, match);
    match.element_flags |= instance.settings.Traits().units_are_houses ? Flags::kPremiseRetained
                                                                       : Flags::kSimpleRetention;
  }
}

}  // namespace search_client
