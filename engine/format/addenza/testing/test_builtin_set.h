// What sets answer for one address, in forms that are easy to compare. Only tests include this.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/format/addenza/builtin/builtin_sets.h"

struct BuiltinAnswer {
  KXStatus status = 0;
  std::vector<std::string> values = {};  // none when it failed

  friend bool operator==(const BuiltinAnswer&, const BuiltinAnswer&) = default;
};

// Asks for a single key, so result describes just this address. The caller holds kept and decides
// whether the next call starts with it or with an empty pointer.
inline BuiltinAnswer AnswerOf(const addenza::BuiltinSet& set, const UFElementData& data,
                              std::shared_ptr<void>& kept) {
  const AddenzaSetDef definition = addenza::DescribeBuiltinSet(set);
  const AddenzaLookupKey key{.data = &data};
  AddenzaSetResult result{.set = &definition};
  addenza::AnswerBuiltinSet(set, {&key, 1}, kept, result);
  BuiltinAnswer answer{.status = result.status};
  for (const AddenzaResultLine& line : result.lines) {
    // Values are appended in line order without a mark between lines; LookUp shows where a line
    // ends.
    for (const AddenzaFieldValue& value : line.values) answer.values.push_back(value.text);
  }
  return answer;
}

// Starts with an empty pointer and drops it on return, so nothing is carried from one call to the
// next.
inline BuiltinAnswer AnswerOf(const addenza::BuiltinSet& set, const UFElementData& data) {
  std::shared_ptr<void> kept;
  return AnswerOf(set, data, kept);
}

inline std::vector<std::string> Codes(std::span<const AddenzaSetDef> sets) {
  std::vector<std::string> codes;
  for (const AddenzaSetDef& set : sets) codes.push_back(set.code);
  return codes;
}

// All results as one text, "GBRDEM=128,Urban|009,None; GBRGMN=-2302", or the lookup's error.
inline std::string LookUp(AddenzaSets& sets, const AddenzaLookupKey& key,
                          bool suppression = false) {
  std::span<const AddenzaSetResult> results;
  const KXStatus status = sets.Lookup({&key, 1}, suppression, &results);
  // An error becomes the start of the text; a status of 0 adds nothing, so no results and no error
  // give an empty text.
  std::string text = status != 0 ? std::to_string(status) : "";
  for (const AddenzaSetResult& result : results) {
    text += (text.empty() ? "" : "; ") + result.set->code + "=";
    if (result.status != 0) text += std::to_string(result.status);
    for (const AddenzaResultLine& line : result.lines) {
      // Compares positions, not contents, so a later line that equals the first one still gets its
      // separator.
      if (&line != &result.lines.front()) text += '|';
      for (const AddenzaFieldValue& value : line.values) {
        if (&value != &line.values.front()) text += ',';
        text += value.text;
      }
    }
  }
  return text;
}

// Builds the reference from the address itself. Both the reference and the key live until the
// lookup has returned its text.
inline std::string LookUp(AddenzaSets& sets, const UFElementData& data, bool suppression = false) {
  LL2DataRef reference;
  LL2BuildDataRef(data, reference);
  return LookUp(sets, AddenzaLookupKey{.data = &data, .reference = &reference}, suppression);
}
