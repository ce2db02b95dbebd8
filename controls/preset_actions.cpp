/*
 * Carries out what the user asks for with presets, and puts a question first where something would
 * be lost. The sentences about losses are built by small helpers, and an empty one means that
 * there is nothing to ask or add. The work itself is done by PresetHost, called from lambdas that
 * may run only after the answer. So they copy names and paths, but refer to the host, which has to
 * outlive the question.
 */
#include "controls/preset_actions.h"

#include <algorithm>
#include <filesystem>

#include "framework/graphics/dialogs/file_chooser.h"
#include "support/paths.h"
#include "support/preset_file.h"
#include "support/text.h"

namespace fs = std::filesystem;

namespace controls {
namespace {

// Calls `then` on YES or OK. With another answer nothing happens, and the caller isn't told.
void Ask(IGraphics& g, const std::string& question, const char* title, EMsgBoxType type,
         std::function<void()> then) {
  g.ShowMessageBox(question.c_str(), title, type, [then = std::move(then)](EMsgBoxResult answer) {
    if (answer == kYES || answer == kOK) then();
  });
}

// The mark for unsaved changes isn't part of a name.
std::string Cleaned(std::string name) {
  while (name.ends_with('*')) name.pop_back();
  // A name made of marks alone ends up empty; saving and renaming both check for that.
  return name;
}

// Taken before and after a change of the files, to tell how many presets came.
int Count(const PresetHost& presets) {
  std::vector<std::string> paths;
  FlattenPresets(presets.Tree(), paths);
  return static_cast<int>(paths.size());
}

std::string Quoted(const std::string& name) {
  return "\"" + name + "\"";
}

// What would go with the sound that plays, as sentences behind another one; empty for nothing.
std::string WhatIsUnsaved(PresetHost& presets) {
  // Callers take the empty string as leave to go on without a question.
  if (!presets.HasChanges()) return {};
  const std::string others = presets.WhatElseGoes();
  return " Unsaved changes will be lost. They were made to " + Quoted(presets.Current().name) + "." +
         (others.empty() ? "" : " " + others);
}

// What would go with a file, likewise.
std::string WhatIsIn(const PresetHost& presets, const std::string& path) {
  return presets.HoldsSong(path) ? " Its song would be lost, too." : "";
}

void AskToReplace(IGraphics& g, const PresetHost& presets, const std::string& name, const fs::path& folder,
                  std::function<void()> then) {
  const std::string where = PresetHost::TitleOf(folder.filename().string());
  Ask(g,
      "A preset with this name already exists. Overwrite? It is " + Quoted(name) + " in " + Quoted(where) +
          ", another sound than the one that plays." + WhatIsIn(presets, folder / (name + ".fxp")),
      "Overwrite Preset", kMB_YESNO, std::move(then));
}

// Puts a preset under a name that was typed, but takes nobody's place unasked. Not all that can be typed can
// be the name of a file, so the user reads which one it is; when nothing is left of it, a free one is taken.
void PutUnder(IGraphics& g, PresetHost& presets, const std::string& typed, const fs::path& folder,
              const std::function<bool(const std::string& name)>& isTaken,
              const std::function<void(const std::string& name)>& put) {
  // The name as a file can have it, which may differ from the typed one.
  std::string name = CleanPresetName(typed);
  if (PresetLetters(typed).empty()) {
    name = FreeName(name, isTaken);
  } else if (isTaken(name)) {
    // The answer may come after this returns, so `put` and the name are copied. The note below is
    // left out on this way, as the question already shows the name.
    return AskToReplace(g, presets, name, folder, [put, name] { put(name); });
  }
  put(name);
  // No note is due when the name is what was typed, apart from spaces around it. If the sound
  // doesn't bear the name after `put`, the change didn't happen.
  if (name == Trim(typed) || presets.Current().name != name) return;  // or it failed, as the user was told
  const std::string text =
      "The names of presets have up to 30 letters A to Z, digits, spaces, \"-\" and \"_\". " + Quoted(typed) +
      " is called " + Quoted(name) + ".";
  g.ShowMessageBox(text.c_str(), "Name of the Preset", kMB_OK);
}

// Under the name that the sound has, or that somebody has typed.
void Save(IGraphics& g, PresetHost& presets, const std::string& name) {
  using Target = PresetHost::Target;
  // For a new name, the file of the current sound counts as taken as well as those of others.
  const auto isTaken = [&presets](const std::string& each) {
    return presets.SaveTarget(each) != Target::kFree;
  };
  const auto save = [&presets](const std::string& each) { presets.Save(each); };
  // Only a name that differs from the current one gets cleaned. An unchanged one goes on as it is,
  // and the switch picks the question by what lies in its place: none, another sound, or this one.
  if (name != presets.Current().name) return PutUnder(g, presets, name, presets.SaveFolder(), isTaken, save);
  switch (presets.SaveTarget(name)) {
    case Target::kFree:
      return save(name);
    case Target::kOther:
      return AskToReplace(g, presets, name, presets.SaveFolder(), [save, name] { save(name); });
    case Target::kCurrent:
      return Ask(g, "Are you sure you want to rewrite current preset? It is " + Quoted(name) + ".",
                 "Save Preset", kMB_YESORNO, [save, name] { save(name); });
  }
}

}  // namespace

// --- Another sound

void ChangePreset(IGraphics& g, PresetHost& presets, std::function<void()> change) {
  const std::string unsaved = WhatIsUnsaved(presets);
  // With nothing to lose, the change happens within this call; otherwise after a YES.
  if (unsaved.empty()) return change();
  Ask(g, "Are you sure you want to change the preset?" + unsaved, "Preset Changed", kMB_YESNO,
      std::move(change));
}

void LoadPreset(IGraphics& g, PresetHost& presets, const std::string& path) {
  ChangePreset(g, presets, [&presets, path] { presets.Load(path); });
}
void LoadNextPreset(IGraphics& g, PresetHost& presets) {
  // Tested before the question, so that nobody is asked about a change that can't come.
  if (presets.HasNext()) ChangePreset(g, presets, [&presets] { presets.LoadNext(); });
}
void LoadPreviousPreset(IGraphics& g, PresetHost& presets) {
  if (presets.HasPrevious()) ChangePreset(g, presets, [&presets] { presets.LoadPrevious(); });
}

void ResetPreset(IGraphics& g, PresetHost& presets, std::function<void()> then) {
  // `then` runs after the first sound is loaded, and not at all when the user declines.
  const auto reset = [&presets, then = std::move(then)] {
    presets.LoadInit();
    then();
  };
  const std::string unsaved = WhatIsUnsaved(presets);
  if (unsaved.empty()) return reset();
  Ask(g, "Are you sure you want to initialize the preset?" + unsaved, "Init Preset", kMB_YESNO, reset);
}

// --- Files

std::string NameToSave(const PresetHost& presets) {
  using Target = PresetHost::Target;
  const std::string name = presets.Current().name;
  // The name stays when its place is free or the sound's own. Only if another sound has it is a
  // free one made from it.
  if (presets.SaveTarget(name) != Target::kOther) return name;
  const auto isTaken = [&presets](const std::string& each) {
    return presets.SaveTarget(each) != Target::kFree;
  };
  return FreeName(CleanPresetName(name), isTaken, kLongestTypedName);
}

void SavePreset(IGraphics& g, PresetHost& presets) {
  const std::string name = NameToSave(presets);
  // A different name was picked because it is free, so it is saved without a question. With the
  // same name, Save asks before it overwrites the sound's own file.
  if (name != presets.Current().name) return presets.Save(name);
  Save(g, presets, name);
}

void SavePresetAs(IGraphics& g, PresetHost& presets, const char* typed) {
  if (!typed) return;
  const std::string name = Cleaned(typed);
  // An entry that is empty, or held just the mark, is saved as "Default". Null, for a cancelled
  // entry, has already returned above.
  Save(g, presets, name.empty() ? "Default" : name);
}

void RenamePreset(IGraphics& g, PresetHost& presets, const char* typed) {
  const std::string name = Cleaned(typed ? typed : ""), path = presets.CurrentPath();
  // Nothing happens without a name, without a file to rename, or when the name is the old one.
  if (name.empty() || path.empty() || name == presets.Current().name) return;
  PutUnder(
      g, presets, name, fs::path(path).parent_path(),
      [&](const std::string& each) { return presets.RenameTarget(path, each) == PresetHost::Target::kOther; },
      [&presets, path](const std::string& each) { presets.Rename(path, each); });
}

// When it is the one that plays, another one comes.
void DeletePreset(IGraphics& g, PresetHost& presets, const std::string& path) {
  // Unsaved changes are at stake only if the deleted file is the one that plays.
  const std::string unsaved = path == presets.CurrentPath() ? WhatIsUnsaved(presets) : "";
  // With unsaved changes that include the song, the sentence about the file's song is left out, so
  // the loss isn't told twice.
  const bool isSongNamed = !unsaved.empty() && presets.HasSongChanges();
  const std::string lost = unsaved + (isSongNamed ? "" : WhatIsIn(presets, path));
  // With nothing more to lose it reads "preset 'Lead'". With unsaved changes it becomes "preset
  // 'Lead*'." and the sentences follow, each bringing its own space in front.
  Ask(g,
      "You are about to delete preset '" + fs::path(path).stem().string() + (unsaved.empty() ? "'" : "*'") +
          (lost.empty() ? "" : ".") + lost,
      "Delete Preset", kMB_OKCANCEL, [&presets, path] { presets.Delete(path); });
}

void DeletePresetPack(IGraphics& g, PresetHost& presets, const std::string& path) {
  // The pack is found from the path of a preset, and from here on its folder is what is counted,
  // named and deleted.
  const std::string folder = presets.PackOf(path);
  const std::string name = PresetHost::TitleOf(fs::path(folder).filename().string());
  const int count = presets.CountIn(folder);
  // A count of 1 reads "the only preset", 12 reads "all 12 presets".
  const std::string which = count == 1 ? "the only preset" : "all " + std::to_string(count) + " presets";
  const std::string unsaved = presets.DeletesCurrent(folder) ? WhatIsUnsaved(presets) : "";
  Ask(g, "You are about to delete " + which + " in '" + name + (unsaved.empty() ? "'" : "'.") + unsaved,
      "Delete All Presets", kMB_OKCANCEL, [&presets, folder] { presets.DeletePack(folder); });
}

void RescanPresets(PresetHost& presets) {
  const int before = Count(presets);
  presets.Rescan();
  // The difference, not the total: 40 before and 43 after announce 3. If files have vanished, it
  // is negative.
  presets.Announce(Count(presets) - before);
}

// The last one that came plays at once. A single one that was there already just shows its name.
void ImportPresets(IGraphics& g, PresetHost& presets, const std::string& path) {
  ChangePreset(g, presets, [&presets, path] {
    // `before` is counted while the lambda is made, so before Import begins; counting inside its
    // body would already include the new ones.
    presets.Import(path, [&presets, path, before = Count(presets)] {
      const int arrived = Count(presets) - before;
      // A single .fxp that added nothing isn't announced. A pack or a folder is, even with 0.
      if (arrived > 0 || LowerAscii(fs::path(path).extension().string()) != ".fxp") presets.Announce(arrived);
    });
  });
}

bool ImportDropped(IGraphics& g, PresetHost& presets, const std::vector<std::string>& paths) {
  const auto isPreset = [](const std::string& path) {
    // Lower case, so "Pad.FXP" counts as well.
    const std::string ending = LowerAscii(fs::path(path).extension().string());
    return ending == ".fxp" || ending == ".zip";
  };
  // Of several files that fit, the first is imported and the others are left.
  const auto first = std::find_if(paths.begin(), paths.end(), isPreset);
  if (first == paths.end()) return false;
  ImportPresets(g, presets, *first);
  return true;
}

void AskForPresets(IGraphics& g, PresetHost& presets, ImportKind kind) {
  const auto import = [&g, &presets](const std::string& path, const std::string&) {
    // An empty path means that nothing was chosen.
    if (!path.empty()) ImportPresets(g, presets, path);
  };
  if (kind == ImportKind::kFolder) return g.PromptForDirectory("", import);
  // The folder has returned above, so what isn't a pack is a single preset.
  const bool isPack = kind == ImportKind::kPack;
  AskForFile(g, isPack ? "Import a Pack of Presets" : "Import a Preset", isPack ? "zip" : "fxp", import);
}

void ShowPresetFolder(IGraphics& g, PresetHost& presets) {
  const std::string folder = presets.Folder();
  if (!g.OpenFolder(folder))
    g.ShowMessageBox(("This folder can't be shown. It is here: " + folder).c_str(), "Presets Folder", kMB_OK);
}

void ExportAllPresets(IGraphics& g, PresetHost& presets) {
  g.PromptForFile("UserPresets", presets.Folder(), EFileAction::Save, "zip",
                  [&presets](const std::string& path, const std::string&) {
                    if (!path.empty()) presets.ExportAll(path);
                  });
}

}  // namespace controls
