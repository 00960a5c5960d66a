/*
 * Keeps a host rendering on a second thread, so that a test can work on the same plug-in
 * meanwhile.
 */
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <thread>

#include "support/TestHost.h"

// Plays notes in a thread of its own while it lives.
class Player {
 public:
  explicit Player(TestHost& host)
      : mThread([this, &host] {
          for (int i = 0; !mDone; ++i) {
            host.Note(40 + i % 40, 100, 0, 512);
            const Sound sound = host.Render(256, 128);
            for (const auto& channel : sound.channels) {
              for (double x : channel) ASSERT_TRUE(std::isfinite(x) && std::abs(x) <= 8);
            }
          }
        }) {}
  ~Player() {
    mDone = true;
    mThread.join();
  }

 private:
  // Declared before mThread, because members are initialised in this order and the thread reads it
  // at once.
  std::atomic<bool> mDone{false};
  std::thread mThread;
};
