/*
 * Gives the plug-in two callbacks: one makes the graphics from the window settings, the other
 * builds the Editor on them. Both hold the plug-in by reference, so it must outlive them.
 */
#include "effect/editor/open_editor.h"

#include "effect/editor/editor.h"
#include "framework/graphics/editor_view.h"
#include "support/paths.h"

using namespace iplug::igraphics;

namespace velmora_fx {

void InstallEditor(VelmoraFX& plugin, MakeGraphics makeGraphics) {
  const auto [make, layOut] = EditorFactory<Editor>(
      [&plugin, makeGraphics] {
        // Read when the callback runs, so settings changed since the installation count.
        const EditorSettings window = plugin.WindowSettings();
        return makeGraphics(plugin, {static_cast<int>(window.width),
                                     static_cast<int>(window.height) + EditorSettings::kHeader, window.scale,
                                     FindResource("fonts").parent_path().string()});
      },
      [&plugin](IGraphics& g) { return std::make_unique<Editor>(plugin, g); });
  plugin.SetEditorFactory(make, layOut);
}

}  // namespace velmora_fx
