#pragma once

#include <algorithm>
#include <random>
#include <string>

// The file with up to eight other bytes, half of them among the last `end`, and sometimes cut
// short.
inline std::string Damaged(std::string file, size_t end, std::mt19937& random) {
  for (size_t changes = 1 + random() % 8; changes > 0; --changes) {
    const size_t size = random() % 2 ? file.size() : std::min(file.size(), end);
    file[file.size() - 1 - random() % size] = char(random());
  }
  if (random() % 4 == 0) file.resize(random() % file.size());
  return file;
}
