// What a built-in set answers for one address. Only tests include this.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/format/addenza/builtin_sets.h"

struct BuiltinAnswer {
  KXStatus status = 0;
  std::vector<std::string> values = {};  // none when it failed

  friend bool operator==(const BuiltinAnswer&, const BuiltinAnswer&) = default;
};

// What the set leaves in kept belongs to the caller, so passing the same pointer again shows how a
// second answer behaves with it.
inline BuiltinAnswer AnswerOf(const addenza::BuiltinSet& set, const UFElementData& data,
                              std::shared_ptr<void>& kept) {
  // A named local, because result points to it for as long as it is read.
  const AddenzaSetDef definition = addenza::DescribeBuiltinSet(set);
  const AddenzaLookupKey key{.data = &data};
  AddenzaSetResult result{.set = &definition};
  addenza::AnswerBuiltinSet(set, {&key, 1}, kept, result);
  BuiltinAnswer answer{.status = result.status};
  // Line boundaries are lost here: lines "128", "Urban" and "009", "None" give four values in a
  // row.
  for (const AddenzaResultLine& line : result.lines) {
    for (const AddenzaFieldValue& value : line.values) answer.values.push_back(value.text);
  }
  return answer;
}

inline BuiltinAnswer AnswerOf(const addenza::BuiltinSet& set, const UFElementData& data) {
  std::shared_ptr<void> kept;
  return AnswerOf(set, data, kept);
}
