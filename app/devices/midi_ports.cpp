#include "app/devices/midi_ports.h"

#include <algorithm>

#include "app/devices/app_state.h"
#include "support/steady_clock.h"
#include "support/text.h"

using iplug::IMidiMsg;

namespace {

constexpr std::string_view kThrough = "Midi Through";
constexpr uint8_t kSignOfLife = 0xFE;
constexpr int kEnoughSigns = 3;
constexpr double kLongestSilence = 1;  // seconds, of a keyboard that gives them

// "MPK mini 24:0" ends with an address.
std::string_view WithoutAddress(std::string_view name) {
  const size_t blank = name.rfind(' ');
  if (blank == std::string_view::npos) return name;
  const std::string_view address = name.substr(blank + 1);
  const size_t colon = address.find(':');
  const auto isNumber = [](std::string_view text) {
    return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
  };
  // Both sides of the colon must be digits: "MPK mini 24:0" loses its end, while "Port A:1" stays
  // whole.
  const bool isAddress = colon != std::string_view::npos && isNumber(address.substr(0, colon)) &&
                         isNumber(address.substr(colon + 1));
  return isAddress ? name.substr(0, blank) : name;
}

}  // namespace

std::vector<std::string> PlainPortNames(const std::vector<std::string>& names) {
  std::vector<std::string> plain;
  for (const std::string& name : names) {
    // Trimmed again after each cut, which can leave a blank at the new end. Entry i of the result
    // belongs to entry i of the input.
    const std::string_view shorter = Trim(CutUtf8(Trim(WithoutAddress(Trim(name))), kMaxDeviceNameBytes));
    plain.push_back(FreeName(
        shorter,
        [&](const std::string& taken) { return std::find(plain.begin(), plain.end(), taken) != plain.end(); },
        kMaxDeviceNameBytes));
  }
  return plain;
}

MidiPorts::MidiPorts(MidiDriver* driver, iplug::Plugin& plug) : mDriver(driver), mPlug(plug) {
  // Without a driver this stays "off", and that is what keeps Send from reaching the null pointer.
  for (Side& side : mSides) side.selected = kMidiOff;
  if (mDriver) mDriver->mReceive = [this](const uint8_t* bytes, size_t size) { Receive(bytes, size); };
}

MidiPorts::~MidiPorts() {
  if (!mDriver) return;
  // Both ports close before mReceive is cleared, because the driver may call it until then.
  mDriver->Close(Direction::kInput);
  mDriver->Close(Direction::kOutput);
  mDriver->mReceive = nullptr;
}

void MidiPorts::Probe() {
  if (!mDriver) return;
  for (const Direction direction : {Direction::kInput, Direction::kOutput}) {
    const bool output = direction == Direction::kOutput;
    std::vector<std::string>& names = mSides[output].names;
    // BestInput counts on these two fixed entries and starts its search at index 2.
    names = {kMidiOff, output ? kVirtualOutput : kVirtualInput};
    for (std::string& name : mDriver->Ports(direction)) names.push_back(std::move(name));
  }
}

bool MidiPorts::Has(Direction direction, const std::string& name) const {
  const auto& names = Names(direction);
  return std::find(names.begin(), names.end(), name) != names.end();
}

bool MidiPorts::Open(Direction direction, const std::string& name) {
  // Closed before anything is tested, so a failure below leaves this direction "off".
  Close(direction);
  const bool output = direction == Direction::kOutput;
  const bool isVirtual = name == (output ? kVirtualOutput : kVirtualInput);
  if (name == kMidiOff || !Has(direction, name) || !mDriver->Open(direction, isVirtual ? "" : name))
    return false;
  mSides[output].selected = name;
  return true;
}

void MidiPorts::Close(Direction direction) {
  mDriver->Close(direction);
  mSides[direction == Direction::kOutput].selected = kMidiOff;
  // Comes after the driver's Close, so that no new note can arrive behind the releases.
  if (direction == Direction::kInput) LetGo();
}

void MidiPorts::LetGo() {
  const std::lock_guard lock(mMutex);
  // Starts the count anew: Follow would otherwise find the same silence at each call.
  mSigns = 0;
  mHeld.Release([this](const IMidiMsg& msg) { mPlug.DeviceMidi().Push(msg); });
}

bool MidiPorts::Select(Direction direction, const std::string& name) {
  if (!mDriver) return false;
  // Kept even if opening fails, so a caller that wants the earlier choice back has to select it
  // again.
  mSides[direction == Direction::kOutput].chosen = name;
  if (direction == Direction::kInput) mSeeks = false;
  if (Open(direction, name) || name == kMidiOff) return true;
  if (direction == Direction::kInput && !Has(direction, name)) Open(direction, BestInput());
  return false;
}

void MidiPorts::Begin(const std::string& input, const std::string& output) {
  if (!mDriver) return;
  Probe();
  // BestInput obeys "off" at once, so a stored one is emptied here to let it search. An "off" that
  // comes through Select is kept.
  mSides[0].chosen = input == kMidiOff ? "" : input;
  mSides[1].chosen = output;
  Open(Direction::kInput, BestInput());
  Open(Direction::kOutput, output);
}

std::string MidiPorts::BestInput() const {
  const Side& side = Of(Direction::kInput);
  // If the chosen port is gone and the system lists "Midi Through Port-0" and "MPK mini", the
  // second one is taken.
  if (side.chosen == kMidiOff || Has(Direction::kInput, side.chosen)) return side.chosen;
  for (size_t i = 2; i < side.names.size(); ++i) {
    if (side.names[i].rfind(kThrough, 0) != 0) return side.names[i];
  }
  return kVirtualInput;
}

bool MidiPorts::Follow() {
  if (!mDriver) return false;
  const MidiDriver::News news = mDriver->TakeNews();
  for (const Direction direction : {Direction::kInput, Direction::kOutput}) {
    // Closing sets the selection to "off". A port that is already back under the same name thus
    // still differs from the choice and is opened again.
    if (news.lost[direction == Direction::kOutput]) Close(direction);
  }
  if (news.came || news.lost[0] || news.lost[1]) {
    Probe();
    mSeeks = true;
    const Side& output = Of(Direction::kOutput);
    if (output.selected != output.chosen) Open(Direction::kOutput, output.chosen);
  }
  bool isGone = false;
  {
    const std::lock_guard lock(mMutex);
    // Any accepted message renews mLastSign, but a keyboard that gave fewer than three signs is
    // never taken for gone.
    isGone = mSigns >= kEnoughSigns && SteadySeconds() - mLastSign > kLongestSilence;
  }
  if (isGone) LetGo();
  return mSeeks && FollowInput();
}

// The choice waits until nothing is held on the keyboard that plays in its place.
bool MidiPorts::FollowInput() {
  const std::string best = BestInput();
  const std::string& playing = Selected(Direction::kInput);
  // A real port that stands in gives way only to the chosen one, not to another newcomer; "off"
  // and the virtual port give way to whatever is best.
  const bool isStandIn = playing != kMidiOff && playing != kVirtualInput;
  if (best == playing || (isStandIn && best != Chosen(Direction::kInput))) {
    mSeeks = false;
    return false;
  }
  {
    const std::lock_guard lock(mMutex);
    // mSeeks stays set, so the next Follow tries again.
    if (mHeld.Any()) return false;
  }
  mSeeks = false;
  return Open(Direction::kInput, best);
}

// Times aren't used: every message acts at the start of the next buffer.
void MidiPorts::Receive(const uint8_t* bytes, size_t size) {
  // The upper limit also keeps the copy into mData below within its array.
  if (size == 0 || size > iplug::SysExMsg::kMaxBytes) return;
  const std::lock_guard lock(mMutex);
  if (bytes[0] == kSignOfLife) ++mSigns;
  mLastSign = SteadySeconds();
  if (size <= 3) {
    const IMidiMsg msg(0, bytes[0], size > 1 ? bytes[1] : 0, size > 2 ? bytes[2] : 0);
    if (msg.StatusMsg() == IMidiMsg::kNone) return;
    // Noted and pushed under one lock, so LetGo can't queue a release ahead of its note.
    mHeld.Note(msg);
    mPlug.DeviceMidi().Push(msg);
    return;
  }
  iplug::SysExMsg msg;
  msg.mSize = static_cast<int>(size);
  std::copy_n(bytes, size, msg.mData);
  mPlug.DeviceSysEx().Push(msg);
}

void MidiPorts::Send(const IMidiMsg& msg) {
  const uint8_t bytes[] = {msg.mStatus, msg.mData1, msg.mData2};
  const int length = msg.Length();
  if (length > 0 && Selected(Direction::kOutput) != kMidiOff) mDriver->Send(bytes, length);
}
