// An open dictionary that tells in a line what a search reports. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/indexes/dictionary/dictionary.h"
#include "kernel/text/text.h"

namespace dictionary {

class TestDictionary {
 public:
  TestDictionary(const std::string& directory, const std::vector<BKSIndexDescriptor>& indexes,
                 const settings::Habits* habits = &settings::HabitsOf({})) {
    BKSOpenRequest open{.directory = directory.c_str(), .indexes = indexes, .habits = habits};
    open.progress = [this] { return progress(); };
    open.match = [this](BKSMatchReport& report) { return Note(report); };
    opened = BKSDispatch(open);
    instance = std::move(open.instance);
  }

  // "58/1 [0'2' -]": position, member, and for each term its differences and its number.
  std::string Find(const std::vector<BKSSearchTerm>& terms, uint16_t not_found = 0,
                   indexes::SearchWork* work = nullptr) {
    reports_.clear();
    positions.clear();
    KXBKSSearch_t search{instance.get(), terms, not_found, deadline, work};
    const KXStatus status = BKSDispatch(search);
    return status != 0 ? std::to_string(status) : std::string(kernel::Trim(reports_));
  }
  // Terms between commas.
  std::string Find(std::string_view line, uint16_t max_differences = 0, uint16_t not_found = 0,
                   indexes::SearchWork* work = nullptr) {
    std::vector<BKSSearchTerm> terms;
    for (const std::string_view text : kernel::Split(line, ',')) {
      terms.push_back({.text = text, .max_differences = max_differences});
    }
    return Find(terms, not_found, work);
  }

  KXStatus opened = 0;
  OwnedInstance instance;
  const Clock::time_point* deadline = nullptr;
  std::function<KXStatus()> progress = [] { return 0; };
  bool accepts = true;
  std::vector<uint32_t> positions;

 private:
  KXStatus Note(BKSMatchReport& report) {
    positions.push_back(report.position);
    if (report.index != 0) reports_ += std::to_string(report.index) + ":";
    reports_ += std::to_string(report.position);
    if (report.member >= 0) reports_ += "/" + std::to_string(report.member);
    for (const BKSTermMatch& term : report.terms) {
      reports_ += &term == report.terms.data() ? " [" : " ";
      reports_ += term.TookPart() ? std::to_string(term.differences) : "-";
      if (!term.non_indexed_word.empty())
        reports_ += "'" + std::string(term.non_indexed_word) + "'";
    }
    reports_ += "] ";
    report.accepted = accepts;
    return 0;
  }

  std::string reports_;
};

}  // namespace dictionary
