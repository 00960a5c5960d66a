/*
 * Keeps the held keys in order of arrival and, apart from them, the order in which they are
 * played. Hold and LetGo change only the first list and the count, so Rebuild has to run before
 * the playing order is read again. Advance moves `position` through that order.
 */
#include "engine/ArpPattern.h"

#include <algorithm>

namespace zarvine {

void ArpPattern::Hold(int key, int velocity) {
  for (int i = 0; i < mCount; ++i) {
    if (mHeld[i].key == key) {
      // A key that is already held keeps its place and only takes the new velocity.
      mHeld[i].velocity = velocity;
      return;
    }
  }
  if (mCount < kKeys) mHeld[mCount++] = {key, velocity};
}

void ArpPattern::LetGo(int key) {
  const auto end = std::remove_if(mHeld.begin(), mHeld.begin() + mCount,
                                  [&](const Note& note) { return note.key == key; });
  mCount = int(end - mHeld.begin());
}

void ArpPattern::Clear() { *this = ArpPattern(); }

bool ArpPattern::IsHeld(int key) const {
  return std::any_of(mHeld.begin(), mHeld.begin() + mCount,
                     [&](const Note& note) { return note.key == key; });
}

void ArpPattern::Rebuild(int type) {
  // Read before the order is overwritten, to find the same note again: at position 1 of 60 64 67,
  // a new key 62 moves the position to 2, where 64 now is.
  const int key = mOrder[position].key;
  std::copy_n(mHeld.begin(), mCount, mOrder.begin());
  if (type != kArpPlayed) {
    std::sort(mOrder.begin(), mOrder.begin() + mCount,
              [](const Note& a, const Note& b) { return a.key < b.key; });
  }
  for (int i = 0; i < mCount; ++i) {
    if (mOrder[i].key == key) {
      position = i;
      return;
    }
  }
  position = std::clamp(position, 0, std::max(mCount - 1, 0));
}

void ArpPattern::ResetPosition(int type) {
  if (mCount == 0) return;
  const bool fromTop = type == kArpDown || type == kArpDownUp;
  position = fromTop ? mCount - 1 : 0;
  mDirection = fromTop ? -1 : 1;
  mFlipCount = 0;
  mFlipFromLow = true;
}

void ArpPattern::FollowPosition(const ArpPattern& other) {
  position = std::clamp(other.position, 0, std::max(mCount - 1, 0));
  mDirection = other.mDirection;
  mFlipCount = other.mFlipCount;
  mFlipFromLow = other.mFlipFromLow;
}

void ArpPattern::Advance(int type, ArpRandom& random) {
  const int n = mCount;
  if (n == 0) return;
  switch (type) {
    case kArpDown:
      position = position > 0 ? position - 1 : n - 1;
      break;
    case kArpUpDown:
    case kArpDownUp:
      // Turns at both ends without repeating them.
      position += mDirection;
      // Three notes give 0 1 2 1 0 1.
      if (position >= n || position < 0) {
        mDirection = position < 0 ? 1 : -1;
        position = position < 0 ? 1 : n - 2;
      }
      break;
    case kArpFlip:
      // Low and high places take turns, and the count moves on after each high one: five notes
      // give 0 4 1 3 2 2, then it starts over.
      position = mFlipFromLow ? mFlipCount : n - mFlipCount - 1;
      if (!mFlipFromLow && ++mFlipCount >= (n + 1) / 2) mFlipCount = 0;
      mFlipFromLow = !mFlipFromLow;
      break;
    case kArpRandom:
      position = int(random.Draw() * n);
      break;
    case kArpPoly:
      position = 0;
      break;
    default:
      position = (position + 1) % n;
  }
  // A single note needs this: the turn above takes it to -1 or 1.
  position = std::clamp(position, 0, n - 1);
}

}  // namespace zarvine
