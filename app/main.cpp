#include <malloc.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <thread>
#include <utility>

#include "app/devices/device_host.h"
#include "app/devices/rt_midi_driver.h"
#include "app/devices/system_audio.h"
#include "app/preferences/preferences_card.h"
#include "app/window/main_window.h"
#include "editor/open_editor.h"
#include "editor/shared_files.h"
#include "editor/velmora/window_queries.h"
#include "framework/graphics/dialogs/message_box.h"
#include "framework/window/desktop_end.h"
#include "framework/window/event_loop.h"
#include "framework/window/sdl_window.h"
#include "framework/window/session_bus.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/velmora.h"
#include "support/one_instance.h"
#include "support/paths.h"

namespace {

constexpr auto kTick = std::chrono::milliseconds(20), kPause = std::chrono::milliseconds(250);
constexpr auto kPatience = std::chrono::seconds(6);
constexpr int kDoubleClick = 25;  // idle ticks of 20 ms or longer

constexpr int kEnds[] = {SIGINT, SIGTERM, SIGHUP};
volatile std::sig_atomic_t gQuit = 0;  // somebody outside wants the program to end

void Say(const std::string& line) {
  std::printf("[Velmora] %s\n", line.c_str());
  std::fflush(stdout);
}

// Options are for those who expect some.
bool AsksForHelp(int argc, char** argv) {
  return std::any_of(argv + 1, argv + argc, [](const char* word) { return word[0] == '-'; });
}

// What is to be opened, as another program that runs elsewhere has to know it.
std::vector<std::string> FilesIn(int argc, char** argv) {
  std::vector<std::string> files;
  std::error_code unreadable;
  for (int i = 1; i < argc; ++i) {
    const bool isAddress = std::string_view(argv[i]).find("://") != std::string_view::npos;
    files.push_back(isAddress ? argv[i] : std::filesystem::absolute(argv[i], unreadable).string());
  }
  return files;
}

// Without a sound device, the first try is all that many people make.
void AskForDevices(IPlugAPPHost& host, iplug::igraphics::IGraphics& graphics) {
  using namespace iplug::igraphics;
  graphics.ShowMessageBox(
      "No sound device could be opened, so nothing will be heard. Do you want to choose one?", "No Sound",
      kMB_YESNO, [&host, &graphics](EMsgBoxResult answer) {
        if (answer == kYES) OpenPreferences(host, graphics);
      });
}

// Empty for nothing.
std::string WhatQuittingLoses(Velmora& velmora) {
  if (!velmora.FinishAutosave()) return "Your work can't be saved. If you quit now, it is lost.";
  if (const std::string work = editor::UnfinishedWork(); !work.empty()) return work;
  const OfflineRender* render = velmora.GetOfflineRender();
  const bool isWriting =
      !velmora.Presets().GetTransfers().Now().name.empty() || (render && render->IsRunning());
  return isWriting ? "A file isn't finished yet. If you quit now, nothing of it is kept." : "";
}

// Until the user leaves. What can't be saved, or is still being written, is given up only if he says so, or
// closes the window again once he sees the question: it may wait behind another dialog, and a double click
// on the close box is no answer. Ticks tell how long he has seen it: while the program stands still, none
// pass.
void RunWindow(const std::function<void()>& idle, Velmora& velmora, bool& leaves) {
  using namespace iplug::igraphics;
  struct Question {
    bool isAsked = false, isSeen = false, isYes = false;
    int ticksSeen = 0;
  };
  const auto question = std::make_shared<Question>();
  const auto tick = [&] {
    idle();
    if (question->isSeen) ++question->ticksSeen;
  };
  for (;;) {
    RunEventLoop(velmora, tick, [&] { return !gQuit && !leaves; });
    velmora.SaveAutosavePreset();
    if (gQuit || question->isYes) return;
    if (question->ticksSeen > kDoubleClick) return;
    const std::string loss = WhatQuittingLoses(velmora);
    if (loss.empty()) return;
    leaves = false;
    if (std::exchange(question->isAsked, true)) continue;
    IGraphics& graphics = *velmora.Graphics();
    graphics.ShowDialog([&graphics, &leaves, question, loss] {
      question->isSeen = true;
      return std::make_unique<MessageBox>(graphics, loss + " Quit all the same?", "Quit", kMB_YESNO,
                                          [&leaves, question](EMsgBoxResult answer) {
                                            *question = {};
                                            question->isYes = leaves = answer == kYES;
                                          });
    });
  }
}

}  // namespace

int main(int argc, char** argv) {
  mallopt(M_MMAP_THRESHOLD, 512 * 1024);  // otherwise the memory of pictures stays with the program
  if (AsksForHelp(argc, argv)) {
    std::printf(
        "Usage: velmora [FILE]...\nOpens Velmora with these sounds, songs, samples, pictures or films.\n");
    return 0;
  }
  std::signal(SIGPIPE, SIG_IGN);  // nobody reads what it says any more: it plays on
  DoWithoutMissingSessionBus();
  for (const int signal : kEnds) std::signal(signal, [](int) { gQuit = 1; });

  OneInstance instance(DataRoot("Velmora"));
  const std::vector<std::string> files = FilesIn(argc, argv);
  // The one before may be saving its work: then this one waits for its end.
  for (const auto start = std::chrono::steady_clock::now(); !instance.IsFirst();) {
    if (instance.HandOver(files)) {
      Say("Velmora runs already: its window comes to the front.");
      return 0;
    }
    if (std::chrono::steady_clock::now() - start > kPatience) {
      constexpr char kBusy[] =
          "Velmora runs already, but doesn't answer. End it first, or two would overwrite each other's work.";
      Say(kBusy);
      for (const int signal : kEnds) std::signal(signal, SIG_DFL);  // nobody looks at gQuit meanwhile
      iplug::igraphics::SdlWindow::ShowAlone("Velmora", kBusy);
      return 1;
    }
    std::this_thread::sleep_for(kPause);
  }

  IPlugAPPHost::Parts parts;
  Velmora* velmora = nullptr;
  parts.makePlug = [&velmora](const iplug::InstanceInfo& info) {
    auto plug = MakePlug(info);
    velmora = plug.get();
    return plug;
  };
  parts.audio = MakeSystemAudio();
  parts.midi = MakeRtMidiDriver();
  parts.settings = DataRoot("Velmora") / "settings.ini";
  parts.say = Say;
  std::error_code unreadable;
  const bool firstStart = !std::filesystem::exists(parts.settings, unreadable);
  const bool hasPlayed = std::filesystem::exists(DataRoot("Velmora") / "autosave.preset", unreadable);
  {
    IPlugAPPHost host(std::move(parts));
    host.Init();
    // The first key that anybody presses plays a sound to remember.
    if (firstStart && !hasPlayed) velmora->Presets().LoadNextPreset();
    host.TryToChangeAudio();
    bool leaves = false;
    const auto makeWindow = [&](iplug::Plugin*) { return MakeMainWindow(*velmora, firstStart); };
    editor::InstallEditor(*velmora, makeWindow,
                          {.preferences = [&] { OpenPreferences(host, *velmora->Graphics()); },
                           .quit = [&] { leaves = true; },
                           .droppedPage = iplug::igraphics::SdlWindow::DroppedPage});
    for (const std::string& file : files) editor::ShareFile(file);
    iplug::igraphics::BeforeDesktopEnds([&] {
      if (!velmora->mApplyingState) velmora->SaveAutosavePreset();  // half a sound is none
      velmora->FinishAutosave();
      Say("The desktop has ended.");
    });
    if (velmora->OpenWindow(nullptr)) {
      bool hasLookedForSound = false;
      const auto idle = [&] {
        host.OnIdle();
        if (!hasLookedForSound && !host.IsChangingAudio()) {
          hasLookedForSound = true;
          if (!host.Running()) AskForDevices(host, *velmora->Graphics());
        }
        if (auto others = instance.Take()) {
          for (const std::string& file : *others) editor::ShareFile(file);
          iplug::igraphics::SdlWindow::BringToFront(*velmora->Graphics());
        }
      };
      RunWindow(idle, *velmora, leaves);
      velmora->CloseWindow();
    } else {
      Say("There is no screen to open a window on. MIDI keyboards play all the same; Ctrl+C quits.");
      while (!gQuit) {
        host.OnIdle();
        std::this_thread::sleep_for(kTick);
      }
      velmora->SaveAutosavePreset();
      if (firstStart) {  // the first window is yet to come: the stored scale suits dense screens only
        velmora->ChangeSettings([](Settings& settings) { settings.scale = 1; });
      }
    }
    velmora->FinishAutosave();
    iplug::igraphics::BeforeDesktopEnds(nullptr);
  }
  Say("Bye.");
  return 0;
}
