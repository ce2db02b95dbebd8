#include <gtest/gtest.h>

#include "tests/vst3_host/host.h"
#include "tests/x_server/x_server.h"

namespace {

constexpr int kMasterVolume = 2200;

TEST(EffectEditor, OpensWholeAndReadableAndTurnsTheVolume) {
  XServer x;
  ASSERT_TRUE(x.IsUp()) << "Xvfb did not start";
  host::Loop loop;
  host::Module module(PLUGINS "/VelmoraFX.vst3");
  host::Instance plug(module);
  host::Editor editor(plug, loop);
  ASSERT_TRUE(editor.IsOpen());
  EXPECT_LE(editor.size.right, XServer::kWidth);
  EXPECT_LE(editor.size.bottom, XServer::kHeight);
  EXPECT_GT(editor.size.right, 900);
  x.UseWindow(editor.Window());
  x.MovePointer(editor.size.right * 72 / 1740, editor.size.right * 61 / 1740);
  x.Button(1, true);
  for (int i = 0; i < 5; ++i) {
    loop.Run(20);
    x.MovePointerBy(0, 10);
  }
  EXPECT_TRUE(loop.RunUntil([&] { return plug.Get(kMasterVolume) < 0.45; }));
  x.Button(1, false);
  loop.Run(50);
  const auto said = plug.handler.Take();
  EXPECT_EQ(said.front(), "begin 2200");
  EXPECT_EQ(said.back(), "end 2200");
}

}  // namespace
