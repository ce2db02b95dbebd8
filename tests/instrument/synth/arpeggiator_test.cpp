/*
 * Feeds keys to an arpeggiator at given frames and checks which notes it plays, when, and how they
 * sound. A Player queues keys, pedal moves and an optional trigger signal, hands each buffer its
 * due messages before Process(), and records what comes back through ArpOutput. It moves the
 * song's beat and the frame count on after each buffer, so a test can change settings or the beat
 * between two calls of Play(). At the default tempo and step length a step is 6000 frames. Later
 * tests run random settings, compared across buffer sizes or searched for hanging notes.
 */
#include "instrument/synth/arpeggiator/arpeggiator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "instrument/numbers/block_params.h"
#include "support/dsp/sync_steps.h"
#include "support/random.h"

namespace {

constexpr double kRate = 48000;

// An arpeggiator with a song, keys that come at given times, and a record of what it plays.
class Player : public ArpOutput {
 public:
  struct Event {
    int64_t time;
    int note, velocity;  // 0 ends it
    iplug::NoteStart start;
    // Leaves out the start details, so tests that care for transposition or lane compare those on
    // their own.
    bool operator==(const Event& other) const {
      return time == other.time && note == other.note && velocity == other.velocity;
    }
  };

  explicit Player(int type = ArpSettings::kUp) {
    arp.settings.on = true;
    arp.settings.type = type;
    SetBeats(0.25);
  }
  // The length of a step.
  void SetBeats(double beats) {
    arp.settings.sync = true;
    // Looks for the knob position whose synced step has exactly this length. The knob runs from
    // 0.1 to 100 on a logarithmic scale, and each i stands for the middle of one of 32 places. A
    // length that none of them has leaves the rate unchanged.
    for (int i = 0; i < 32; ++i) {
      if (kSyncBeats(i) == beats) arp.settings.rate = 0.1 * std::pow(1000, (i + 0.5) / 31.999);
    }
  }
  static double kSyncBeats(int i);

  // Times count from the present frame. A sequenced key comes from the song and any other from a
  // hand, which is granted more lateness.
  void Key(int note, int velocity = 100, int64_t after = 0, bool sequenced = false, bool follows = false) {
    keys.emplace(now + after, Pressed{iplug::IMidiMsg::NoteOn(note, velocity), sequenced, follows});
  }
  void Up(int note, int64_t after = 0) { keys.emplace(now + after, Pressed{iplug::IMidiMsg::NoteOff(note)}); }
  void Pedal(bool down, int64_t after = 0) {
    keys.emplace(now + after, Pressed{iplug::IMidiMsg::ControlChange(64, down ? 127 : 0)});
  }

  // Plays on in buffers of the given length, or of all kinds of lengths.
  void Play(int64_t frames, int buffer = 0) {
    for (const int64_t end = now + frames; now < end;) {
      // Makes uneven lengths from 1 to 509, such as 32, 484 and 244. It carries on from one call
      // to the next, so buffer edges fall at changing places.
      piece = piece * 31 % 509 + 1;
      const int n = static_cast<int>(std::min<int64_t>(buffer ? buffer : piece, end - now));
      // Hands over the keys that fall into this buffer, with their offsets inside it. They have to
      // be there before Process(), which plays the whole buffer.
      for (; !keys.empty() && keys.begin()->first < now + n; keys.erase(keys.begin())) {
        Pressed key = keys.begin()->second;
        key.msg.mOffset = static_cast<int>(keys.begin()->first - now);
        arp.Add(key.msg, key.sequenced, key.follows);
      }
      // The trigger is read from the present frame on, so a test that uses one must fill it for
      // its whole length.
      arp.Process(transport, kRate, n, trigger.empty() ? nullptr : &trigger[now], *this);
      pulses.insert(pulses.end(), arp.LaneRow(Arpeggiator::kPulse), arp.LaneRow(Arpeggiator::kPulse) + n);
      // Moved only after Process(), which is given the beat of the buffer's first frame.
      transport.beat += n / kRate * transport.BeatsPerSecond();
      now += n;
    }
  }

  std::vector<int> Notes() const {
    std::vector<int> result;
    for (const Event& event : events) {
      if (event.velocity > 0) result.push_back(event.note);
    }
    return result;
  }
  std::vector<int64_t> Times() const {
    std::vector<int64_t> result;
    for (const Event& event : events) {
      if (event.velocity > 0) result.push_back(event.time);
    }
    return result;
  }
  // How long the n-th note lasts.
  int64_t Length(size_t n) const {
    size_t i = 0;
    for (size_t ons = 0; i < events.size(); ++i) {
      if (events[i].velocity > 0 && ons++ == n) break;
    }
    for (size_t j = i; j < events.size(); ++j) {
      if (events[j].note == events[i].note && events[j].velocity == 0) return events[j].time - events[i].time;
    }
    return -1;
  }
  long Sounding() const { return std::count(sounding.begin(), sounding.end(), true); }

  Arpeggiator arp;
  SongClock transport;
  int64_t now = 0;
  std::vector<Event> events;
  std::vector<float> trigger, pulses;
  std::vector<double> transposed;

 private:
  struct Pressed {
    iplug::IMidiMsg msg;
    bool sequenced = false, follows = false;
  };
  void NoteOn(int offset, int note, int velocity, const iplug::NoteStart& start, bool) override {
    EXPECT_TRUE(velocity >= 1 && velocity <= 127);
    events.push_back({now + offset, note, velocity, start});
    sounding[note] = true;
  }
  void NoteOff(int offset, int note) override {
    events.push_back({now + offset, note, 0, {}});
    // Clears the mark and checks that it was set, so an end without a sounding note fails in
    // whichever test causes it.
    EXPECT_TRUE(std::exchange(sounding[note], false)) << "ended twice";
  }
  void Transpose(int, double semitones) override { transposed.push_back(semitones); }
  // Alternates, with -1 first.
  double NextFlipFlop() override { return flipFlop = -flipFlop; }

  // Messages at the same frame stay in the order in which they were queued: a pedal that is queued
  // before a key arrives before it.
  std::multimap<int64_t, Pressed> keys;
  std::array<bool, 128> sounding{};
  double flipFlop = 1;
  int piece = 1;
};

double Player::kSyncBeats(int i) {
  // Must use the same places as SetBeats(), or the rate found there would stand for another step
  // length.
  return SyncStepAt((i + 0.5) / 31.999).beats;
}

using Notes = std::vector<int>;
using Times = std::vector<int64_t>;

}  // namespace

TEST(Arpeggiator, StepsFollowTheSongWhateverTheBuffers) {
  for (const int buffer : {0, 64, 441, 1024}) {
    Player player;
    player.SetBeats(0.125);
    // At 90 a beat is 32000 frames, so an eighth of a beat is 4000.
    player.transport.tempo = 90;
    for (const int key : {62, 48, 55}) player.Key(key);
    player.Play(15000, buffer);
    EXPECT_EQ(player.Notes(), (Notes{48, 55, 62, 48}));
    EXPECT_EQ(player.Times(), (Times{0, 4000, 8000, 12000})) << buffer;

    // Swing makes even steps longer and odd ones shorter: 4000 * (1 + 0.6 * 0.5) = 5200, then
    // 2800. Each pair still takes 8000 frames.
    player.arp.settings.swing = 0.5;
    player.arp.RestartClock();
    player.transport.beat = 0;
    player.events.clear();
    // The keys stay down. Only the clock, the beat and the record go back to zero, so times count
    // from the restart.
    player.now = 0;
    player.Play(15000, buffer);
    EXPECT_EQ(player.Times(), (Times{0, 5200, 8000, 13200})) << buffer;
  }
}

TEST(Arpeggiator, EachTypeHasItsOrder) {
  const struct {
    int type;
    Notes expected;
  } cases[] = {
      {ArpSettings::kUp, {50, 60, 70, 80, 50, 60, 70, 80}},
      {ArpSettings::kDown, {80, 70, 60, 50, 80, 70, 60, 50}},
      {ArpSettings::kUpDown, {50, 60, 70, 80, 70, 60, 50, 60}},
      {ArpSettings::kDownUp, {80, 70, 60, 50, 60, 70, 80, 70}},
      {ArpSettings::kFlip, {50, 80, 60, 70, 50, 80, 60, 70}},
      {ArpSettings::kPlayed, {70, 50, 80, 60, 70, 50, 80, 60}},
  };
  for (const auto& c : cases) {
    Player player(c.type);
    // Pressed out of order, so that sorted orders differ from the order of playing. The two
    // turning orders don't repeat the key at the turn, and kFlip goes from the outer keys inwards.
    for (const int key : {70, 50, 80, 60}) player.Key(key);
    player.Play(8 * 6000);
    EXPECT_EQ(player.Notes(), c.expected) << c.type;
  }
  // With one key there is nowhere to turn, and the key must simply repeat.
  Player single(ArpSettings::kUpDown);
  single.Key(60);
  single.Play(3 * 6000);
  EXPECT_EQ(single.Notes(), (Notes{60, 60, 60}));
}

// The same by a plainer road: each order as its list of places, each step with its own time, and no clock.
TEST(Arpeggiator, PlaysEachOrderOverAnyGridNoteForNote) {
  const auto placeOf = [](int type, int i, int keys) {
    // A turning pattern over 4 keys is 6 long: place 4 folds back to 6 - 4 = 2. A single key would
    // give a length of 0, hence the minimum of 1.
    const int swing = std::max(2 * keys - 2, 1), there = i % swing,
              turned = there < keys ? there : swing - there;
    // Pairs take one key from below and one from above. With 3 keys the round is 4 long, and the
    // middle key comes twice: 0, 2, 1, 1.
    const int pair = i % (keys + keys % 2);
    switch (type) {
      case ArpSettings::kDown:
        return keys - 1 - i % keys;
      case ArpSettings::kUpDown:
        return turned;
      case ArpSettings::kDownUp:
        return keys - 1 - turned;
      case ArpSettings::kFlip:
        return pair % 2 == 0 ? pair / 2 : keys - 1 - pair / 2;
      default:
        return i % keys;
    }
  };
  for (const int type : {ArpSettings::kUp, ArpSettings::kDown, ArpSettings::kUpDown, ArpSettings::kDownUp,
                         ArpSettings::kFlip, ArpSettings::kPlayed}) {
    for (int seed = 0; seed < 100; ++seed) {
      SCOPED_TRACE(std::to_string(type) + ", " + std::to_string(seed));
      Random random(static_cast<uint64_t>(seed));
      Player player(type);
      ArpSettings& s = player.arp.settings;
      const bool ownClock = random.Below(2);
      s.retrigger = ownClock ? ArpSettings::kKey : ArpSettings::kTransport;
      s.steps = 1 + random.Below(16);
      s.swing = random.Below(2) * random.Uniform();
      Notes keys;
      // One to five keys, each from an octave of its own, so no two are the same. The rotation
      // changes the order in which they are played.
      for (int i = 1 + seed % 5; i > 0; --i) keys.push_back(12 * i + random.Below(12));
      std::rotate(keys.begin(), keys.begin() + random.Below(static_cast<int>(keys.size())), keys.end());
      for (int i = 0; i < 16; ++i) {
        s.gate[i] = random.Below(5) ? random.Uniform(0.1, 1) : 0;
        s.joint[i] = random.Below(4) == 0;
        // Each step has its own transposition, which tells in the record which step a note came
        // from.
        s.pitch[i] = i;
      }
      // Sent as the song's keys, so none of the allowances for a late or early hand plays a part.
      for (const int key : keys) player.Key(key, 100, 0, true);
      player.Play(29 * 6000);
      if (type != ArpSettings::kPlayed) std::sort(keys.begin(), keys.end());

      std::vector<Player::Event> expected;
      double begin = 0;
      bool isHeld = false;
      // Compares one step less than was played, so that notes near the end can't be missing just
      // because of swing.
      for (int i = 0; begin < 28 * 6000; ++i) {
        const int step = i % s.steps, place = placeOf(type, i, static_cast<int>(keys.size()));
        // A joint ties a step to the one before it, if that one sounded. The index wraps, so the
        // pattern's last step can tie into its first. A tied step starts no note, yet the count of
        // places moves on, as it does at a rest.
        const bool isTied = isHeld && s.joint[(step + s.steps - 1) % s.steps];
        if (s.gate[step] > 0 && !isTied) {
          expected.push_back({std::lround(begin), keys[static_cast<size_t>(place)], 100, {}});
          expected.back().start.transpose = step;
        }
        isHeld = s.gate[step] > 0;
        // On the song's clock, swing goes by the running number of the step and is twice as
        // strong. On the arpeggiator's own clock it goes by the place in the pattern, so with 3
        // steps the long steps 2 and 0 follow each other.
        const double uneven = (ownClock ? 0.3 : 0.6) * s.swing, way = (ownClock ? step : i) % 2 ? -1 : 1;
        begin += 6000 * (1 + way * uneven);
      }
      std::erase_if(player.events, [](const Player::Event& event) { return event.velocity == 0; });
      ASSERT_GE(player.events.size(), expected.size());
      for (size_t i = 0; i < expected.size(); ++i) {
        EXPECT_NEAR(player.events[i].time, expected[i].time, 1);
        EXPECT_EQ(player.events[i].note, expected[i].note);
        EXPECT_EQ(player.events[i].start.transpose, expected[i].start.transpose);
      }
    }
  }
}

TEST(Arpeggiator, ANewKeyWaitsForItsTurn) {
  Player player;
  for (const int key : {60, 64, 67}) player.Key(key);
  // Key 62 comes between two steps and is next above 60, so it plays at 6000. When 60 is gone, the
  // third place would be 67, but the pattern goes on from the last note and plays 64.
  player.Key(62, 100, 3000);
  player.Up(60, 9000);
  player.Play(6 * 6000);
  EXPECT_EQ(player.Notes(), (Notes{60, 62, 64, 67, 62, 64}));
}

// The old chord's fingers go up between those of the new one.
TEST(Arpeggiator, WhatAStepPlaysDependsOnTheKeysThatItFinds) {
  for (const int type : {ArpSettings::kUp, ArpSettings::kDown, ArpSettings::kPlayed}) {
    std::vector<Notes> heard;
    // The old keys go up at 7000 or 9000 in different orders, while the new ones come from 8000 to
    // 8020. At the next step, 12000, the same three keys are down each time, so the melody has to
    // be the same.
    for (const Times& ups : {Times{7000, 7000, 9000}, Times{9000, 7000, 7000}, Times{7000, 9000, 7000}}) {
      Player player(type);
      for (int i = 0; i < 3; ++i) {
        player.Key(60 + 4 * i);
        player.Up(60 + 4 * i, ups[i]);
        player.Key(74 - 9 * i, 100, 8000 + 10 * i);
      }
      player.Play(6 * 6000);
      heard.push_back(player.Notes());
    }
    EXPECT_EQ(heard[0], heard[1]) << type;
    EXPECT_EQ(heard[0], heard[2]) << type;
  }
}

TEST(Arpeggiator, StepsSayHowNotesSound) {
  Player player;
  auto& s = player.arp.settings;
  s.steps = 4;
  s.velocity = {0.25, 1, 0, 1};
  s.gate = {0.5, 0, 1, 1};
  s.pitch = {0, 0, 7, -12};
  player.Key(60, 80);
  player.Play(4 * 6000);
  // The second step has gate 0 and is a rest, so no note starts at 6000.
  ASSERT_EQ(player.Times(), (Times{0, 12000, 18000}));
  std::vector<Player::Event> ons;
  std::copy_if(player.events.begin(), player.events.end(), std::back_inserter(ons),
               [](auto& e) { return e.velocity; });
  // The step scales the key's velocity: 80 * 0.25 = 20. A step velocity of 0 still gives 1,
  // because a note-on with velocity 0 would mean an end.
  EXPECT_EQ(ons[0].velocity, 20);
  EXPECT_EQ(ons[1].velocity, 1);
  EXPECT_EQ(ons[1].start.transpose, 7);
  EXPECT_EQ(ons[2].start.transpose, -12);
  EXPECT_EQ(ons[2].start.lane, 24);
  // Half of the 6000 frames, by the gate of 0.5.
  EXPECT_EQ(player.Length(0), 3000);
  EXPECT_EQ(player.Length(1), 6000);
}

TEST(Arpeggiator, TiedStepsHoldTheNoteAndNeverMuteAKey) {
  Player player;
  auto& s = player.arp.settings;
  s.joint.fill(true);
  s.pitch[1] = 5;
  // Too late for the step at 0, so it waits for 6000. From then on each step is tied to the one
  // before, and one long note remains.
  player.Key(60, 100, 2500);
  player.Play(4 * 6000);
  EXPECT_EQ(player.Times(), (Times{6000}));  // pressed in the middle of a step
  player.Key(64);
  // The tied note's key goes up while 64 is down. A tie must not keep 64 silent, so it has to
  // start a note of its own.
  player.Up(60, 100);
  player.Play(2 * 6000);
  EXPECT_EQ(player.Notes(), (Notes{60, 64}));
  EXPECT_EQ(player.Sounding(), 1);
  // Later steps have another pitch than the one at which the note began. Without a new strike,
  // this reaches the sounding note through Transpose().
  EXPECT_FALSE(player.transposed.empty());
}

TEST(Arpeggiator, OneStepPlaysEveryKey) {
  Player player;
  // The pattern has one step, but the walk over the keys counts on and doesn't start over with it.
  player.arp.settings.steps = 1;
  player.Play(10000);
  player.Key(60);
  player.Key(64);
  player.Play(4 * 6000);
  EXPECT_EQ(player.Notes(), (Notes{60, 64, 60, 64}));
}

TEST(Arpeggiator, KeysRestartThePatternAsTheySay) {
  Player key;
  key.arp.settings.retrigger = ArpSettings::kKey;
  // The step length counts from the key: 1234 + 6000 = 7234. Key 72 restarts the pattern at 10000,
  // which begins with the lowest key, 60, and reaches 72 one step later.
  key.Key(60, 100, 1234);
  key.Key(72, 100, 10000);
  key.Play(17000);
  EXPECT_EQ(key.Times(), (Times{1234, 7234, 10000, 16000}));
  EXPECT_EQ(key.Notes(), (Notes{60, 60, 60, 72}));

  Player step;
  step.arp.settings.retrigger = ArpSettings::kNextStep;
  for (int i = 0; i < 16; ++i) step.arp.settings.pitch[i] = i;
  step.Play(20000);
  // Pressed at 20000 and begun at 24000, where the song's grid has its fifth step. The
  // transposition of 0 shows that the pattern starts at its first step all the same.
  step.Key(60);
  step.Play(3 * 6000);
  ASSERT_EQ(step.Times(), (Times{24000, 30000, 36000}));
  EXPECT_EQ(step.events[0].start.transpose, 0);

  Player each;
  // Time makes no steps here: 34000 frames could hold several after the first key, but only the
  // two presses play.
  each.arp.settings.keyStep = true;
  each.arp.settings.gate.fill(0.5);
  each.Key(60, 100, 100);
  each.Key(64, 100, 20000);
  each.Play(40000);
  EXPECT_EQ(each.Times(), (Times{100, 20000}));
  EXPECT_EQ(each.Length(0), 3000);
  EXPECT_EQ(each.arp.CurrentStep(), 1);
}

// A hand that comes a little late means the step at hand, which plays again. It has had its pulse. The song
// comes on time.
TEST(Arpeggiator, ALateKeyPlaysItsStepAndMakesNoSecondPulse) {
  struct Case {
    int late;
    bool isSong;
    double beats;
    Times times;
  };
  // At 0.25 beat a hand may be 1900 frames late but not 2000, and the song 30 but not 1900. A late
  // note plays at once, and the next step keeps its place on the grid. The last case has steps of
  // 3000 frames, and 1600 is still in time for the one at 6000.
  for (const Case& c :
       {Case{30, false, 0.25, {6030, 12000, 18000}}, Case{1900, false, 0.25, {7900, 12000, 18000}},
        Case{2000, false, 0.25, {12000, 18000}}, Case{30, true, 0.25, {6030, 12000, 18000}},
        Case{1900, true, 0.25, {12000, 18000}}, Case{1600, false, 0.125, {7600, 9000, 12000}}}) {
    SCOPED_TRACE(c.late);
    Player player;
    player.SetBeats(c.beats);
    player.Key(60, 100, 6000 + c.late, c.isSong);
    player.Play(c.beats == 0.25 ? 24000 : 14000);
    EXPECT_EQ(player.Times(), c.times);
    // The steps in 24000 frames begin at 0, 6000, 12000 and 18000. The first is high from the
    // start and makes no rise, so 3 are left; a repeated step must not add one.
    int rises = 0;
    for (size_t i = 1; i < player.pulses.size(); ++i) rises += player.pulses[i] > player.pulses[i - 1];
    EXPECT_EQ(rises, c.beats == 0.25 ? 3 : 4);
  }
}

// Fingers that come one by one, around the beat: what follows is the pattern of the whole chord.
TEST(Arpeggiator, ALateChordNeedsNoExactFingers) {
  const auto play = [](int type, int retrigger, int from, int apart) {
    Player player(type);
    player.arp.settings.retrigger = retrigger;
    for (int i = 0; i < 16; ++i) player.arp.settings.pitch[i] = i;
    // Holds the middle of each sixteenth of the range for 6000 frames, so the trigger walks
    // through the steps at the song's pace.
    for (int i = 0; type == ArpSettings::kUnlocked && i < 42000; ++i)  // in the same steps
      player.trigger.push_back((i / 6000 + 0.5f) / 16);
    // Fingers come in the order 64, 60, 67. With from -200 and apart 150 they fall at 5800, 5950
    // and 6100, on both sides of the step. With apart 0 they are the song's keys, which makes the
    // reference.
    int late = 6000 + from;
    for (const int key : {64, 60, 67}) player.Key(key, 100, std::exchange(late, late + apart), apart == 0);
    // Until here only the number of notes is compared, since a first finger may play before the
    // others are down. From 11000 on, keys and steps have to match.
    player.Play(11000);
    const Notes first = player.Notes();
    player.events.clear();
    player.Play(31000);
    std::vector<std::pair<int, double>> notes;
    for (const auto& event : player.events) {
      if (event.velocity > 0) notes.emplace_back(event.note, event.start.transpose);
    }
    return std::pair(first.size(), notes);
  };
  for (const int retrigger : {ArpSettings::kTransport, ArpSettings::kNextStep}) {
    for (const int type :
         {ArpSettings::kUp, ArpSettings::kDown, ArpSettings::kUpDown, ArpSettings::kDownUp,
          ArpSettings::kFlip, ArpSettings::kPlayed, ArpSettings::kPoly, ArpSettings::kUnlocked}) {
      for (const int from : {-200, 300, 1700}) {
        if (type == ArpSettings::kUnlocked && from < 0) continue;  // there it plays at once
        EXPECT_EQ(play(type, retrigger, from, 150), play(type, retrigger, 0, 0))
            << type << ' ' << retrigger << ' ' << from;
      }
    }
  }
}

// A strum is quicker than a hand is late.
TEST(Arpeggiator, QuickStepsThatAHandHasMissedFollowAtOnce) {
  const auto play = [](int late, bool song) {
    Player player;
    // A step is 1000 frames here, shorter than the lateness that a hand is granted.
    player.SetBeats(1.0 / 24);
    for (const int key : {60, 64, 67, 71}) player.Key(key, 100, 6000 + late, song);
    player.Play(12000);
    Notes notes = player.Notes();
    // On time, the steps from 6000 to 11000 make six notes. A hand that is 1900 late has missed
    // those at 6000 and 7000, catches up on them, and is back on the grid by the end.
    EXPECT_EQ(player.Times().back(), 11000);
    return notes;
  };
  const Notes onTime = play(0, true);
  EXPECT_EQ(onTime.size(), 6u);
  for (const int late : {300, 960, 1900}) EXPECT_EQ(play(late, false), onTime) << late;
}

// The pattern rests in the second half of each eighth; the hand means the next one.
TEST(Arpeggiator, AHandThatComesEarlyIntoARestBeginsWithItsFirstNote) {
  for (const bool song : {false, true}) {  // songs go on as they were written
    Player player;
    player.SetBeats(1.0 / 24);
    player.arp.settings.steps = 12;
    for (int step = 6; step < 12; ++step) player.arp.settings.gate[step] = 0;
    // Comes at 10560, inside the rest from 6000 to 12000. For the song, the silent step at 11000
    // uses up the turn of 60, so 64 is heard first. For a hand, counting begins at 12000 with 60.
    for (const int key : {60, 64, 67}) player.Key(key, 100, 12000 - 1440, song);
    player.Play(13500);
    EXPECT_EQ(player.Notes(), song ? (Notes{64, 67}) : (Notes{60, 64}));
  }
}

// Likewise, when it joins keys that are held: the steps in between go on without it.
TEST(Arpeggiator, AHandThatJoinsInARestIsCountedFromTheSixteenthThatItMeans) {
  const auto play = [](int early, bool song) {
    Player player(ArpSettings::kUpDown);
    player.SetBeats(1.0 / 24);
    player.arp.settings.steps = 12;
    for (int step = 6; step < 12; ++step) player.arp.settings.gate[step] = 0;
    for (const int key : {50, 60, 64, 67}) player.Key(key);
    // Three keys join the four that are down. The reference has them exactly at 12000; a hand that
    // is up to 1440 frames early must give the same melody, including the turns of the up and down
    // order.
    for (const int key : {48, 62, 69}) player.Key(key, 100, 12000 - early, song);
    player.Play(48000);
    return player.Notes();
  };
  const Notes onTime = play(0, true);
  for (const int early : {1440, 960, 200}) EXPECT_EQ(play(early, false), onTime) << early;
}

TEST(Arpeggiator, AStepRestartBeginsWithTheSong) {
  Player player;
  player.arp.settings.retrigger = ArpSettings::kNextStep;
  // A key at the very beginning of a step needs no waiting, so the first note comes at 0 and not
  // at 6000.
  player.Key(60, 100, 0, true);
  player.Play(13000);
  EXPECT_EQ(player.Times(), (Times{0, 6000, 12000}));
  Player inside;  // found in the middle of a step
  inside.arp.settings.retrigger = ArpSettings::kNextStep;
  // An eighth of a beat is the middle of a step, and the next one begins 3000 frames later.
  inside.transport.beat = 0.125;
  inside.Key(60);
  inside.Play(13000);
  EXPECT_EQ(inside.Times(), (Times{3000, 9000}));
}

TEST(Arpeggiator, TheFingersOfAHandAreOnePress) {
  const auto play = [](int type, bool song) {
    Player player(type);
    player.arp.settings.retrigger = ArpSettings::kKey;
    // The keys come at 0, 960 and 1680. They count as one press, so the later ones don't restart
    // the pattern.
    for (const int key : {60, 64, 67}) player.Key(key, 100, 240 * (key - 60), song);
    player.Play(7000);
    return player.Times();
  };
  for (const bool song : {false, true}) {
    EXPECT_EQ(play(ArpSettings::kUp, song), (Times{0, 6000}));
    // Each later finger joins the sounding chord at once, and at the next step all three play
    // together.
    EXPECT_EQ(play(ArpSettings::kPoly, song), (Times{0, 960, 1680, 6000, 6000, 6000}));
  }

  Player held;  // while the song starts
  held.arp.settings.retrigger = ArpSettings::kKey;
  held.Key(60);
  held.Play(8000);
  // The clock starts again while the key stays down, so the pattern begins anew at 8000 without a
  // new press.
  held.arp.RestartClock();
  held.Play(8000);
  EXPECT_EQ(held.Times(), (Times{0, 6000, 8000, 14000}));
}

// Whichever finger is first, and when the song plays it again.
TEST(Arpeggiator, AChordThatStartsThePatternHasOneMelody) {
  const struct {
    int type;
    Notes expected;  // behind the first note
  } cases[] = {
      {ArpSettings::kUp, {64, 67, 60, 64}},     {ArpSettings::kDown, {64, 60, 67, 64}},
      {ArpSettings::kUpDown, {64, 67, 64, 60}}, {ArpSettings::kDownUp, {64, 60, 64, 67}},
      {ArpSettings::kFlip, {67, 64, 64, 60}},
  };
  for (const auto& c : cases) {
    // Goes through all six orders of the fingers. next_permutation() needs the sorted order first
    // and returns false after the last one.
    for (Notes keys{60, 64, 67}; true;) {
      for (const bool song : {false, true}) {
        Player player(c.type);
        player.arp.settings.retrigger = ArpSettings::kKey;
        for (int i = 0; i < 3; ++i) player.Key(keys[i], 100, 300 * i, song);
        player.Play(25000);
        Notes notes = player.Notes();
        ASSERT_EQ(notes.size(), 5u);
        // The first finger sounds before the others are known, so the first note depends on it.
        // The rest must be the sorted chord's melody from its second place on: for kUp 64, 67, 60,
        // 64.
        EXPECT_EQ(notes[0], keys[0]);
        notes.erase(notes.begin());
        EXPECT_EQ(notes, c.expected) << c.type << ' ' << song;
      }
      if (!std::next_permutation(keys.begin(), keys.end())) break;
    }
  }
}

TEST(Arpeggiator, WhereEachKeyIsAStepATapPlaysItselfOverAHeldKey) {
  for (const int type : {ArpSettings::kUp, ArpSettings::kDown, ArpSettings::kUpDown, ArpSettings::kDownUp,
                         ArpSettings::kPlayed}) {
    // The held key lies below or above all taps, so a tap would lose its turn at one end if the
    // order alone decided.
    for (const int held : {48, 90}) {
      for (const bool pedal : {false, true}) {
        Player player(type);
        player.arp.settings.keyStep = true;
        player.Key(held);
        player.Play(5000);
        const Notes taps{67, 69, 71, 72, 74, 60};
        for (const int key : taps) {
          // Queued before the key, so the pedal is down first. The key then goes up at 2000 and is
          // let go by the pedal at 3000, before the next tap at 5000.
          player.Pedal(pedal);
          player.Key(key);
          player.Up(key, 2000);
          player.Pedal(false, 3000);
          player.Play(5000);
        }
        Notes expected = taps;
        expected.insert(expected.begin(), held);
        EXPECT_EQ(player.Notes(), expected) << type << ' ' << held << ' ' << pedal;
      }
    }
  }
}

TEST(Arpeggiator, AChordPlaysAsOne) {
  Player player(ArpSettings::kPoly);
  for (const int key : {67, 60, 64}) player.Key(key);
  player.Play(7000);
  // Both steps within 7000 frames play the whole chord, from low to high whatever the order of
  // pressing.
  EXPECT_EQ(player.Notes(), (Notes{60, 64, 67, 60, 64, 67}));
  EXPECT_EQ(player.events.back().start.lane, 10);
  EXPECT_EQ(player.Sounding(), 3);
  player.arp.ownLanes = false;
  player.Play(6000);
  EXPECT_EQ(player.events.back().start.lane, 16);
}

TEST(Arpeggiator, LegatoStartsTheNextNoteFirst) {
  Player player;
  player.arp.settings.legato = true;
  player.Key(60);
  player.Key(64);
  player.Play(7000);
  // At 6000 the new note starts before the old one ends. The order in the list matters, though
  // both have the same frame.
  const std::vector<Player::Event> expected = {{0, 60, 100}, {6000, 64, 100}, {6000, 60, 0}};
  EXPECT_EQ(player.events, expected);
}

TEST(Arpeggiator, ThePedalKeepsKeysEvenWhileItIsOff) {
  Player player;
  player.Pedal(true);
  player.Key(60, 100, 10);
  // The finger goes up at 2000, yet the notes at 6000 and 12000 still play, because the pedal
  // holds the key until 13500.
  player.Up(60, 2000);
  player.Play(13000);
  EXPECT_EQ(player.Notes(), (Notes{60, 60, 60}));
  player.Pedal(false, 500);
  player.Play(1000);
  EXPECT_EQ(player.events.back().time, 13500);
  EXPECT_EQ(player.Sounding(), 0);

  // The pedal goes down while the arpeggiator is off. It has to keep track of it, or key 60 would
  // be dropped 10 frames after its press.
  player.arp.settings.on = false;
  player.Pedal(true);
  player.Play(100);
  player.arp.settings.on = true;
  player.Key(60);
  player.Up(60, 10);
  player.Play(100);
  EXPECT_TRUE(player.arp.HoldsNotes());
}

TEST(Arpeggiator, TheTriggerMovesTheSteps) {
  Player edges(ArpSettings::kStepTrig);
  edges.trigger.assign(60000, 0.5f);
  // Resting at 0.5 starts nothing. The rise to 0.6 makes a step, the dip to 0.5 doesn't arm
  // another, and the fall to 0.4 ends the note after 2000 frames. Then 0.55 is enough for the next
  // step.
  std::fill_n(edges.trigger.begin() + 10000, 2000, 0.6f);
  std::fill_n(edges.trigger.begin() + 11000, 300, 0.5f);  // not low enough to count
  std::fill_n(edges.trigger.begin() + 12000, 5000, 0.4f);
  std::fill_n(edges.trigger.begin() + 20000, 10000, 0.55f);
  edges.Key(60);
  edges.Key(64);
  edges.Play(60000);
  EXPECT_EQ(edges.Times(), (Times{10000, 20000}));
  EXPECT_EQ(edges.Notes(), (Notes{60, 64}));
  EXPECT_EQ(edges.Length(0), 2000);

  Player position(ArpSettings::kUnlocked);
  // The value picks one of 16 steps: 0.5 and 0.51 both lie in step 8, so no second note comes at
  // 10000. The top value 1 would be step 16 and counts as 15.
  for (int i = 0; i < 30000; ++i) position.trigger.push_back(i < 10000 ? 0.5f : i < 20000 ? 0.51f : 1.f);
  position.Key(60, 100, 50);
  position.Play(30000);
  EXPECT_EQ(position.Times(), (Times{50, 20000}));
  EXPECT_EQ(position.arp.CurrentStep(), 15);
}

TEST(Arpeggiator, ALateHandPlaysTheStepThatTheTriggerHasBegun) {
  // A hand that is 900 frames late still gets the step of 6000; the song's key and a hand that is
  // 2500 late wait for 12000.
  for (const auto& [late, isSong, first] :
       {std::tuple{900, false, 6900}, {900, true, 12000}, {2500, false, 12000}}) {
    Player player;
    // High for 3000 frames and low for 3000, so it rises at 6000, 12000 and 18000. Step 3 is the
    // current one at 20000, whether or not a late note has played.
    for (int i = 0; i < 24000; ++i) player.trigger.push_back(i % 6000 < 3000);
    player.Key(60, 100, 6000 + late, isSong);
    player.Play(20000);
    EXPECT_EQ(player.Times().at(0), first) << late;
    EXPECT_EQ(player.arp.CurrentStep(), 3) << "it takes no step of its own";
  }
}

TEST(Arpeggiator, ItsPulseIsHighForHalfOfEachStep) {
  Player player;
  player.Key(60);
  player.Play(24000);
  int rises = 0, high = 0;
  for (size_t i = 1; i < player.pulses.size(); ++i) rises += player.pulses[i] > player.pulses[i - 1];
  for (const float x : player.pulses) high += x > 0.5f;
  EXPECT_EQ(rises, 3);  // the first one is high from the start
  // Four steps with 3000 high frames each, give or take a frame at an edge.
  EXPECT_NEAR(high, 12000, 4);
}

TEST(Arpeggiator, AFollowerPlaysInStepWithItsLeader) {
  Player leader(ArpSettings::kRandom), follower;
  leader.arp.settings.randomNote = 1;
  leader.arp.settings.pitch[2] = 7;
  follower.arp.settings = leader.arp.settings;
  leader.transport.beat = follower.transport.beat = 100.1;
  for (const int key : {40, 50, 60}) leader.Key(key);
  for (const int key : {70, 80, 90}) follower.Key(key, 100, 0, false, true);
  for (int i = 0; i < 300; ++i) {
    // Follow() comes before both play the same 480 frames, so the follower takes over where the
    // leader stands at the beginning of the piece. Only the first call passes true.
    follower.arp.Follow(leader.arp, i == 0);
    leader.Play(480, 480);
    follower.Play(480, 480);
  }
  // Makes sure that the random pattern gave enough notes for the comparison to mean something.
  ASSERT_GT(leader.events.size(), 20u);
  ASSERT_EQ(leader.events.size(), follower.events.size());
  for (size_t i = 0; i < leader.events.size(); ++i) {
    EXPECT_EQ(leader.events[i].time, follower.events[i].time);
    // The chords lie 30 semitones apart, so the same random choice of a place shows as this
    // distance.
    EXPECT_EQ(leader.events[i].note + 30, follower.events[i].note);
    EXPECT_EQ(leader.events[i].start.transpose, follower.events[i].start.transpose);
  }
}

TEST(Arpeggiator, AFollowerWithMoreOrFewerKeysPlaysAllOfThem) {
  for (const Notes& keys : {Notes{40}, Notes{40, 50}, Notes{40, 45, 50, 55}}) {
    Player leader, follower;
    for (const int key : keys) leader.Key(key);
    for (const int key : {70, 80, 90}) follower.Key(key);
    // 48000 frames are 8 steps. The follower shares the leader's times but walks over its own
    // three keys, so it neither skips one nor stops at the leader's number.
    for (int i = 0; i < 100; ++i) {
      follower.arp.Follow(leader.arp, false);
      leader.Play(480, 480);
      follower.Play(480, 480);
    }
    EXPECT_EQ(follower.Times(), leader.Times());
    EXPECT_EQ(follower.Notes(), (Notes{70, 80, 90, 70, 80, 90, 70, 80}));
  }
}

TEST(Arpeggiator, ChanceMakesNotesLateButLosesNone) {
  Player player;
  player.arp.settings.randomSpeed = 1;
  player.Key(60);
  player.Play(100 * 6000);
  const Times times = player.Times();
  // Of 100 steps at most one may be missing: a note that was still delayed at the end.
  EXPECT_GE(times.size(), 99u);
  EXPECT_EQ(times[0], 0);
  EXPECT_TRUE(std::any_of(times.begin(), times.end(), [](int64_t t) { return t % 6000 > 500; }));
}

TEST(Arpeggiator, JumpsOfTheSongAndNewRatesKeepItInTime) {
  Player player;
  player.Key(60);
  player.Play(15000);
  // Beat 8 is the beginning of a step, so a note comes at once at 15000, not at 18000 as before
  // the jump.
  player.transport.beat = 8;  // a loop
  player.Play(7000);
  EXPECT_EQ(player.Times(), (Times{0, 6000, 12000, 15000, 21000}));
  player.SetBeats(0.5);
  player.Play(36000);
  EXPECT_EQ(player.Times().size(), 8u);
  // The new steps of 12000 frames lie on the song's grid, which passes through 15000: 27000, 39000
  // and 51000.
  for (size_t i = 5; i < 8; ++i) EXPECT_EQ((player.Times()[i] - 15000) % 12000, 0);
}

TEST(Arpeggiator, NoPatternDependsOnTheBuffers) {
  for (uint64_t seed = 0; seed < 100; ++seed) {
    const auto play = [seed](int buffer) {
      // Seeded anew for each buffer size, so that the same draws give the same settings and keys.
      Random random(seed);
      Player player(random.Below(8));
      auto& s = player.arp.settings;
      s.sync = random.Below(3) > 0;
      s.rate = random.Uniform(2, 40);
      s.retrigger = random.Below(3);
      s.keyStep = random.Below(5) == 0;
      s.swing = random.Below(2) * random.Uniform();
      s.steps = random.Below(16) + 1;
      s.legato = random.Below(2);
      s.randomSpeed = random.Below(3) ? 0 : random.Uniform();
      for (int i = 0; i < 16; ++i) {
        s.gate[i] = random.Uniform();
        s.joint[i] = random.Below(3) == 0;
      }
      player.transport.beat = random.Uniform(0, 100);
      player.transport.tempo = random.Uniform(60, 200);
      for (int i = 0; i < 20; ++i) {
        const int note = 40 + random.Below(30), start = random.Below(60000);
        player.Key(note, 100, start);
        player.Up(note, start + 5000 + random.Below(20000));
      }
      player.Play(100000, buffer);
      return player.events;
    };
    const auto expected = play(1024);
    for (const int buffer : {0, 64}) {
      const auto events = play(buffer);
      ASSERT_EQ(events.size(), expected.size()) << seed;
      for (size_t i = 0; i < events.size(); ++i) {
        // One frame of difference is allowed for rounding, since the beat is summed up over
        // different buffers. Number and order of the notes have to be the same.
        ASSERT_LE(std::abs(events[i].time - expected[i].time), 1) << seed;
        ASSERT_EQ(events[i].note, expected[i].note) << seed;
      }
    }
  }
}

// What a note-on started, its note-off ends, whatever was switched in between.
TEST(Arpeggiator, NoKeyHangsAndNoneStaysMute) {
  for (uint64_t seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    Player player;
    std::array<bool, 128> down{};
    bool pedal = false;
    for (int i = 0; i < 200; ++i) {
      auto& s = player.arp.settings;
      // Less than the 2000 frames played per round, so each message is delivered before the next
      // round queues its own.
      const int after = random.Below(2000), note = 40 + random.Below(6);
      switch (random.Below(12)) {
        case 0:
          s.Set(BlockParam::kArpType, random.Below(10));
          break;
        case 1:
          s.Set(BlockParam::kArpRetrig, random.Below(3));
          break;
        case 2:
          s.Set(BlockParam::kArpSync + 5 * random.Below(2), random.Below(2));  // sync or one step per key
          break;
        case 3:
          s.Set(BlockParam::kArpRate, random.Uniform(0.1, 100));
          s.Set(BlockParam::kArpSteps, random.Below(16) + 1);
          break;
        case 4:
          s.Set(BlockParam::kArpGate + random.Below(16), random.Uniform());
          s.Set(BlockParam::kArpJoint + random.Below(16), random.Below(2));
          break;
        case 5:
          // All three share one value, which is zero about half of the time.
          s.randomSpeed = s.randomLength = s.randomNote = random.Uniform() * random.Below(2);
          s.legato = random.Below(2);
          break;
        case 6:
          player.Pedal(pedal = !pedal, after);
          break;
        case 7:
          player.transport.beat = random.Uniform(0, 30);
          if (random.Below(2)) player.arp.RestartClock();
          break;
        default:
          // Four of the twelve numbers get here and turn a key over, so presses and releases
          // alternate for each key.
          down[note] = !down[note];
          if (down[note]) {
            player.Key(note, 100, after);
          } else {
            player.Up(note, after);
          }
      }
      player.Play(2000);
    }
    // Lets go of all keys, also those that are not down; such releases must end nothing twice.
    for (int note = 0; note < 128; ++note) player.Up(note);
    player.Pedal(false);
    player.Play(10);
    EXPECT_EQ(player.Sounding(), 0);
    EXPECT_FALSE(player.arp.IsBusy());

    player.arp.settings = {};
    player.arp.settings.on = true;
    player.events.clear();
    // A key that stayed marked as muted by the wild settings would be silent here, though they are
    // back to their defaults.
    player.Key(60);
    player.Play(48000);
    EXPECT_GT(player.Notes().size(), 0u);
    player.Up(60);
    player.Play(10);
    EXPECT_EQ(player.Sounding(), 0);
  }
}

TEST(Arpeggiator, KeysSentAnewSoundAtOnce) {
  Player player;
  player.Key(60);
  player.Play(7000);
  // Given the output directly, so the notes end at once without another buffer.
  player.arp.Stop(0, player);
  EXPECT_EQ(player.Sounding(), 0);
  // The same key comes again without having been let go, and must sound on its own frame, not at
  // the next step at 12000.
  player.Key(60, 100, 300);
  player.Play(1000, 1000);
  EXPECT_EQ(player.Times().back(), 7300);
  player.arp.settings.on = false;
  // Switching off ends the sounding note within the next buffer, even one of a single frame, while
  // the key is still down.
  player.Play(1);
  EXPECT_EQ(player.Sounding(), 0);
}
