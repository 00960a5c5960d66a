#include <gtest/gtest.h>

#include "support/ScratchFolder.h"

// Every test program gets data folders of its own: none reads or writes what belongs to the user.
int main(int argc, char** argv) {
  const ScratchFolder data;
  setenv("XDG_DATA_HOME", data.Path().c_str(), 1);
  setenv("XDG_DATA_DIRS", data.Path().c_str(), 1);
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
