/*
 * Carries the settings between settings.ini in the data folder and the running instrument. Loading
 * fills mOwnSettings, hands tempo and swing to the song and the parameter that own them, and then
 * applies the rest; a change is applied before it is saved.
 */
#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/settings_text.h"
#include "instrument/core/velmora.h"

std::string Velmora::GetSettingsPath() const {
  return (mFolders->root / "settings.ini").string();
}

void Velmora::LoadSettings() {
  IniFile file;
  std::string problem;
  // A problem is only reported: what follows runs anyway, with whatever the file object holds.
  if (!ReadIniFile(GetSettingsPath(), file, &problem)) Report(problem);
  SettingsOfOthers others;
  ReadSettings(file, *mOwnSettings, others);
  GetParam(GlobalParam::kMasterSwing)->Set(others.masterSwing);
  Song().BeginWithTempo(others.masterTempo);
  ApplySettings();
}

bool Velmora::ChangeSettings(const std::function<void(Settings&)>& change) {
  change(*mOwnSettings);
  ApplySettings();
  return SaveSettings();
}

bool Velmora::SaveSettings() {
  const SettingsOfOthers others{Song().GetMidiSeqTempo(), GetParam(GlobalParam::kMasterSwing)->Value()};
  std::string problem;
  const bool saved = EditIniFile(
      GetSettingsPath(), [&](IniFile& file) { file = WithSettings(file, mSettings, others); }, &problem);
  if (!saved) Report(problem);
  return saved;
}
