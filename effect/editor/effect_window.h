#pragma once

#include "blocks/window/wanted_size.h"
#include "blocks/window/window_size.h"
#include "effect/velmora_fx.h"
#include "framework/graphics/graphics.h"

namespace velmora_fx {

// The host is asked for each size, and may give another one.
class EffectWindow final : public blocks::WindowSize {
 public:
  EffectWindow(VelmoraFX& plugin, iplug::igraphics::IGraphics& graphics);

  float Scale() const override { return mGraphics.DrawScale(); }
  void SetScale(float scale) override;
  float FirstScale() const override { return First().scale; }
  void SetFirstSize() override;
  void SetSize(int width, int height) override;
  // The next window to open, on whatever track, begins with what was chosen last in any of them. So it is
  // kept as soon as it rests, and one that nobody has touched keeps nothing.
  void OnIdle();
  void Remember();

 private:
  struct Look {
    blocks::WantedSize::Size size;
    float scale = 1;
    bool operator==(const Look&) const = default;
  };
  Look LookNow() const { return {SizeNow(), Scale()}; }
  EditorSettings First() const;
  blocks::WantedSize::Size SizeNow() const;
  blocks::WantedSize::Size Wanted();
  void ResizeWithin(int width, int height, float scale);  // the screen

  VelmoraFX& mPlugin;
  iplug::igraphics::IGraphics& mGraphics;
  blocks::WantedSize mWanted;
  Look mKept, mSeen;
  double mSeenAt = 0;
};

}  // namespace velmora_fx
