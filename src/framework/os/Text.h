#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace iplug {

constexpr char32_t kReplacementCharacter = 0xFFFD;  // stands for what can't be decoded

// UTF-8. Texts from outside may hold any bytes.
bool IsValidUtf8(std::string_view text);
void AppendUtf8(std::string& text, char32_t character);

// Takes the first character off `text`; each invalid byte counts as one kReplacementCharacter.
char32_t TakeCharacter(std::string_view& text);

std::string WideToUtf8(std::u16string_view wide);  // a lone surrogate becomes U+FFFD
std::u16string Utf8ToWide(std::string_view text);  // "" when the text isn't valid UTF-8
// UTF-8 as it is, all else as Windows-1252, or as DOS wrote it.
std::string DecodeBytes(std::string_view bytes);
std::string DecodeDosBytes(std::string_view bytes);
std::string ToLowerAscii(std::string_view text);
std::string ToUpperAscii(std::string_view text);
// The text without case and blanks, in which a typed one may differ.
std::string Essence(std::string_view text);
std::string ToUpper(std::string_view text);  // of every language
// The start of a text, at most `count` bytes, without a character that they would cut.
std::string_view FirstBytes(std::string_view text, size_t count);
std::string_view Trimmed(std::string_view text);  // without the blanks and line ends around it
// Decodes a path out of an address: "%20" becomes a blank. "%00" stays, since it would end the path
// for the system.
std::string DecodePercent(std::string_view text);

// The number at the start of a text, after blanks, always with a point. None when there is no
// number, or none that the type can hold.
std::optional<double> ParseDouble(std::string_view text);
std::optional<int> ParseInt(std::string_view text);
std::optional<double> ParseTyped(std::string text);  // by a person: also with a comma
// What stands behind the number at the start of a text: "ms" in "1e-05ms".
std::string_view AfterNumber(std::string_view text);

// Always with a point, and never "-0".
std::string FormatFixed(double value, int decimals);
std::string FormatG(double value);  // like "%g": up to 6 digits

}  // namespace iplug
