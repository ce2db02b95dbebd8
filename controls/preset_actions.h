#pragma once

#include "controls/preset_host.h"
#include "framework/graphics/graphics.h"

// Presets by hand, with all questions that come before. Whoever answers NO keeps everything.
namespace controls {

using namespace iplug::igraphics;

// What a file from elsewhere may be called. A name that is typed gets shorter, and is told.
inline constexpr int kLongestPresetName = 255;

// The question before another sound comes, if this one has unsaved changes.
void ChangePreset(IGraphics& g, PresetHost& presets, std::function<void()> change);

void LoadPreset(IGraphics& g, PresetHost& presets, const std::string& path);
void LoadNextPreset(IGraphics& g, PresetHost& presets);
void LoadPreviousPreset(IGraphics& g, PresetHost& presets);
void ResetPreset(IGraphics& g, PresetHost& presets, std::function<void()> then);  // once it is

// What a sound is called in its own file, or in a new one: without being told, a save takes no other sound's
// place.
std::string NameToSave(const PresetHost& presets);
void SavePreset(IGraphics& g, PresetHost& presets);
// Names as they were typed; null when the user didn't want to.
void SavePresetAs(IGraphics& g, PresetHost& presets, const char* typed);
void RenamePreset(IGraphics& g, PresetHost& presets, const char* typed);
void DeletePreset(IGraphics& g, PresetHost& presets, const std::string& path);
void DeletePresetPack(IGraphics& g, PresetHost& presets, const std::string& path);

void RescanPresets(PresetHost& presets);
void ImportPresets(IGraphics& g, PresetHost& presets, const std::string& path);
// The first preset or pack among files that were dropped. False when there is none.
bool ImportDropped(IGraphics& g, PresetHost& presets, const std::vector<std::string>& paths);
enum class ImportKind { kPreset, kPack, kFolder };
void AskForPresets(IGraphics& g, PresetHost& presets, ImportKind kind);  // and import them
void ShowPresetFolder(IGraphics& g, PresetHost& presets);
void ExportAllPresets(IGraphics& g, PresetHost& presets);

}  // namespace controls
