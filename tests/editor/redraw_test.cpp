/*
 * Makes edits one after another and compares the window's pixels after its own redrawing with
 * those after a forced one. A difference means that a control missed a change and still shows
 * something old. The edits build on each other, and an undo takes back the one just before it, so
 * their order must be kept.
 */
#include <gtest/gtest.h>

#include <functional>

#include "editor/open_window.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/links/link.h"
#include "instrument/numbers/block_params.h"

namespace editor {
namespace {

using P = BlockParam;

// Controls find out by themselves what has changed: nobody draws the whole window after an edit.
TEST(Redrawing, AfterAnyEditTheWindowLooksAsIfDrawnAnew) {
  OpenVelmora open({1100, 1300, 0.75f, "resources"});
  Velmora& velmora = open.velmora;
  const auto set = [&](int param, double value) {
    const double normalized = velmora.GetParam(param)->ToNormalized(value);
    // The first call sets the parameter as a hand on a knob would, and the second passes the same
    // normalized value on to the controls.
    velmora.SendParameterValueFromUI(param, normalized);
    velmora.SendParameterValueFromDelegate(param, normalized, true);
  };
  const auto picture = [&] {
    open.Window().Advance(0.1);
    const auto& surface = open.Graphics().Picture();
    // The rows are copied because surface refers to the live picture, which the next drawing
    // paints over.
    std::vector<uint32_t> pixels;
    for (int y = 0; y < surface.Height(); ++y)
      pixels.insert(pixels.end(), surface.Row(y), surface.Row(y) + surface.Width());
    return pixels;
  };
  const auto undo = [&] { velmora.UndoParamChange(); };
  const std::pair<const char*, std::function<void()>> edits[] = {
      {"a wave", [&] { set(P::kWaveform, 7); }},
      {"a drawn wave",
       [&] {
         velmora.SetWave(0, kOscillatorWave, {{{0, -1}, {0.3, 1}, {1, -1}}});
       }},
      {"the drawn wave taken back", undo},
      {"a copied block", [&] { velmora.CopyAllParams(0, 1); }},
      {"the copy taken back", undo},
      {"a link",
       [&] {
         velmora.SetLink({LinkSource::kMacro, 0, 0}, P::kCutoff, 0.5);
       }},
      {"the link taken back", undo},
      {"a lost sample", [&] { velmora.Samples().LoadSampleFile(0, "/lost.wav"), set(P::kWaveform, 10); }},
      {"a rate that follows the tempo", [&] { set(P::Lfo(0, P::kLfoSync), 1); }},
      {"a block that feeds another", [&] { set(P::kSendTo, 2), set(P::kDFM, 1); }},
      {"a new sound", [&] { velmora.ResetToDefaults(); }},
  };
  for (const auto& [name, edit] : edits) {
    edit();
    const auto seen = picture();
    // The second picture is taken a tenth of a second later, so anything that moved by itself
    // would also count as a difference.
    open.Graphics().ForceRedrawFrames(1);
    EXPECT_TRUE(seen == picture()) << name;
  }
}

}  // namespace
}  // namespace editor
