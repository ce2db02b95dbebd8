/*
 * Asks the free functions what is open, after presses on the window's buttons and again once the
 * window is gone, and checks that shared files are handed over in order.
 */
#include "editor/velmora/window_queries.h"

#include <gtest/gtest.h>

#include "editor/open_window.h"
#include "editor/shared_files.h"

namespace editor {
namespace {

TEST(WindowQueries, TellWhatIsOpenWhileThereIsAWindow) {
  // A value no call has written: it shows that a call returning false leaves the edges alone. Null
  // stands for edges the caller doesn't want.
  float left = -1, right = -1;
  {
    OpenVelmora open;
    const auto press = [&](int tag) { open.Window().Click(*open.Graphics().GetControlWithTag(tag)); };
    EXPECT_FALSE(Velmora_GetModalOverlayActive());
    EXPECT_FALSE(
        Velmora_GetFXOverlayRects(&left, nullptr, &right, nullptr, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(left, -1);
    press(Tag::kEffects);
    EXPECT_TRUE(Velmora_GetFXOverlayActive());
    EXPECT_TRUE(
        Velmora_GetFXOverlayRects(&left, nullptr, &right, nullptr, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(right - left, 1740);
    press(Tag::kEffects);
    press(Tag::kSong);
    EXPECT_TRUE(Velmora_GetRoutingMatrixOverlayActive());
    EXPECT_EQ(Velmora_GetRoutingMatrixOverlayTag(), 9961);
    press(Tag::kSettings);
    EXPECT_TRUE(Velmora_GetModalOverlayActive());
  }
  // The window went with the scope above, and the functions still have to answer.
  EXPECT_FALSE(Velmora_GetModalOverlayActive());
  EXPECT_FALSE(
      Velmora_GetFXOverlayRects(&left, nullptr, &right, nullptr, nullptr, nullptr, nullptr, nullptr));
  EXPECT_EQ(Velmora_GetRoutingMatrixOverlayTag(), 9963);
}

TEST(WindowQueries, SharedFilesWaitForTheirTurn) {
  Velmora_SetPendingShareURL("/a.wav");
  // Null adds nothing and doesn't drop the file already waiting. Taking the files empties the
  // list.
  Velmora_SetPendingShareURL(nullptr);
  Velmora_SetPendingShareURL("/b.wav");
  EXPECT_EQ(TakeSharedFiles(), (std::vector<std::string>{"/a.wav", "/b.wav"}));
  EXPECT_TRUE(TakeSharedFiles().empty());
}

}  // namespace
}  // namespace editor
