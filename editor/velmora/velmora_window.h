#pragma once

#include "blocks/window/wanted_size.h"
#include "editor/services/window_services.h"
#include "framework/graphics/graphics.h"

class Velmora;
struct Settings;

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

  void OnOpened();  // goes back to full screen, if that was left on
  void Remember();  // the size

 private:
  using Size = blocks::WantedSize::Size;
  Size SizeNow() const;
  Size Pixels() const;
  Size Wanted();
  void Resize(const Size& size, float scale, const Size& wanted);
  void TakeSize(Settings& settings);
  void ResizeWithin(int width, int height, float scale);  // the screen

  Velmora& mVelmora;
  iplug::igraphics::IGraphics& mGraphics;
  blocks::WantedSize mWanted;
};

}  // namespace editor
