#pragma once

#include <gtest/gtest.h>

#include "tests/x_server/x_server.h"

// Tests that share a screen: a new one for each would take longer than most of them.
class XServerTest : public testing::Test {
 protected:
  static void SetUpTestSuite() { x = new XServer; }
  static void TearDownTestSuite() {
    delete x;
    x = nullptr;
  }
  inline static XServer* x = nullptr;
};
