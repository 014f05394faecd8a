// What people write into the fields of an address besides the address.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace lldbuild {

class CountryWords;

// Takes the first telephone number, mail address or website off, and returns it with what belongs
// to it: "Tel. 01234 567890", and "Ann 01234 567890" if Ann may be its owner. Empty when there is
// none.
std::string TakeContact(std::string& text, const CountryWords& words,
                        const std::function<bool(std::string_view)>& may_be_owner);
// Takes an amount off with what it counts, whose comma parts no texts: "22,500L tank". Empty when
// there is none; "2,114A" is a flat and its house.
std::string TakeAmount(std::string& text);
// "Mill Lane" for "- Mill Lane,"
std::string_view WithoutSigns(std::string_view name);
// Whether it says how large something is: "Lounge 4.2 x 3.6"
bool HasSize(std::string_view text);
// Whether it only fills a field: "-", "n/a", "NULL".
bool SaysNothing(std::string_view text, const CountryWords& words);
bool IsYear(std::string_view text);
// Whether it is a day, "1/2/19", also as spreadsheets write the "2/3" that they take for one:
// "2-Mar".
bool IsDate(std::string_view text, const CountryWords& words);
// Whether a word tells when somebody is there: "Wed-Sat", "8.30-5", and "9-5", which may be a house
// as well.
bool IsTime(std::string_view word, const CountryWords& words);
// "€20", "$15" and "10%"
bool IsAmount(std::string_view word);
// Takes the first text in brackets off, and returns what they hold: "formerly 14". Empty when there
// is none.
std::string TakeBrackets(std::string& text);

}  // namespace lldbuild
