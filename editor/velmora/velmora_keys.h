#pragma once

#include "editor/services/key_services.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraKeys final : public KeyServices {
 public:
  explicit VelmoraKeys(Velmora& velmora) : mVelmora(velmora) {}

  void PlayNote(int note, int velocity) override {
    using iplug::IMidiMsg;
    mVelmora.SendMidiMsgFromUI(velocity > 0 ? IMidiMsg::NoteOn(note, velocity) : IMidiMsg::NoteOff(note));
  }
  int SnapToScale(int note) const override {
    return mVelmora.IsRecordingChord() ? note : mVelmora.SnapNoteToScale(note);
  }
  bool IsLit(int note) const override { return mVelmora.IsKeyVisuallyPressed(note); }

 private:
  Velmora& mVelmora;
};

}  // namespace editor
