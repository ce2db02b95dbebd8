#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

// A drawing context with the editor that fills it, which lives as long and not longer. An editor has
//   Layout()     builds all controls the first time; later it only places them
//   OnOpened()   the window is there
//   OnClosing()  it goes; the controls still exist
template <class Editor>
class EditorView final : public IEditorView {
 public:
  EditorView(std::unique_ptr<IGraphics> graphics, std::unique_ptr<Editor> editor)
      : mEditor(std::move(editor)), mGraphics(std::move(graphics)) {}

  IGraphics* AsGraphics() override { return mGraphics.get(); }
  bool OpenWindow(void* parent) override {
    if (!mGraphics->OpenWindow(parent)) return false;
    mEditor->OnOpened();
    return true;
  }
  void CloseWindow() override {
    mEditor->OnClosing();
    mGraphics->CloseWindow();
  }
  void Retire(std::unique_ptr<IEditorView> self) override { mGraphics->Retire(std::move(self)); }
  void OnParentWindowResize(int width, int height) override {
    mGraphics->OnParentWindowResize(width, height);
  }
  void ShowParameterValue(int paramIdx, double normalized) override {
    mGraphics->ShowParameterValue(paramIdx, normalized);
  }

 private:
  std::unique_ptr<Editor> mEditor;
  std::unique_ptr<IGraphics> mGraphics;  // goes first: controls hold on to the editor
};

// Gives a plug-in its editor: what it makes the view with, and what lays it out.
template <class Editor>
std::pair<std::function<std::unique_ptr<IEditorView>()>, std::function<void(IGraphics*)>> EditorFactory(
    std::function<std::unique_ptr<IGraphics>()> makeGraphics,
    std::function<std::unique_ptr<Editor>(IGraphics&)> makeEditor) {
  const auto open = std::make_shared<Editor*>(nullptr);
  const auto make = [makeGraphics, makeEditor, open]() -> std::unique_ptr<IEditorView> {
    auto graphics = makeGraphics();
    if (!graphics) return nullptr;
    auto editor = makeEditor(*graphics);
    *open = editor.get();
    return std::make_unique<EditorView<Editor>>(std::move(graphics), std::move(editor));
  };
  return {make, [open](IGraphics*) { (*open)->Layout(); }};
}

}  // namespace iplug::igraphics
