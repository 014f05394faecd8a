#include "apps/zelfind/engine/univ_state.h"

#include <algorithm>

bool CTokeniser::GetField(size_t index, std::string& field, char separator) {
  if (separator != 0) separator_ = separator;
  field.clear();
  size_t start = 0;
  for (; index > 0; --index) {
    start = text_.find(separator_, start);
    if (start == text_.npos) return false;
    ++start;
  }
  field = text_.substr(start, text_.find(separator_, start) - start);
  return true;
}

std::string CTokeniser::Field(size_t index) {
  std::string field;
  GetField(index, field);
  return field;
}

std::string_view CSearchResult::MainText() const {
  return std::string_view(text).substr(0, text.find('\t'));
}

std::string_view CSearchResult::RightText() const {
  const size_t tab = text.find('\t');
  return tab == text.npos ? std::string_view() : std::string_view(text).substr(tab + 1);
}

std::string CSearchResult::WholeText() const {
  std::string whole;
  for (const char c : text) c == '\t' ? whole.append("  ") : whole.append(1, c);
  return whole;
}

void CUnivState::RemoveEngine(int number) {
  const auto last =
      std::ranges::find(engines.rbegin(), engines.rend(), number, &XEngineInfo::number);
  if (last != engines.rend()) engines.erase(std::prev(last.base()));
}
