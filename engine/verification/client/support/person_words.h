// Which words of a name say that it is a person's: "Mr", "Hans-Peter" and "J" stand before a
// surname. Firms and buildings have none of them, and nor has a mere surname: whether that is a
// firm's, the vocabulary and the data tell.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/records/matching_record.h"
#include "engine/settings/vocabulary.h"

namespace support {

// The letters, digits and hyphens of each word: none for "&" and "-".
std::vector<std::string> WordsOfName(std::string_view name);

class PersonWords {
 public:
  // Both must outlive this.
  PersonWords(const DDFVelmoraSettings& lists, const settings::Vocabulary& words)
      : lists_(lists), words_(words) {}

  // "Hans-Peter" is one too.
  bool IsForename(std::string_view word) const {
    return lists_.forenames.Find(word.substr(0, word.find('-'))) != nullptr;
  }
  // The data list "The" with the titles, for "The Hon J Specimen".
  bool IsTitle(std::string_view word) const {
    return lists_.titles.Find(word) != nullptr && !words_.Has(settings::WordKind::kArticle, word);
  }
  // Whether a surname may follow.
  bool IsGiven(std::string_view word) const {
    return word.size() <= 1 || IsTitle(word) || IsForename(word) ||
           words_.Has(settings::WordKind::kAnd, word);
  }
  // "Specimen, Jo", "J Specimen" and "Specimen J", but not "Pret A Manger".
  bool NamePerson(std::string_view name) const;
  // Whether both belong to one name: "Specimen, Jo", and "Mr J" in a field beside "Specimen".
  bool AreOneName(std::string_view part, std::string_view next) const;
  // What follows somebody's given names and surname, or nothing: the "Willow Barn" of "Kim Other
  // Willow Barn". But a single word may be the surname, as in "Kim Other Green".
  std::string_view BehindPerson(std::string_view text) const;

 private:
  const DDFVelmoraSettings& lists_;
  const settings::Vocabulary& words_;
};

}  // namespace support
