#pragma once

#include <array>
#include <memory>
#include <vector>

#include "controls/cards/hint_overlay.h"
#include "editor/cards.h"
#include "editor/keys/computer_keys.h"
#include "editor/layout/window_places.h"
#include "editor/open_editor.h"
#include "editor/velmora/velmora_host.h"
#include "instrument/core/editor_link.h"
#include "instrument/core/film_editor_link.h"

class Velmora;
namespace controls {
class ModIntensityOverlay;
}

namespace editor {

class PanicFlashOverlay;
class VideoSampleOverlay;

// The window's content, from opening to closing. [UI thread]
class Editor final : public IEditorLink, public IFilmEditorLink {
 public:
  Editor(Velmora& velmora, IGraphics& graphics, ProgramCommands commands);
  ~Editor() override;

  // Builds all controls the first time; later it only places them.
  void Layout();
  void OnOpened();
  void OnClosing();  // saves what was done, while the controls still exist

  void RedrawAll() override;
  void ReleasePressedKeys() override;
  void FinishEdits() override;
  void ShowMessage(const std::string& caption, const std::string& text) override;
  void AskWhereToSave(const std::string& name, const std::string& folder, const std::string& ending,
                      std::function<void(const std::string& path)> then) override;
  void OnNotice(Notice notice, int block) override;
  double VideoSynthShape() const override;
  void OnIdle() override;

 private:
  struct Desk;  // the services
  struct BuiltPanel {
    PanelTable table;
    std::vector<IControl*> controls;  // one for each row
  };

  bool OnKey(const IKeyPress& key, bool isUp);
  bool OnCommand(const IKeyPress& key, bool isVeiled);  // one with Ctrl
  bool OnEscape();
  void OnCards();
  VideoSampleOverlay* FilmPanel() const;
  void Build();
  HintOverlay::Rules HintRules();
  void BuildPanel(const PanelTable& table);
  IControl* Make(const Row& row, int block, int section);
  WindowState Window() const;
  // Of each block; kSample in place of kOscillator where it plays one.
  using Pages = std::array<Page, kNumBlocks>;
  Pages ShownPages() const;
  bool ShowsPage(int block, Page page) const;
  void PlacePages();
  void ShowSomethingOn();

  Velmora& mVelmora;
  IGraphics& mGraphics;
  VelmoraHost mHost;
  std::unique_ptr<Desk> mDesk;
  const ProgramCommands mCommands;
  ComputerKeys mKeys;
  Cards mCards;
  PluginScrollControl* mCanvas = nullptr;
  ModIntensityOverlay* mDepths = nullptr;
  std::vector<IControl*> mLayers;  // over the whole window
  HintOverlay* mHints = nullptr;
  PanicFlashOverlay* mFlash = nullptr;
  std::vector<BuiltPanel> mPanels;
  Pages mPages;
  bool mWasFocused = false;
};

}  // namespace editor
