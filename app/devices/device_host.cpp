#include "app/devices/device_host.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/devices/device_names.h"
#include "support/steady_clock.h"

using iplug::ERoute;

namespace {

constexpr double kBetweenAttempts = 1.0;  // seconds
constexpr double kLongestGoodbye = 3.0;
constexpr double kBetweenLooks = 3.0, kLongQuiet = 2.0;  // for a device that may come back

}  // namespace

IPlugAPPHost::IPlugAPPHost(Parts parts)
    : mParts(std::move(parts)), mDriver(mParts.audio), mThread(mParts.thread) {
  mPlug = mParts.makePlug({this});
  mMidi = std::make_unique<MidiPorts>(mParts.midi.get(), *mPlug);
}

// With mEnds set and the queue empty nothing new starts. A change under way is waited for first,
// because its result puts the streams into mAudio, where they can be closed. Closing is a second
// job with a wait of its own.
IPlugAPPHost::~IPlugAPPHost() {
  mEnds = true;
  mWantsAudio = false;
  mRequests.clear();
  if (mThread.WaitUntilIdle(kLongestGoodbye) && mAudio) {
    CloseAudio();
    mThread.WaitUntilIdle(kLongestGoodbye);
  }
  if (mPlayed) mPlayed->Disconnect();  // a device thread that hangs may still hold the stream
  mMidi.reset();
  mPlug->OnActivate(false);
}

void IPlugAPPHost::Say(const std::string& line) const {
  if (mParts.say) mParts.say(line);
}

// --- Settings and MIDI -------------------------------------------------------------------------------------

void IPlugAPPHost::Init() {
  IniFile file;
  std::string error;
  if (!ReadIniFile(mParts.settings, file, &error)) Say(error);
  mState = ReadAppState(file);
  UpdateINI();
  InitMidi();
  mPlug->OnParamReset(iplug::kReset);
  mPlug->OnActivate(true);
}

void IPlugAPPHost::UpdateINI() {
  std::string error;
  const auto write = [this](IniFile& file) { WriteAppState(mState, file); };
  if (!EditIniFile(mParts.settings, write, &error)) Say(error);
}

void IPlugAPPHost::InitMidi() {
  if (!mMidi->HasMidi()) {
    Say("MIDI isn't available.");
    return;
  }
  const std::string input = mState.mMidiInputName, output = mState.mMidiOutputName;
  mMidi->Begin(input, output);
  const std::string& port = mMidi->Selected(Direction::kInput);
  if (input != kMidiOff && port != input) Say("MIDI input \"" + input + "\" isn't connected.");
  // Only a keyboard is worth remembering: with the virtual port the next one that is plugged in would be
  // passed over.
  if (input == kMidiOff && port != kMidiOff && port != kVirtualInput) {
    mState.mMidiInputName = port;
    UpdateINI();
  }
  if (mMidi->Selected(Direction::kOutput) != output) Say("MIDI output \"" + output + "\" isn't connected.");
  Say("MIDI input: " + port);
}

// --- Audio: requests, one after another --------------------------------------------------------------------

void IPlugAPPHost::OnIdle() {
  // The order counts: a finished job delivers its result, the next request may take the thread,
  // and only then comes the look at the health of what runs.
  mThread.Poll();
  StartNext();
  FollowLatency();
  ServiceAudioRecovery();
  if (mMidi->Follow()) Say("MIDI input: " + mMidi->Selected(Direction::kInput));
  mPlug->IdleTick();
}

void IPlugAPPHost::FollowLatency() {
  if (!mAudio) return;
  const AudioStream& stream = *mAudio->stream;
  // Both ways of one stream add up: 512 frames out and 256 in make 768. A separate input isn't
  // counted here.
  if (!mAudio->input.stream) mPlug->SetInputDelay(stream.LatencyFrames() + stream.InputLatencyFrames());
}

void IPlugAPPHost::Request(std::function<void()> start) {
  mRequests.push_back(std::move(start));
  StartNext();
}

void IPlugAPPHost::StartNext() {
  // A request that gives the thread a job ends the loop. It is taken off the queue before it runs,
  // so it may add requests itself.
  while (!mRequests.empty() && !mThread.IsBusy()) {
    const auto start = std::move(mRequests.front());
    mRequests.pop_front();
    start();
  }
}

void IPlugAPPHost::TryToChangeAudio() {
  mWantsAudio = true;
  mPlug->CheckAudioInputPermissions();
  Request([this] {
    // mState is read when the turn comes, so what earlier requests changed in it counts.
    Open(MakeRequest(mState), [this](AudioResult& result) {
      TakeGranted(result);
      SayResult(result);
    });
  });
}

bool IPlugAPPHost::RestartAudio() {
  if (mEnds || mPlug->IsRenderingOffline()) return false;
  TryToChangeAudio();
  return true;
}

void IPlugAPPHost::ChangeAudio(const AppState& wanted, std::function<void(bool changed)> done) {
  mWantsAudio = true;
  mPlug->CheckAudioInputPermissions();
  Request([this, wanted, done = std::move(done)] {
    AudioRequest request = MakeRequest(wanted);
    request.strict = true;
    // If the wish is refused, what really ran comes back, or the present choice when nothing has
    // played yet.
    request.before = mHasPlayed ? mActiveState : mState;
    Open(request, [this, wanted, done](AudioResult& result) {
      // Before TakeGranted, which compares the running device with mState and then writes the
      // granted rate and size over the wished ones.
      if (result.asWanted) CopyAudioSettings(wanted, mState);
      TakeGranted(result);
      SayResult(result);
      done(result.asWanted);
    });
  });
}

void IPlugAPPHost::ListAudio(std::function<void(const AudioDevices&)> done) {
  Request([this, done = std::move(done)] {
    mThread.Run(
        [driver = mDriver, done] { return [devices = ListDevices(*driver), done] { done(devices); }; });
  });
}

AudioRequest IPlugAPPHost::MakeRequest(const AppState& wanted) const {
  AudioRequest request;
  request.wanted = wanted;
  request.inputs = mPlug->NChannelsConnected(ERoute::kInput);
  request.outputs = mPlug->NChannelsConnected(ERoute::kOutput);
  return request;
}

// The device thread owns the streams while it changes them. Functions are copied on their way, streams can't
// be, hence the boxes.
void IPlugAPPHost::Open(const AudioRequest& request, std::function<void(AudioResult&)> done) {
  const auto old = std::make_shared<std::unique_ptr<OpenAudio>>(std::move(mAudio));
  mThread.Run([this, driver = mDriver, request, old, done = std::move(done)] {
    CloseAudioStreams(*driver, std::move(*old));
    const auto result = std::make_shared<AudioResult>(OpenAudioStreams(*driver, request));
    return [this, result, done] {
      // Moves the streams out of the result, so `done` must look at mAudio; result->audio is null
      // by then.
      Connect(std::move(result->audio));
      done(*result);
    };
  });
}

void IPlugAPPHost::CloseAudio() {
  const auto old = std::make_shared<std::unique_ptr<OpenAudio>>(std::move(mAudio));
  mThread.Run([driver = mDriver, old] {
    CloseAudioStreams(*driver, std::move(*old));
    return [] {};
  });
}

void IPlugAPPHost::Connect(std::unique_ptr<OpenAudio> audio) {
  mAudio = std::move(audio);
  mMovedTo.clear();
  mInputMovedTo.clear();
  // After a failure the next attempt waits a second. A host that ends keeps the streams just to
  // close them.
  mNextAttempt = SteadySeconds() + kBetweenAttempts;
  if (!mAudio || mEnds) return;
  mHasPlayed = true;
  mActiveState = mAudio->state;
  mPlayed = mAudio->played;
  const int rate = mActiveState.mSampleRate, frames = mActiveState.mBufferFrames;
  // The instrument is prepared for the granted rate and size before it is connected, because from
  // then on the audio thread may call it.
  mPlug->SetBlockSize(frames);
  mPlug->SetSampleRate(rate);
  mPlug->OnReset();
  mPlug->DropWaitingNoteOns();  // keys struck while nothing played would all sound now
  FollowLatency();
  mPlayed->Connect(*mPlug, frames);
  mOutputWatch.Start(rate, mAudio->stream->RunsInRealTime());
  if (mAudio->input.stream) mInputWatch.Start(mAudio->input.sound->Rate(), true);
}

// The rate and buffer that the chosen device granted are the choice from now on; those of a stand-in aren't.
void IPlugAPPHost::TakeGranted(const AudioResult& result) {
  if (mAudio) mServer = mAudio->server;
  mAwaits = StandsIn();
  if (!mAudio || !result.asWanted || mActiveState.mAudioOutputName != mState.mAudioOutputName) return;
  // Chosen with rate 0 and 256 frames, granted 48000 and 512: the choice becomes 48000 and 512.
  mState.mSampleRate = mActiveState.mSampleRate;
  mState.mBufferFrames = mActiveState.mBufferFrames;
}

void IPlugAPPHost::SayResult(const AudioResult& result) const {
  for (const std::string& note : result.notes) Say(note);
  if (!mAudio) {
    Say(result.hasOutputs ? "No sound: the output can't be opened." : "No sound: there is no output device.");
    return;
  }
  const double latency = 1000.0 * mAudio->stream->LatencyFrames() / mActiveState.mSampleRate;
  Say("Output: " + mAudio->device + " (" + mAudio->server + "), " + std::to_string(mActiveState.mSampleRate) +
      " Hz, " + std::to_string(mActiveState.mBufferFrames) + " frames a buffer, " +
      std::to_string(std::lround(latency)) + " ms");
  Say("Input: " + (mAudio->input.device.empty() ? "none" : mAudio->input.device));
}

// --- Recovery ----------------------------------------------------------------------------------------------

void IPlugAPPHost::ServiceAudioRecovery() {
  // While Open works mAudio is empty, which would otherwise pass for a lost output.
  if (!mWantsAudio || IsChangingAudio()) return;
  const double now = SteadySeconds();
  if (mAudio && (mAudio->stream->IsLost() || mOutputWatch.IsLost(mPlayed->FramesPlayed()))) {
    // Said once: during an offline render the loss is found again at each tick, while recovery
    // waits for the end.
    if (!mLost) Say("The output is gone. Looking for another one.");
    mLost = true;
    mNextAttempt = now;
  }
  // Opening resets the engine, which would spoil an offline render.
  if (mPlug->IsRenderingOffline()) return;
  if (mLost || !mAudio) {
    if (now >= mNextAttempt) RecoverOutput();
    return;
  }
  if (mAudio->stream->MovedTo() != mMovedTo) return FollowMove();
  const OpenInput& input = mAudio->input;
  if (now >= mNextLook && (input.device.empty() || (mAwaits && IsQuiet()))) return LookForDevices();
  if (!input.stream) return;
  if (input.stream->IsLost() || mInputWatch.IsLost(input.sound->FramesWritten())) return RecoverInput();
  if (input.stream->MovedTo() != mInputMovedTo) FollowInputMove();
}

void IPlugAPPHost::RecoverOutput() {
  const bool choiceRan = mHasPlayed && mActiveState.mAudioOutputName == mState.mAudioOutputName;
  AudioRequest request = MakeRequest(choiceRan ? mActiveState : mState);
  request.wanted.mBufferFrames = mState.mBufferFrames;  // what ran may have been a server's own size
  // A device that is there but never played is dead.
  const bool isDead = mLost && choiceRan && !mOutputWatch.HasRun();
  if (isDead) request.wanted.mAudioOutputName = kSystemDefaultOutput;
  // A server may go before it has played for long.
  const bool mayReturn = !isDead || (mAudio->stream->IsLost() && mPlayed->FramesPlayed() > 0);
  // The request takes over from here. If it fails, mAudio stays empty, and that alone brings
  // another attempt a second later.
  mLost = false;
  Request([this, request, mayReturn] {
    Open(request, [this, mayReturn](AudioResult& result) {
      if (mAudio) SayResult(result);
      mAwaits = mayReturn && StandsIn();
    });
  });
}

bool IPlugAPPHost::StandsIn() const {
  return mAudio && (mAudio->server != mServer || mActiveState.mAudioOutputName != mState.mAudioOutputName);
}

bool IPlugAPPHost::CouldReturn(const AudioDevices& devices) const {
  // The same name on another server isn't the chosen device: if "Speakers" was chosen on one
  // server and "Speakers" of another plays, there is nothing to return to until the first server
  // is back.
  const std::string& name = mState.mAudioOutputName;
  return StandsIn() && FindDevice(devices, Direction::kOutput, name) &&
         (devices.server == mServer || name != mActiveState.mAudioOutputName);
}

// The server has taken the sound to another device, without a gap. When the chosen one is gone, that stands
// in for it. While it is there, somebody has done so by hand, and means it.
void IPlugAPPHost::FollowMove() {
  // Noted first, so the next tick doesn't ask again. The list arrives later, when a newer move or
  // a reopened stream may have made it void.
  mMovedTo = mAudio->stream->MovedTo();
  ListAudio([this, id = mMovedTo](const AudioDevices& devices) {
    if (!mAudio || mMovedTo != id) return;
    const AudioDevice* chosen = FindDevice(devices, Direction::kOutput, mState.mAudioOutputName);
    const auto isIt = [&](const AudioDevice& device) { return device.id == id && device.outputs > 0; };
    const auto now = std::find_if(devices.list.begin(), devices.list.end(), isIt);
    if (now != devices.list.end()) mAudio->device = ShortDeviceName(now->name);
    // On the chosen device the chosen name is kept, even if it is that of the system default,
    // because StandsIn compares these names.
    mActiveState.mAudioOutputName = chosen && chosen->id == id ? mState.mAudioOutputName : mAudio->device;
    mAudio->state.mAudioOutputName = mActiveState.mAudioOutputName;
    mAwaits = !chosen;
    Say("Output: " + mAudio->device + " (" + mAudio->server + ")");
  });
}

// Another microphone has its own delay.
void IPlugAPPHost::FollowInputMove() {
  const OpenInput& input = mAudio->input;
  mInputMovedTo = input.stream->MovedTo();
  mPlayed->SetSeparateInput(nullptr);
  input.sound->Renew();
  FollowLatency();
  mPlayed->SetSeparateInput(input.sound);
  ListAudio([this, id = mInputMovedTo](const AudioDevices& devices) {
    if (!mAudio || mInputMovedTo != id) return;
    const auto isIt = [&](const AudioDevice& device) { return device.id == id && device.inputs > 0; };
    const auto now = std::find_if(devices.list.begin(), devices.list.end(), isIt);
    if (now == devices.list.end()) return;
    mAudio->input.device = ShortDeviceName(now->name);
    Say("Input: " + mAudio->input.device);
  });
}

bool IPlugAPPHost::IsQuiet() const {
  // Two seconds at the running rate: more than 96000 frames at 48000.
  return mAudio && mPlayed->QuietFrames() > kLongQuiet * mActiveState.mSampleRate;
}

// For a microphone while there is none, and for the chosen output while another one plays. To open an output
// makes a gap, so the stand-in plays on until nothing has sounded for a while.
void IPlugAPPHost::LookForDevices() {
  mNextLook = SteadySeconds() + kBetweenLooks;
  ListAudio([this](const AudioDevices& devices) {
    if (!mAudio) return;
    const AudioDevice* input = FindDevice(devices, Direction::kInput, mState.mAudioInputName);
    if (!input) input = DefaultDevice(devices, Direction::kInput);
    const std::string id = input ? input->id : "";
    // An input is tried once for each time it turns up. With none there the empty id is kept, so
    // the same microphone counts as new after it was unplugged. The exchange stands first so that
    // it runs at each look.
    const bool hasCome = std::exchange(mTriedInput, id) != id && input && mAudio->input.device.empty();
    // Asked again, because something may have been played while the list was made. If the output
    // does return, Open brings the input too, so hasCome needs no step of its own.
    if (!mAwaits || !IsQuiet() || !CouldReturn(devices)) {
      if (hasCome) ReopenInput({}, true);
      return;
    }
    Request([this] {
      Open(MakeRequest(mState), [this](AudioResult& result) {
        SayResult(result);
        mAwaits = false;  // one that refuses isn't asked again and again
      });
    });
  });
}

void IPlugAPPHost::RecoverInput() {
  mPlayed->SetSeparateInput(nullptr);
  // One that was there but never gave a sound is dead: go on without.
  const bool hasRun = mInputWatch.HasRun();
  // Forgotten, so that LookForDevices may try the same device again if it can't be reopened now.
  if (hasRun) mTriedInput.clear();
  ReopenInput(std::exchange(mAudio->input, {}), hasRun);
}

// Closes the old input and, if `looks`, opens another, while the output plays on. The channel
// count is read here, not on the device thread; the running state is copied when the turn comes,
// so its rate is that of the output at that time.
void IPlugAPPHost::ReopenInput(OpenInput old, bool looks) {
  const auto input = std::make_shared<OpenInput>(std::move(old));
  const int inputs = mPlug->NChannelsConnected(ERoute::kInput);
  Request([this, input, looks, inputs] {
    mThread.Run([this, driver = mDriver, input, looks, inputs, state = mActiveState] {
      CloseStream(std::move(input->stream));
      *input = looks ? ::ReopenInput(*driver, state, inputs) : OpenInput();
      return [this, input] { ConnectInput(std::move(*input)); };
    });
  });
}

void IPlugAPPHost::ConnectInput(OpenInput input) {
  if (!mAudio) return;
  // An empty one is kept as well: its missing device name makes ServiceAudioRecovery look for
  // inputs from time to time.
  mAudio->input = std::move(input);
  mInputMovedTo.clear();
  FollowLatency();
  if (mAudio->input.stream) {
    mPlayed->SetSeparateInput(mAudio->input.sound);
    mInputWatch.Start(mAudio->input.sound->Rate(), true);
    mActiveState.mAudioInputName = mAudio->input.choice;
  }
  Say("Input: " + (mAudio->input.device.empty() ? "none" : mAudio->input.device));
}
