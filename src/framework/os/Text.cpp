/*
 * Converts text between UTF-8, UTF-16 and single-byte code pages, changes its case, cuts it, and
 * reads and writes numbers. DecodeSequence is the one judge of UTF-8, and its callers differ in
 * how they take a broken sequence: IsValidUtf8 rejects the text, TakeCharacter replaces a byte,
 * and DecodeBytes and DecodeDosBytes read the whole text anew in a code page. Numbers pass through
 * from_chars and to_chars, which ignore the locale, so a host that sets a decimal comma changes
 * nothing.
 */
#include "framework/os/Text.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>

namespace iplug {

namespace {

// Length of the valid sequence at the start of a text that isn't empty, 0 when it is broken.
// Overlong forms, surrogates and values above U+10FFFF are broken.
size_t DecodeSequence(std::string_view text, char32_t& character) {
  const auto byte = [&](size_t i) { return uint8_t(text[i]); };
  const uint8_t lead = byte(0);
  if (lead < 0x80) {
    character = lead;
    return 1;
  }
  const size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
  // 0x80..0xBF only continue a character, 0xC0 and 0xC1 could only begin overlong forms, and leads
  // above 0xF4 would exceed U+10FFFF.
  if (lead < 0xC2 || lead > 0xF4 || text.size() < length) return 0;
  // The mask keeps the payload of the lead byte, 4 bits for a length of 3. E2 82 AC gives 2, then
  // 0x82, then 0x20AC.
  character = char32_t(lead & (0x7F >> length));
  for (size_t i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
    character = character << 6 | (byte(i) & 0x3F);
  }
  // Indexed by length: the smallest value that needs so many bytes. E0 80 80 decodes to 0, which
  // is below 0x800 and therefore overlong.
  constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
  const bool surrogate = character >= 0xD800 && character < 0xE000;
  return character < kSmallest[length] || character > 0x10FFFF || surrogate ? 0 : length;
}

// What Windows-1252 has in place of the control characters 0x80..0x9F.
constexpr char16_t kWindows1252[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// Code page 850 from 0x80 on. Code page 437 has its letters at the same places.
constexpr std::u16string_view kDos =
    u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐"
    u"└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗¾¶§÷¸°¨·¹³²■\u00A0";

template <typename Number>
std::optional<Number> ParseLeading(std::string_view text) {
  const size_t start = text.find_first_not_of(" \t\r\n\v\f");
  if (start == std::string_view::npos) return {};
  text.remove_prefix(start);
  // from_chars takes no plus sign, so one is skipped here; before a minus it stays, which makes
  // "+-5" fail. What follows the number is ignored: "12ms" gives 12.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  Number value{};
  const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
  if (result.ec != std::errc()) return {};
  return value;
}

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  // Setting bit 32 turns "A".."F" into "a".."f".
  const char lower = char(c | 32);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

}  // namespace

bool IsValidUtf8(std::string_view text) {
  char32_t character;
  while (!text.empty()) {
    const size_t length = DecodeSequence(text, character);
    if (length == 0) return false;
    text.remove_prefix(length);
  }
  return true;
}

// Expects a value up to U+10FFFF and doesn't check it. U+20AC has two following bytes: the lead is
// 0xE0 | 2, then come 0x82 and 0xAC.
void AppendUtf8(std::string& text, char32_t character) {
  if (character < 0x80) {
    text += char(character);
    return;
  }
  const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  text += char(kLead[following] | character >> (6 * following));
  for (int i = following - 1; i >= 0; --i) text += char(0x80 | (character >> (6 * i) & 0x3F));
}

// The text must not be empty, since its first byte is read unasked. A loop over a text always
// ends, as at least one byte goes each time.
char32_t TakeCharacter(std::string_view& text) {
  char32_t character = kReplacementCharacter;
  const size_t length = DecodeSequence(text, character);
  text.remove_prefix(length == 0 ? 1 : length);
  // A failed decoding may have left a partial value in the variable, so the replacement is chosen
  // again here.
  return length == 0 ? kReplacementCharacter : character;
}

std::string WideToUtf8(std::u16string_view wide) {
  std::string text;
  text.reserve(wide.size());
  for (size_t i = 0; i < wide.size(); ++i) {
    char32_t character = wide[i];
    if (character >= 0xD800 && character < 0xE000) {
      const bool pair =
          character < 0xDC00 && i + 1 < wide.size() && (wide[i + 1] & 0xFC00) == 0xDC00;
      // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. The increment takes the second half,
      // so that the loop doesn't meet it as a lone surrogate.
      character = pair ? 0x10000 + ((character - 0xD800) << 10) + (wide[++i] - 0xDC00)
                       : kReplacementCharacter;
    }
    AppendUtf8(text, character);
  }
  return text;
}

std::u16string Utf8ToWide(std::string_view text) {
  if (!IsValidUtf8(text)) return {};
  std::u16string wide;
  wide.reserve(text.size());
  while (!text.empty()) {
    const char32_t character = TakeCharacter(text);
    if (character < 0x10000) {
      wide += char16_t(character);
    } else {
      wide += char16_t(0xD800 + ((character - 0x10000) >> 10));
      // Subtracting 0x10000 is needless here, as it doesn't touch the lower ten bits.
      wide += char16_t(0xDC00 + (character & 0x3FF));
    }
  }
  return wide;
}

std::string DecodeBytes(std::string_view bytes) {
  // The text is judged as a whole: a single broken byte makes every byte count as a character of
  // its own, even those that form valid UTF-8.
  if (IsValidUtf8(bytes)) return std::string(bytes);
  std::string text;
  for (const char byte : bytes) {
    const auto code = uint8_t(byte);
    // From 0xA0 on, Windows-1252 agrees with Unicode, so the byte is the character itself.
    AppendUtf8(text, code >= 0x80 && code < 0xA0 ? kWindows1252[code - 0x80] : code);
  }
  return text;
}

std::string DecodeDosBytes(std::string_view bytes) {
  if (IsValidUtf8(bytes)) return std::string(bytes);
  std::string text;
  for (const char byte : bytes) {
    const auto code = uint8_t(byte);
    AppendUtf8(text, code < 0x80 ? code : kDos[code - 0x80]);
  }
  return text;
}

std::string ToLowerAscii(std::string_view text) {
  std::string lower(text);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

std::string Essence(std::string_view text) {
  std::string essence = ToLowerAscii(text);
  // Removes only the space character; tabs stay. "Grand Piano" becomes "grandpiano".
  std::erase(essence, ' ');
  return essence;
}

std::string ToUpperAscii(std::string_view text) {
  std::string upper(text);
  for (char& c : upper)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  return upper;
}

std::string ToUpper(std::string_view text) {
  // Created once and kept for the whole run, independent of the locale that the host has set.
  // Where the system lacks it, only ASCII letters change.
  static const locale_t everyLanguage = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  if (!everyLanguage) return ToUpperAscii(text);
  std::string upper;
  while (!text.empty()) {
    const char32_t character = TakeCharacter(text);
    // towupper_l maps one character to one character and can't produce the two letters.
    if (character == U'ß') {
      upper += "SS";
    } else {
      AppendUtf8(upper, char32_t(towupper_l(wint_t(character), everyLanguage)));
    }
  }
  return upper;
}

std::string_view FirstBytes(std::string_view text, size_t count) {
  // Past this check text[count] exists. If it continues a character, the cut would split that one,
  // so count goes back to its lead byte: "aé" cut to 2 bytes gives "a".
  if (text.size() <= count) return text;
  while (count > 0 && (uint8_t(text[count]) & 0xC0) == 0x80) --count;
  return text.substr(0, count);
}

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  const size_t first = text.find_first_not_of(kBlanks);
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

std::string DecodePercent(std::string_view text) {
  std::string decoded;
  while (!text.empty()) {
    const bool escapes = text[0] == '%' && text.size() > 2;
    const int high = escapes ? HexDigit(text[1]) : -1, low = escapes ? HexDigit(text[2]) : -1;
    // The sum is 0 only for "%00". Incomplete or wrong escapes stay as they are, and nothing is
    // decoded twice: "%2541" becomes "%41".
    const bool isByte = high >= 0 && low >= 0 && high + low > 0;
    decoded += isByte ? char(high * 16 + low) : text[0];
    text.remove_prefix(isByte ? 3 : 1);
  }
  return decoded;
}

std::optional<double> ParseDouble(std::string_view text) {
  const auto value = ParseLeading<double>(text);
  // "inf" and "nan" parse as doubles, but don't count as numbers here.
  return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<int> ParseInt(std::string_view text) { return ParseLeading<int>(text); }

std::optional<double> ParseTyped(std::string text) {
  // Every comma becomes a point, so none separates thousands: "1,000" is 1.
  std::replace(text.begin(), text.end(), ',', '.');
  return ParseDouble(text);
}

std::string_view AfterNumber(std::string_view text) {
  // Takes any run of signs, points and digits without checking that it forms a number. Blanks in
  // front aren't skipped: the text then comes back whole.
  const size_t length = std::min(text.find_first_not_of("+-.0123456789"), text.size());
  std::string_view rest = text.substr(length);
  if (length == 0 || !rest.starts_with('e')) return rest;
  // In "e-05ms" the digits run from 2 to 4, which leaves "ms". In "em" no digit follows, so both
  // positions are 1 and the "e" stays part of the unit.
  const size_t exponent = rest.find_first_not_of("+-", 1);
  const size_t end = std::min(rest.find_first_not_of("0123456789", exponent), rest.size());
  return exponent < end ? rest.substr(end) : rest;  // many a unit begins with an "e", too
}

std::string FormatFixed(double value, int decimals) {
  char text[400];  // the largest double has 309 digits before the point
  const auto end =
      std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals);
  const std::string_view written(text, size_t(end.ptr - text));
  // Rounding can leave a sign without a value: -0.004 with two decimals is written "-0.00" and
  // returned as "0.00".
  const bool onlyZeros = written.find_first_not_of("-0.") == std::string_view::npos;
  return std::string(onlyZeros && written[0] == '-' ? written.substr(1) : written);
}

std::string FormatG(double value) {
  char digits[32];
  // Six digits, a sign, a point and an exponent such as "e-308" take 13 characters at most, well
  // within the buffer.
  const auto end =
      std::to_chars(digits, digits + sizeof digits, value, std::chars_format::general, 6);
  return std::string(digits, end.ptr);
}

}  // namespace iplug
