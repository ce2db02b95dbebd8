#include "effect/editor/editor.h"

#include "blocks/window/corner.h"
#include "blocks/window/scale_menu.h"
#include "controls/cards/about_card.h"
#include "controls/panel.h"
#include "controls/preset_actions.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/x11/x11_window.h"

namespace velmora_fx {
namespace {

constexpr float kMenuText = 14;  // pixels at least, or small scales couldn't be read

}  // namespace

Editor::Editor(VelmoraFX& plugin, IGraphics& graphics)
    : mPlugin(plugin),
      mGraphics(graphics),
      mHost(plugin),
      mMacros(plugin),
      mPresets(plugin.Presets()),
      mWindow(plugin, graphics) {
  mPlugin.onNewSound = [this] { OnNewSound(); };
}

Editor::~Editor() {
  mPlugin.onNewSound = nullptr;
}

void Editor::OnClosing() {
  mGraphics.FinishEdits();
  mWindow.Remember();
}

void Editor::Build() {
  mGraphics.AttachPopupMenuControl();
  mGraphics.AttachTextEntryControl();
  mGraphics.SetKeyHandlerFunc([this](const IKeyPress& key, bool isUp) { return !isUp && mCards.OnKey(key); });
  if (auto* window = dynamic_cast<X11Window*>(&mGraphics.Window()))
    window->SetNeedsKeys([this] { return mCards.SilencesKeys(); });
  mGraphics.mDropHandlerFunc = [this](const std::vector<std::string>& paths, float, float) {
    return ImportDropped(mGraphics, mPresets, paths);
  };
  mGround = mGraphics.AttachControl(new PanelControl(mHost, mGraphics.GetBounds(), look::kWindow));
  mHeader.Build(mGraphics, {mPlugin, mHost, mCards, mMacros, mPresets});
  mScale =
      mGraphics.AttachControl(new blocks::ScaleMenuButton(mHost, mWindow, {}), blocks::ScaleMenuButton::kTag);
  mCorner = mGraphics.AttachControl(new blocks::CustomCornerResizer(mHost, mWindow, {}),
                                    blocks::CustomCornerResizer::kTag);
  mGraphics.AttachControl(new blocks::SizeReadout(mHost, mWindow, {}));
  mAbout = new AboutOverlayControl(mHost, {"VelmoraFX", "Ten effects in any order", ""});
  mAbout->Hide(true);
  mCards.Add(CardId::kAbout, *mAbout, {.silencesKeys = true});
  mGraphics.AttachControl(mAbout);
}

void Editor::Layout() {
  if (!mGround) Build();
  const IRECT window = mGraphics.GetBounds();
  const float scale = std::min(1.f, mGraphics.DrawScale());
  mHost.board = {0, blocks::Header::kHeight, window.R, window.B};
  mGraphics.GetPopupMenuControl()->SetArea(mHost.board.Inset(8, 2));
  mGraphics.GetPopupMenuControl()->SetText(kMenuText / scale);
  mGround->Place(window);
  mHeader.Place(window.R);
  mScale->Place({window.R - 98, window.B - 38, window.R - 36, window.B - 10});
  mCorner->Place({window.R - 30, window.B - 30, window.R, window.B});
  mAbout->Place(window);
}

// Whatever a hand was in the middle of belonged to the sound that is gone.
void Editor::OnNewSound() {
  mGraphics.OnFocusLost();
  mGraphics.FinishEdits();
  mGraphics.SetAllControlsDirty();
}

}  // namespace velmora_fx
