#include "editor/open_editor.h"

#include "editor/editor.h"
#include "instrument/core/velmora.h"

namespace editor {
namespace {

// The drawing context with its editor, which lives as long and not longer.
class EditorView final : public IEditorView {
 public:
  EditorView(Velmora& velmora, std::unique_ptr<IGraphics> graphics, const ProgramCommands& commands)
      : mEditor(velmora, *graphics, commands), mGraphics(std::move(graphics)) {}
  void Layout() { mEditor.Layout(); }

  IGraphics* AsGraphics() override { return mGraphics.get(); }
  bool OpenWindow(void* parent) override {
    if (!mGraphics->OpenWindow(parent)) return false;
    mEditor.OnOpened();
    return true;
  }
  void CloseWindow() override {
    mEditor.OnClosing();
    mGraphics->CloseWindow();
  }
  void OnParentWindowResize(int width, int height) override {
    mGraphics->OnParentWindowResize(width, height);
  }
  void ShowParameterValue(int paramIdx, double normalized) override {
    mGraphics->ShowParameterValue(paramIdx, normalized);
  }
  void ShowMidiMsg(const IMidiMsg& msg) override { mGraphics->ShowMidiMsg(msg); }

 private:
  Editor mEditor;
  std::unique_ptr<IGraphics> mGraphics;  // goes first: controls hold on to the editor
};

}  // namespace

void InstallEditor(Velmora& velmora, MakeGraphics makeGraphics, ProgramCommands commands) {
  const auto open = std::make_shared<EditorView*>(nullptr);
  velmora.SetEditorFactory(
      [&velmora, makeGraphics, commands, open]() -> std::unique_ptr<IEditorView> {
        auto graphics = makeGraphics(&velmora);
        if (!graphics) return nullptr;
        auto view = std::make_unique<EditorView>(velmora, std::move(graphics), commands);
        *open = view.get();
        return view;
      },
      [open](IGraphics*) { (*open)->Layout(); });
}

}  // namespace editor
