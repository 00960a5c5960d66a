#pragma once

#include <cstddef>
#include <utility>

namespace zarvine {

// A stretch of zeros that takes address space at once and real memory page by page, as it is first
// written. Throws std::bad_alloc when there is no address space left.
class ZeroPages {
 public:
  ZeroPages() = default;
  explicit ZeroPages(size_t bytes);
  ZeroPages(ZeroPages&& other) noexcept { *this = std::move(other); }
  ZeroPages& operator=(ZeroPages&& other) noexcept {
    std::swap(mData, other.mData);
    std::swap(mBytes, other.mBytes);
    std::swap(mIsTouched, other.mIsTouched);
    return *this;
  }
  ~ZeroPages();

  // Takes the real memory at once and keeps what stands there: the first write to a page may cost
  // more than a frame lasts.
  void Touch();

  // Few of its pages will ever be written: the first write then doesn't clear 2 MB at once, which
  // lasts longer than a short buffer.
  void StaySparse() const;

  void* Data() const { return mData; }
  size_t Bytes() const { return mBytes; }

 private:
  void* mData = nullptr;
  size_t mBytes = 0;
  bool mIsTouched = false;
};

// Touches a part of such memory, which others may read and write meanwhile. Any thread but the
// audio thread.
void TakePages(void* data, size_t bytes);

}  // namespace zarvine
