/*
 * Loads SmallPlugin.vst3 as a host would and checks its sound, values, saved state and parameter
 * descriptions. The fixture keeps one module and one instance of it; a test of sound starts the
 * instance, plays a signal with lanes of values, then compares samples or reads values back. The
 * starting gain of 0.5 leaves a signal as it is, so a signal of ones shows the factor directly.
 * Parameter kNothing works as a flag: it reads 1 once a value counts as turned by hand in the
 * host, otherwise 0.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <limits>

#include "tests/vst3_host/host.h"

namespace {

using host::Line;
using host::Sound;

enum { kGain, kShape, kMute, kOffset, kNothing };

class HostedSound : public testing::Test {
 protected:
  static Sound Ones(int frames) {
    Sound sound(static_cast<size_t>(frames));
    std::fill(sound.left.begin(), sound.left.end(), 1.f);
    std::fill(sound.right.begin(), sound.right.end(), 1.f);
    return sound;
  }
  // Declared before the instance, so it is loaded first and let go last; the code of an instance
  // must not vanish under it.
  host::Module module{PLUGINS "/SmallPlugin.vst3"};
  host::Instance plug{module};
};

TEST_F(HostedSound, ARampSoundsTheSameWithEveryBufferSize) {
  const std::vector<Line> ramp{{kGain, {{100, 0.5}, {3000, 1.0}, {3500, 0.0}}}};
  plug.Start();
  const Sound small = plug.Play(Ones(4096), 64, ramp);
  EXPECT_EQ(plug.Play(Ones(4096), 2048, ramp), small);
  EXPECT_EQ(plug.Play(Ones(4096), 4096, ramp), small);
  EXPECT_FLOAT_EQ(small.left[50], 1);
  // In steps of 32 frames, each with the value of its start.
  EXPECT_NEAR(small.left[2990], 1 + (2976 - 100) / 2900.0, 1e-3);
  // 1024 is 32 * 32, so a new step begins between these two neighbours.
  EXPECT_NE(small.left[1023], small.left[1024]);
  EXPECT_FLOAT_EQ(small.left[4095], 0);
}

TEST_F(HostedSound, AListJumpsAtItsFrameAndNotThroughWhatLiesBetween) {
  plug.Start();
  Sound sound = Ones(256);
  // The list has three entries, and a line from 0.0 to 1.0 would pass the middle one at 0.5. Frame
  // 77 lies inside a step of 32 frames (64 to 95), so the jump must be exact to the frame.
  host::Queue shape(kShape, {{0, 0.0}, {77, 1.0}}), empty(kGain, {});
  host::Changes changes({&empty, &shape});
  std::fill(sound.left.begin(), sound.left.end(), -1.f);
  float* channels[] = {sound.left.data(), sound.right.data()};
  // Input and output share their channels, so the plug-in works in place and the result is read
  // from sound itself.
  v3_audio_bus_buffers in{2, 0, {channels}}, out = in;
  v3_process_data data{V3_REALTIME, V3_SAMPLE_32, 256, 1, 1, &in, &out, changes.Get()};
  ASSERT_EQ(plug.Process(data), V3_OK);
  EXPECT_EQ(std::count(sound.left.begin(), sound.left.begin() + 77, -1.f), 77);
  EXPECT_EQ(std::count(sound.left.begin() + 77, sound.left.end(), 1.f), 256 - 77);
}

TEST_F(HostedSound, BuffersWithoutFramesOrChannelsOnlyBringValues) {
  plug.Start();
  host::Queue gain(kGain, {{0, 0.25}}), unknown(99, {{0, 1.0}});
  host::Changes changes({&gain, &unknown});
  v3_process_data data{};
  data.input_params = changes.Get();
  EXPECT_EQ(plug.Process(data), V3_OK);
  EXPECT_EQ(plug.Get(kGain), 0.25);
  data.nframes = 64;
  v3_audio_bus_buffers none{};
  data.outputs = &none;
  data.num_output_buses = 1;
  EXPECT_EQ(plug.Process(data), V3_OK);
}

TEST_F(HostedSound, OneChannelIsEnoughAndSilenceIsToldEachTime) {
  plug.Start();
  Sound sound = Ones(64);
  float *channels[] = {sound.left.data(), sound.right.data()}, *left[] = {sound.left.data()};
  // One channel comes in and two go out; the second has to be filled from the first. The silence
  // bits start at 3, so reading 0 afterwards proves that they were written.
  v3_audio_bus_buffers in{1, 0, {left}}, out{2, 3, {channels}};
  v3_process_data data{V3_REALTIME, V3_SAMPLE_32, 64, 1, 1, &in, &out};
  std::fill(sound.right.begin(), sound.right.end(), 5.f);  // rubbish of the host's last buffer
  plug.Process(data);
  EXPECT_EQ(sound, Ones(64));
  EXPECT_EQ(out.channel_silence_bitset, 0u);
  std::fill(sound.left.begin(), sound.left.end(), 0.f);
  plug.Process(data);
  EXPECT_EQ(out.channel_silence_bitset, 3u);
  // The other samples are still 0 from before. A value that is not a number equals nothing, not
  // even itself, so one left in the output would fail the comparison.
  sound.left[3] = std::numeric_limits<float>::quiet_NaN();
  plug.Process(data);
  EXPECT_EQ(sound, Sound(64));
}

TEST_F(HostedSound, RunsAtEveryRateAndLength) {
  for (const double rate : {1234.0, 44100.0, 1234567.0}) {
    plug.Start(rate, 8192);
    EXPECT_EQ(plug.Play(Ones(20000), 8192), Ones(20000)) << rate;
  }
}

TEST_F(HostedSound, RatesThatNoSoundHasAreRefused) {
  // 1.0 is positive and still refused. NaN makes both < and > false, so a check that asks just for
  // too small or too large would let it through.
  for (const double rate : {-48000.0, 0.0, 1.0, 1e9, std::numeric_limits<double>::quiet_NaN()}) {
    v3_process_setup setup{V3_REALTIME, V3_SAMPLE_32, 512, rate};
    EXPECT_NE(plug.processor->setup_processing(plug.processor.Get(), &setup), V3_OK) << rate;
  }
}

TEST_F(HostedSound, OnlyStereoIsTaken) {
  uint64_t stereo = V3_SPEAKER_L | V3_SPEAKER_R, mono = V3_SPEAKER_M, now = 0;
  const auto arrange = [&](uint64_t* in, uint64_t* out) {
    return plug.processor->set_bus_arrangements(plug.processor.Get(), in, 1, out, 1);
  };
  EXPECT_EQ(arrange(&stereo, &stereo), V3_OK);
  EXPECT_NE(arrange(&mono, &stereo), V3_OK);
  plug.processor->get_bus_arrangement(plug.processor.Get(), V3_INPUT, 0, &now);
  EXPECT_EQ(now, stereo);
}

TEST_F(HostedSound, AValueThatComesLateDisturbsNoAutomation) {
  plug.Start();
  plug.Set(kGain, 0.1);
  EXPECT_EQ(plug.Get(kGain), 0.1);
  // Once a value has come with the sound, Set no longer moves that parameter: 0.2 is ignored and
  // 0.75 stays.
  plug.Play(Ones(64), 64, {{kGain, {{0, 0.75}}}});
  plug.Set(kGain, 0.2);  // the host's editor side is behind
  EXPECT_EQ(plug.Get(kGain), 0.75);
  plug.Set(kOffset, 1);  // others are free
  EXPECT_EQ(plug.Get(kOffset), 1);
}

TEST_F(HostedSound, WhatIsTurnedInTheHostIsToldFromAutomation) {
  const std::vector<Line> line{{kGain, {{0, 0.1}, {200, 0.9}}}};
  plug.Start();
  plug.Play(Ones(256), 64, line);
  plug.Set(kOffset, 1);  // the last values come when it has stopped
  EXPECT_EQ(plug.Get(kNothing), 0);
  host::Instance seeking(module);  // automation follows to another place of the song
  seeking.transport.plays = false;
  seeking.GoTo(96000);
  seeking.Start();
  seeking.Play(Ones(256), 64, line);
  EXPECT_EQ(seeking.Get(kNothing), 0);
  // A value can come with the sound or through Set; either way it must raise the flag while the
  // song rests.
  for (const bool inSound : {false, true}) {
    host::Instance resting(module);
    resting.transport.plays = false;
    resting.Start();
    resting.Play(Ones(64), 64, {{kGain, {{0, resting.Get(kGain) + 1e-8}}}});  // an echo with fewer digits
    EXPECT_EQ(resting.Get(kNothing), 0);
    if (inSound) {
      resting.Play(Ones(256), 64, line);
    } else {
      resting.Set(kOffset, 1);
    }
    resting.Play(Ones(64), 64);
    EXPECT_EQ(resting.Get(kNothing), 1);
  }
  host::Instance told(
      module);  // a lane that plays again holds its value in each buffer, wherever the song rests
  told.transport.plays = false;
  told.Start();
  // Ten buffers repeat the same 0.9. Values that stop coming count as turned by hand above, but
  // the repetition marks a lane.
  for (int i = 0; i < 10; ++i) told.Play(Ones(64), 64, {{kGain, {{0, 0.9}}}});
  told.Play(Ones(256), 64);
  EXPECT_EQ(told.Get(kGain), 0.9);
  EXPECT_EQ(told.Get(kNothing), 0);
}

// Lanes begin before, or move with the song.
TEST_F(HostedSound, WhatIsTurnedInTheHostWhileTheSongPlaysIsToldFromItsLanes) {
  const std::vector<Line> still{{kGain, {{0, 0.9}}}}, ramp{{kGain, {{0, 0.1}, {30000, 0.9}}}},
      step{{kGain, {{0, 0.1}, {29999, 0.1}, {30000, 0.9}}}};
  const struct {
    const char* name;
    std::function<void(host::Instance&)> happens;
    bool isByHand;
  } cases[] = {
      {"one value that stays", [&](host::Instance& its) { its.Play(Ones(1), 1, still); }, true},
      {"one in the host's editor", [](host::Instance& its) { its.Set(kOffset, 1); }, true},
      {"a ramp", [&](host::Instance& its) { its.Play(Ones(32000), 512, ramp); }, false},
      {"a ramp of single values", [&](host::Instance& its) { its.Play(Ones(300), 1, ramp); }, false},
      {"a lane that was heard at the start",
       [&](host::Instance& its) {
         its.Play(Ones(1), 1, {{kMute, {{0, 0.0}}}});
       },
       false},
      {"a step", [&](host::Instance& its) { its.Play(Ones(32000), 512, step); }, false},
      {"the first value after a jump",
       [&](host::Instance& its) {
         // The same single value as in the first case, but after a jump it belongs to the lane at
         // the new place.
         its.GoTo(5'000'000);
         its.Play(Ones(1), 1, still);
       },
       false},
  };
  const std::vector<Line> muted{{kMute, {{0, 1.0}}}};  // it begins with that
  for (const auto& [name, happens, isByHand] : cases) {
    host::Instance playing(module);
    playing.Start();
    playing.Play(Ones(1), 1, muted);
    playing.Play(Ones(24000), 512);
    happens(playing);
    playing.Play(Ones(512), 64);
    EXPECT_EQ(playing.Get(kNothing), isByHand) << name;
  }
}

TEST_F(HostedSound, AStateComesBackWhole) {
  plug.Set(kGain, 0.3);
  plug.Set(kShape, 0.5);
  const host::Bytes state = plug.Save();
  host::Instance other(module);
  EXPECT_TRUE(other.Load(state));
  EXPECT_EQ(other.Save(), state);
  EXPECT_EQ(other.Get(kShape), 0.5);
  // One byte short, then empty: both are refused, and the values loaded before stay as they were.
  EXPECT_FALSE(other.Load({state.begin(), state.end() - 1}));
  EXPECT_FALSE(other.Load({}));
  EXPECT_EQ(other.Save(), state);
}

// The host ends its thread while that is inside the plug-in, here in the middle of saving.
TEST_F(HostedSound, AThreadThatItsHostEndsLeavesThePlugInFirst) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "takes what is left on the stack of such a thread for a fault";
#endif
  // A VST3 object is reached through a pointer to a pointer to its table of functions. The table
  // must therefore stay the first member, for the address of the Job is handed over as the stream
  // and comes back as its.
  struct Job {
    void* table;  // it is the stream, too
    v3_component** component;
    int type;
    size_t written = 0;
  };
  struct {
    v3_funknown unknown;
    v3_bstream stream;
  } table{};
  table.stream.write = [](void* its, void*, int32_t size, int32_t* written) {
    // The thread asks for its own end. While the plug-in holds cancellation off during the call,
    // the request stays pending, the bytes below are counted and saving goes on to its end.
    pthread_cancel(pthread_self());
    pthread_testcancel();
    static_cast<Job*>(its)->written += static_cast<size_t>(*written = size);
    return v3_result{V3_OK};
  };
  const auto save = [](void* its) -> void* {
    const Job& job = *static_cast<Job*>(its);
    pthread_setcanceltype(job.type, nullptr);
    v3_cpp_obj(job.component)->get_state(job.component, static_cast<v3_bstream**>(its));
    // Back outside the plug-in the pending request takes effect here, so pthread_join yields
    // PTHREAD_CANCELED and not the null of the return.
    pthread_testcancel();
    return nullptr;
  };
  for (const int type : {PTHREAD_CANCEL_DEFERRED, PTHREAD_CANCEL_ASYNCHRONOUS}) {
    Job job{&table, plug.component.Get(), type};
    pthread_t thread{};
    void* end = nullptr;
    ASSERT_EQ(pthread_create(&thread, nullptr, save, &job), 0);
    ASSERT_EQ(pthread_join(thread, &end), 0);
    EXPECT_EQ(end, PTHREAD_CANCELED);
    EXPECT_EQ(job.written, plug.Save().size());  // nothing stayed locked
  }
}

TEST_F(HostedSound, ParametersAreDescribedAsTheyAre) {
  const auto about = [&](int index) {
    v3_param_info info{};
    EXPECT_EQ(plug.controller->get_parameter_info(plug.controller.Get(), index, &info), V3_OK);
    return info;
  };
  EXPECT_EQ(about(kGain).step_count, 0);
  // The count of steps is one less than that of the entries: 2 steps make 0, 0.5 and 1, and 0.5 is
  // the one asked for below.
  EXPECT_EQ(about(kShape).step_count, 2);
  EXPECT_EQ(about(kShape).flags, V3_PARAM_CAN_AUTOMATE | V3_PARAM_IS_LIST);
  EXPECT_EQ(about(kOffset).step_count, 8);
  EXPECT_EQ(about(kNothing).flags, V3_PARAM_IS_HIDDEN);
  EXPECT_EQ(iplug::vst3::ReadText(about(kNothing).title, 128), "4");

  v3_str_128 text{};
  double value = 0;
  plug.controller->get_parameter_string_for_value(plug.controller.Get(), kShape, 0.5, text);
  EXPECT_EQ(iplug::vst3::ReadText(text, 128), "Turned over");
  EXPECT_EQ(plug.controller->get_parameter_value_for_string(plug.controller.Get(), kShape, text, &value),
            V3_OK);
  EXPECT_EQ(value, 0.5);
}

// Two instances of one module must not share their values. No fixture is used, since its own
// module would keep the library mapped.
TEST(HostedModule, CanBeUnloadedAndLoadedAgain) {
  for (int i = 0; i < 3; ++i) {
    host::Module module(PLUGINS "/SmallPlugin.vst3");
    ASSERT_EQ(module.Failure(), "");
    host::Instance one(module), two(module);
    one.Set(kGain, 0.2);
    EXPECT_EQ(two.Get(kGain), 0.5);
  }
  // This lists the files mapped into the process; the name is gone only when the library was truly
  // unmapped.
  std::ifstream maps("/proc/self/maps");
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(maps), {}).find("SmallPlugin"), std::string::npos);
}

}  // namespace
