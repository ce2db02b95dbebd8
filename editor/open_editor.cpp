/*
 * Wraps two lambdas, one making the graphics and one the Editor on them, and registers the
 * resulting pair. Both hold `velmora` by reference and copy the rest.
 */
#include "editor/open_editor.h"

#include "editor/editor.h"
#include "framework/graphics/editor_view.h"
#include "instrument/core/velmora.h"

namespace editor {

void InstallEditor(Velmora& velmora, MakeGraphics makeGraphics, ProgramCommands commands) {
  const auto [make, layOut] = EditorFactory<Editor>(
      [&velmora, makeGraphics] { return makeGraphics(&velmora); },
      [&velmora, commands](IGraphics& g) { return std::make_unique<Editor>(velmora, g, commands); });
  velmora.SetEditorFactory(make, layOut);
}

}  // namespace editor
