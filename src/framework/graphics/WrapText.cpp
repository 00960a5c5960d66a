/*
 * Breaks a text into lines greedily: a word joins the last line while the measured result fits,
 * else it begins a new one.
 */
#include "framework/graphics/WrapText.h"

#include <algorithm>

namespace iplug::igraphics {

std::vector<std::string> WrapText(const Canvas& canvas, const IText& style, const std::string& text,
                                  float width) {
  const auto fits = [&](const std::string& line) {
    return canvas.MeasureText(style, line).width <= width;
  };
  const auto isInside = [](const std::string& word, size_t i) {  // of a character
    // UTF-8 bytes of the form 10xxxxxx continue a character, so a cut never falls inside one.
    return i < word.size() && (word[i] & 0xC0) == 0x80;
  };
  std::vector<std::string> lines(1);
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find_first_of(" \n", start), text.size());
    std::string word = text.substr(start, end - start);
    const std::string longer = lines.back().empty() ? word : lines.back() + " " + word;
    if (fits(longer)) {
      lines.back() = longer;
    } else {
      if (!lines.back().empty()) lines.emplace_back();
      while (!fits(word)) {
        size_t cut = 0, next = 0;  // from the front: the word may be a whole file
        do {
          cut = next;
          // Takes at least one whole character, even if that is too wide, so that the word shrinks
          // each time round.
          do ++next;
          while (isInside(word, next));
        } while (cut == 0 || fits(word.substr(0, next)));
        lines.back() = word.substr(0, cut);
        word.erase(0, cut);
        lines.emplace_back();
      }
      lines.back() = word;
    }
    // A line feed at the very end leaves an empty last line: "a\n" gives "a" and "".
    if (end < text.size() && text[end] == '\n') lines.emplace_back();
    start = end + 1;
  }
  return lines;
}

}  // namespace iplug::igraphics
