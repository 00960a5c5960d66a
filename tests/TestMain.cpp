#include <gtest/gtest.h>

#include "support/UserFolder.h"

int main(int argc, char** argv) {
  const UserFolder user;
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
