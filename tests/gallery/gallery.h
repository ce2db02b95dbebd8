#pragma once

#include <memory>
#include <string>
#include <vector>

#include "framework/graphics/graphics.h"

// Everything that the drawing layer offers, on one screen, to be looked at and tried.
class Gallery : public iplug::Plugin {
 public:
  Gallery();

  static constexpr int kWidth = 1740, kHeight = 1154;

  // What can be opened over the controls, by name.
  static const std::vector<std::string>& Scenes();
  void Show(const std::string& scene);
  // Shows it and plays it to where there is most to see; only in a headless window.
  void Play(const std::string& scene);

  using MakeGraphics = std::function<std::unique_ptr<iplug::igraphics::IGraphics>(iplug::Plugin*)>;
  void SetGraphics(MakeGraphics make) {
    mMakeGraphicsFunc = [this, make] { return make(this); };
  }

 private:
  void Build(iplug::igraphics::IGraphics& g);
  void BuildBlock(iplug::igraphics::IGraphics& g, float x, float y);
  void BuildStates(iplug::igraphics::IGraphics& g, float x, float y);
  void BuildRings(iplug::igraphics::IGraphics& g, float x, float y);
  void BuildGrounds(iplug::igraphics::IGraphics& g, float x, float y);
  void BuildKeyboard(iplug::igraphics::IGraphics& g);
  void FillMenu();

  iplug::igraphics::IPopupMenu mMenu;
  iplug::igraphics::IControl* mMenuOwner = nullptr;
};
