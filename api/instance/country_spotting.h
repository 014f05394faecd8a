// Chooses the data for an address by the country that it names, among those of the setting
// CountryBase.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "api/pool/config.h"
#include "api/pool/data_store.h"
#include "engine/tokeniser/country_spotting.h"

namespace api {

[[nodiscard]] KXStatus RefuseWithoutCountryFile();

class CountrySpotting {
 public:
  // CountryBase and the input layout are the instance's own; the rest comes from the settings. A
  // missing country file is no failure, but leaves it closed.
  [[nodiscard]] KXStatus Open(CConfig& settings, CConfig& own);
  bool IsOpen() const { return spotter_ != nullptr; }

  // The ID is empty when no data fit.
  [[nodiscard]] KXStatus Choose(std::string_view text, std::span<const CSimpleDataSet> sets,
                                std::string* id) const;

 private:
  bool IsBase(std::string_view code) const;
  TOKCountryRow DefaultCountry() const;
  [[nodiscard]] KXStatus FindData(const TOKCountryRow& country,
                                  std::span<const CSimpleDataSet> sets, std::string* id) const;

  CSPInstancePtr spotter_;
  std::vector<std::string> bases_;  // sorted
  char delimiter_ = '|';            // between the lines of a form
  bool revert_ = false;  // a country without data gets no answer, instead of the default country's
};

}  // namespace api
