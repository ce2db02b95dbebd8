#pragma once

#include <memory>
#include <string>

#include "editor/song/file_services.h"
#include "editor/song/song_part.h"
#include "editor/song/song_parts.h"
#include "framework/graphics/popup_menu.h"
#include "instrument/sequencer/midi_import.h"

namespace editor {

// What comes into the song from files, and goes into files: MIDI, sounds and renders. Audio tracks come and
// go here.
class FilePart final : public SongPart {
 public:
  // Menus and questions open over the editor.
  FilePart(SongTools& tools, FileServices& services, iplug::igraphics::IControl& editor)
      : mTools(tools), mServices(services), mEditor(editor) {}

  void ImportMidiFile(const std::string& path);
  int AddAudioTrack();  // gives its row, -1 when there is no room
  void RemoveAudioTrack(int row);
  // Plays the loop, or the whole song, into a file: one that the user chooses, or one that becomes a new
  // track.
  void RenderToFile(bool video);
  void RenderToTrack();
  void ExportMidi();

  bool Handles(SongButton button) const override;
  bool Handles(HeaderButton button, int row) const override;
  bool IsOn(SongButton button) const override;
  std::string LabelOf(SongButton button) const override;
  std::string_view HintFor(const SongTarget& target, float x, float y) const override;
  void Draw(iplug::igraphics::IGraphics& g, const SongPlaces& places) override;
  SongGesturePtr Press(const SongTarget& target, const SongPointer& at) override;
  void Follow(bool isOpen) override;
  bool TakeFile(const std::string& path) override;

 private:
  using Box = iplug::igraphics::IRECT;

  int AddAudioTrack(SongEdit& edit);
  void AskForMidiFile();
  // Of tracks that are one tune, the rows only tell which ones come.
  void TakeMidi(std::shared_ptr<const velmora_seq::ParsedMidiSong> file, velmora_seq::ImportedRows rows,
                bool areTogether, bool isByHand);
  void AskHowToRender();
  using RenderKind = FileServices::RenderKind;
  void Render(const std::string& path, FileServices::Done done, RenderKind kind = RenderKind::kTrack);
  void AskForSound(int row, double beat, const Box& anchor);
  void AskForSoundFile(uint32_t track, double beat);  // by its identity
  void PutSound(uint32_t track, double beat, const FileServices::Sound& sound);
  void Tell(std::string_view text) { mTools.model.Services().Tell(text); }
  // The file, and what else is to be known of it.
  void TellWhere(const std::string& path, const std::string& more = "");

  SongTools& mTools;
  FileServices& mServices;
  iplug::igraphics::IControl& mEditor;
  iplug::igraphics::IPopupMenu mMenu;
  std::function<void()> mStart;  // a render, once the song has all that was being recorded
  int mShownPercent = -1;        // of a render
  bool mIsCancelled = false;
};

}  // namespace editor
