#pragma once

#include "blocks/window/wanted_size.h"
#include "editor/services/window_services.h"
#include "framework/graphics/graphics.h"

class Velmora;

namespace editor {

class VelmoraWindow final : public WindowServices {
 public:
  VelmoraWindow(Velmora& velmora, iplug::igraphics::IGraphics& graphics)
      : mVelmora(velmora), mGraphics(graphics) {}

  float Scale() const override { return mGraphics.DrawScale(); }
  void SetScale(float scale) override;
  float FirstScale() const override;
  void SetFirstSize() override;
  void SetSize(int width, int height) override;
  bool IsFullScreen() const override;
  void ToggleFullScreen() override;
  TopPanel ShownTopPanel() const override;
  void ShowTopPanel(TopPanel panel) override;
  bool IsBottomCollapsed() const override;
  void CollapseBottom(bool collapse) override;
  void Follow() override;

  void OnOpened();  // fills the screen, if it was left so
  void Remember();  // for the next start

 private:
  using Size = blocks::WantedSize::Size;
  struct Shape {
    Size pixels;
    bool fillsScreen = false;
    bool operator==(const Shape&) const = default;
  };
  Size Pixels() const;
  bool IsMaximized() const;
  bool FillsScreen() const { return IsFullScreen() || IsMaximized(); }
  void Resize(const Size& wanted, float scale);
  void TakeNote();

  Velmora& mVelmora;
  iplug::igraphics::IGraphics& mGraphics;
  // How large the window is when it doesn't fill the screen: compared by its pixels, since these are what the
  // desktop brings back.
  blocks::WantedSize mNormal;
  float mChosenAt = 0, mMadeAt = 0;  // the scales at which it was chosen, and at which the pixels were made
  Shape mSeen;
  double mSeenSince = 0;
  bool mIsNoted = false;
};

}  // namespace editor
