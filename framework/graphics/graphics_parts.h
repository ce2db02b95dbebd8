#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "framework/graphics/control_list.h"
#include "framework/graphics/dialogs/dialog_frame.h"
#include "framework/graphics/edit_gesture.h"
#include "framework/graphics/frame_builder.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/graphics/pointer_router.h"
#include "framework/graphics/text/text_entry_control.h"
#include "framework/graphics/tooltip.h"

// What the sources of IGraphics share; nobody else includes this.
namespace iplug::igraphics {

// What lies above all controls and is asked before them.
struct FloatingControls {
  std::unique_ptr<DialogFrame> dialog;
  std::unique_ptr<ITextEntryControl> entry;
  std::unique_ptr<IPopupMenuControl> menu;
  std::unique_ptr<Tooltip> tooltip;

  bool IsMenuOpen() const { return menu && menu->IsOpen(); }
  bool IsEntryOpen() const { return entry && entry->IsOpen(); }
  bool Holds(const IControl* control) const {
    return control && (control == menu.get() || control == entry.get() || control == dialog.get());
  }
  std::vector<IControl*> InDrawingOrder() const {
    std::vector<IControl*> controls;
    for (IControl* control :
         std::initializer_list<IControl*>{dialog.get(), entry.get(), menu.get(), tooltip.get()}) {
      if (control) controls.push_back(control);
    }
    return controls;
  }
};

// The open menu, as its owner knows it.
struct MenuOwner {
  IControl* control = nullptr;
  int valIdx = 0;
  std::vector<double> values;  // when the menu opened
  const IPopupMenu* lastMenu = nullptr;
  int lastItem = -1;  // previewed last
  bool previewed = false;
};

struct TextOwner {
  IControl* control = nullptr;
  int valIdx = 0;
};

struct IGraphics::Parts {
  explicit Parts(IGraphics& g) : frame(g), pointer(g) {}

  ControlList controls;
  FrameBuilder frame;
  PointerRouter pointer;
  FloatingControls floats;

  MenuOwner menuOwner;
  EditGesture menuEdit;  // from the menu's opening to its closing, also when its choice opens the next one
  TextOwner textOwner;

  using DialogMaker = std::function<std::unique_ptr<DialogControl>()>;
  std::deque<DialogMaker> waitingDialogs;
  std::deque<std::string> scriptedAnswers;
  std::vector<std::unique_ptr<IControl>> finished;  // dialogs whose handlers may still run

  std::vector<IKeyPress> heldKeys;
  std::optional<std::pair<int, int>> newSize;  // in pixels, from the window
  int busy = 0;                                // calls into controls that are under way
  std::unique_ptr<IEditorView> retired;        // the context itself, closed in the middle of one
  int quiet = 0;                               // nothing is sent while this isn't 0
  bool open = false;
  bool cursorHidden = false;
};

}  // namespace iplug::igraphics
