/*
 * Mixes the clips of audio tracks into the output, one track and one run of frames at a time.
 * MakePlayedTracks turns the song into sorted clips, and Install swaps them in while voices sound
 * on. In each run Mix lets PlayClip find or open a voice for every clip in reach, fades out voices
 * that no clip carries on, and AddRows applies fader, volume and pan. A voice's `until` tells how
 * far it has been rendered in this run; neighbouring clips join without a click by matching it.
 */
#include "instrument/core/song/clip_mixer.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kFade = 192;  // frames: as one place falls, the other rises
constexpr int kCut = 32;    // frames in which a clip opens that was cut out of its sample: a hit stays one
constexpr int kPiece = 16;  // frames in which gains run straight
constexpr double kHair = 0.01;  // as in the transport: rounding must not cost a frame
constexpr double kWhole = 2;    // frames that may be missing of a whole sample: beats are rounded, too
constexpr float kSilence = 1e-4f;
constexpr int kMostTracks = 65;

float HeightAt(const velmora_seq::ClipSource& source, double position) {
  float left, right;
  source.Read(position, left, right);
  return left + right;
}

}  // namespace

PlayedTracks MakePlayedTracks(const velmora_seq::Project& project, ClipSamples& samples) {
  PlayedTracks tracks;
  for (const velmora_seq::AudioTrack& track : project.audioTracks) {
    PlayedTrack& played = tracks.emplace_back();
    played.muted = track.muted;
    played.soloed = track.solo;
    played.gain = track.gain;
    for (const auto& lane : track.envelopes) {
      // Of several lanes for the same target the last one wins, and any target but pan is taken
      // for volume.
      if (lane.bypass) continue;
      (lane.target == velmora_seq::kTargetPan ? played.pan : played.volume) = lane;
    }
    // Has one entry for each item, in the same order, so it is indexed by the item even where
    // items are skipped.
    auto fades = velmora_seq::CompileAudioCrossfades(track);
    for (size_t i = 0; i < track.items.size(); ++i) {
      const velmora_seq::Item& item = track.items[i];
      if (item.samplePath.empty()) continue;
      played.clips.push_back({.start = item.start,
                              .end = double{item.start} + item.length,
                              .offset = item.sourceOffset,
                              .rate = item.rate > 0.001f ? item.rate : 1,
                              .resample = item.resample,
                              .reverse = item.reverse,
                              .item = static_cast<int>(i),
                              .sample = samples.Find(item.samplePath),
                              .fades = std::move(fades[i])});
      // Only clips that are resampled clearly faster than they were recorded ask for octaves;
      // stretched ones go without.
      if (item.resample && item.rate > 1.4f) samples.MakeOctaves(item.samplePath);
    }
    // The binary searches in Mix, IsFollowed and BreaksOff need this order. Clips with the same
    // start keep the order of their items.
    std::stable_sort(played.clips.begin(), played.clips.end(),
                     [](const auto& a, const auto& b) { return a.start < b.start; });
    double latest = 0;
    // The latest end of this clip and all before it, which never falls. Ends at 8, 4 and 12 give
    // 8, 8 and 12: at beat 6 the search in Mix begins with the first clip, at beat 8 with the
    // third.
    for (const auto& clip : played.clips) played.latest.push_back(latest = std::max(latest, clip.end));
  }
  return tracks;
}

// All room is taken here, so that mixing needn't allocate. A run must not be longer than
// kMostFrames.
ClipMixer::ClipMixer() : mChannels(kMostTracks) {
  mVoices.reserve(kMostVoices);
  for (auto& row : mRows) row.resize(kMostFrames);
}

void ClipMixer::Install(PlayedTracks& tracks) {
  std::swap(tracks, mTracks);
  // After the swap, so that the new tracks are counted. Voices of the remaining tracks stay, and
  // the next run either finds their clip again or fades them out.
  EndVoices([this](const Voice& voice) { return voice.track >= Count(); });
}

template <class F>
void ClipMixer::EndVoices(F&& ends) {
  // Gives back the hold that PlayClip took when the voice began. Voices must not leave the list in
  // any other way.
  std::erase_if(mVoices, [&](const Voice& voice) {
    if (!ends(voice)) return false;
    voice.sample->Release();
    return true;
  });
}

double ClipMixer::Mix(int index, const Run& run, double* left, double* right) {
  const bool sounded = Sounds(index);
  if (!run.playing && !sounded) return 0;
  PlayedTrack& track = mTracks[index];
  Glide& gain = mChannels[index].fader;
  // The first track is heard through the blocks, which obey "Solo" by themselves.
  const bool isLeftOut = index > 0 && run.soloed && !track.soloed;
  const double target = track.muted || isLeftOut ? 0 : track.gain;
  // Only a new target is set, so that a glide under way isn't begun again with each run.
  if (gain.Target() != target) gain.To(target);
  // Where nothing sounded there is nothing to click, so the fader is at its place from the first
  // frame.
  if (!sounded) gain.Arrive();
  for (auto& row : mRows) std::fill_n(row.begin(), run.frames, 0.f);

  // Voices of the last run ended at its last frame, which is frame 0 of this one; this lets clips
  // pick them up there.
  for (Voice& voice : mVoices) voice.until = 0;
  // A muted track still plays while its fader glides down. After that no clip carries its voices
  // on, and they end by FadeOut.
  const bool silent = target == 0 && !gain.Moving();
  if (run.playing && !silent) {
    const double end = run.beat + run.frames * run.beatsPerFrame;
    const auto first = std::upper_bound(track.latest.begin(), track.latest.end(), run.beat);
    for (size_t i = first - track.latest.begin(); i < track.clips.size() && track.clips[i].start < end; ++i)
      PlayClip(index, track.clips[i], run);
  }
  if (!Sounds(index)) return 0;
  for (Voice& voice : mVoices) {
    // Covers a clip that ended, was moved or deleted, and a transport that stopped.
    if (voice.track == index && voice.until < run.frames) FadeOut(voice, run);
  }
  // fadeOut is negative while a voice plays, then counts the frames that are left, and 0 means
  // done.
  EndVoices([](const Voice& voice) { return voice.fadeOut == 0; });
  // The track begins at the gains of this place in the song, instead of sliding there from where
  // it was last heard.
  if (!sounded) mChannels[index].sides = Sides(track, run, 0);
  return AddRows(index, run, left, right);
}

// What volume and pan make of the two sides.
ClipMixer::Gains ClipMixer::Sides(const PlayedTrack& track, const Run& run, int frame) {
  const auto beat = static_cast<float>(run.beat + frame * run.beatsPerFrame);
  const auto length = static_cast<float>(run.length);
  // The middle of the lane leaves the volume as it is: 0.5 gives 1, and the top gives 2.
  const double volume = track.volume.points.empty() ? 1 : 2 * track.volume.Evaluate(beat, length);
  const double pan = track.pan.points.empty() ? 0.5 : track.pan.Evaluate(beat, length);
  // Only the side turned away from gets quieter: at pan 0.25 left stays at 1 and right falls to
  // 0.5.
  return {volume * std::min(2 * (1 - pan), 1.0), volume * std::min(2 * pan, 1.0)};
}

double ClipMixer::AddRows(int index, const Run& run, double* left, double* right) {
  double* const outputs[2] = {left, right};
  double peak = 0;
  Channel& channel = mChannels[index];
  for (int at = 0; at < run.frames; at += kPiece) {
    const int n = std::min(kPiece, run.frames - at);
    // When the song stands still, so does the beat, and fading voices keep the gains they had.
    const Gains next = run.playing ? Sides(mTracks[index], run, at + n) : channel.sides;
    for (int i = 0; i < n; ++i) {
      const double now = channel.fader.Next(), way = static_cast<double>(i) / n;
      for (int c = 0; c < 2; ++c) {
        const double side = channel.sides[c] + (next[c] - channel.sides[c]) * way;
        const double x = mRows[c][at + i] * now * side;
        outputs[c][at + i] += x;
        peak = std::max(peak, std::fabs(x));
      }
    }
    channel.sides = next;
  }
  return peak;
}

bool ClipMixer::Sounds(int track) const {
  return std::any_of(mVoices.begin(), mVoices.end(),
                     [=](const Voice& voice) { return voice.track == track; });
}

// As it begins with the clip.
ClipMixer::Voice ClipMixer::VoiceOf(int track, const PlayedTrack::Clip& clip, const Run& run) {
  Voice voice;
  voice.track = track;
  voice.sample = clip.sample.get();
  voice.resample = clip.resample;
  voice.source = *clip.sample->Source();
  voice.source.reverse = clip.reverse;
  voice.source.octaves = clip.sample->Octaves();
  // Sample frames for each frame of output: 44100 Hz played at 48000 Hz gives 0.91875.
  voice.step = voice.source.sampleRate / run.sampleRate;
  voice.rate = clip.rate;
  const double perBeat = voice.step / run.beatsPerFrame;
  // In reverse, places count from the sample's end, so a clip starts behind what it leaves out
  // there. With 96000 frames, 24000 to a beat, and a clip of 2 beats at rate 1 without offset, it
  // starts at 48000.
  voice.start = clip.reverse
                    ? voice.source.frames - ((clip.end - clip.start) * clip.rate + clip.offset) * perBeat
                    : clip.offset * perBeat;
  return voice;
}

void ClipMixer::PlayClip(int track, const PlayedTrack::Clip& clip, const Run& run) {
  const auto frameAt = [&](double beat) {
    // A place of 3.004 is still frame 3, one of 3.02 is frame 4. Begin and end round alike, so
    // clips that touch share a frame number and leave no gap.
    const double frame = std::ceil((beat - run.beat) / run.beatsPerFrame - kHair);
    return static_cast<int>(std::clamp(frame, 0.0, static_cast<double>(run.frames)));
  };
  const int from = frameAt(clip.start), to = frameAt(clip.end);
  // Without a source the sample can't sound, and the clip stays silent for this run.
  if (!clip.sample->Source() || from >= to) return;

  Voice wanted = VoiceOf(track, clip, run);
  const double perBeat = wanted.step / run.beatsPerFrame;
  wanted.elapsed = std::max(run.beat + from * run.beatsPerFrame - clip.start, 0.0) * perBeat;

  Voice* voice = FindVoice(wanted, from);
  if (!voice) {
    // The list must not grow past its reserved room: it would allocate, and references to voices
    // would break. The clip is tried again in the next run.
    if (mVoices.size() == kMostVoices) return;
    // Where its sample begins, it needs no fade. Whoever joins it later must not hear a click.
    const bool joins = wanted.elapsed > 2 * wanted.step;
    // A clip entered in its middle fades in over 192 frames, one cut out of its sample over 32.
    // TakesOver must be asked before the start is looked at, since it also ends the voice before.
    wanted.fadeIn = joins ? kFade : !TakesOver(wanted, from) && wanted.start > kWhole ? kCut : 0;
    // Gives clips different first grains, from 1 down to 17/32. Track 1 with item 2 gives 11 / 32,
    // so 0.65625.
    wanted.stretch.SetFirstGrain(1 - (5 * track + 3 * clip.item) % 16 / 32.0);
    wanted.sample->Hold();
    mVoices.push_back(wanted);
    voice = &mVoices.back();
  }
  // A voice that goes on takes the clip's present values, so edits are heard while it plays. Its
  // fade and the state of its stretching stay.
  voice->resample = wanted.resample;
  voice->source.octaves = wanted.source.octaves;
  voice->elapsed = wanted.elapsed;
  voice->step = wanted.step;
  voice->start = wanted.start;
  voice->rate = wanted.rate;
  const double end = wanted.start + (clip.end - clip.start) * clip.rate * perBeat;
  // A clip that stops before its sample does must close with a fade unless something sounds on;
  // one that reaches the end closes only if the sample breaks off there.
  const bool isCut = end < wanted.source.frames - kWhole;
  Play(*voice, from, to, &clip, isCut ? !IsFollowed(mTracks[track], clip, run) : BreaksOff(wanted, clip, run),
       run);
}

// Whether something sounds on behind its end: the same sound in another clip, or what covers the rest of it.
bool ClipMixer::IsFollowed(const PlayedTrack& track, const PlayedTrack::Clip& clip, const Run& run) {
  const double reach = kCut * run.beatsPerFrame;
  // At the end of the loop the song goes on at its start, so that is where to look. The clip
  // itself may be what is found there.
  const bool jumps = std::fabs(clip.end - run.loop.end) < reach;
  const double behind = (jumps ? run.loop.start : clip.end) + reach;
  const auto next = std::upper_bound(track.clips.begin(), track.clips.end(), behind,
                                     [](double beat, const auto& other) { return beat < other.start; });
  // The clips before `next` have begun by then, and `latest` tells whether one of them still
  // sounds.
  return next != track.clips.begin() && track.latest[next - track.clips.begin() - 1] > behind;
}

// One that is at this place of the same sample at this frame.
ClipMixer::Voice* ClipMixer::FindVoice(const Voice& wanted, int frame) {
  for (Voice& voice : mVoices) {
    // A voice already played in this run has moved its `until`, so two clips at the same place
    // can't share it. A clip that starts where another ended can, which makes a cut within one
    // sample inaudible.
    if (voice.track == wanted.track && voice.until == frame && voice.fadeOut < 0 &&
        voice.sample == wanted.sample && voice.source.reverse == wanted.source.reverse &&
        std::fabs(voice.Position() - wanted.Position()) < 2) {
      return &voice;
    }
  }
  return nullptr;
}

// The whole sample ends at the height where the next one begins: somebody sang on over a turn, and each pass
// is a file of its own.
bool ClipMixer::LeadsInto(const Voice& voice, const Voice& next) {
  const double last = voice.source.frames - 1;
  const float before = HeightAt(voice.source, last), after = HeightAt(next.source, next.start);
  // The steeper slope beside the joint sets what is allowed. Heights 0.28, 0.30 and then 0.33,
  // 0.34 have a step of 0.02, and their gap of 0.03 is below 0.04.
  const float step = std::max(std::fabs(before - HeightAt(voice.source, last - 1)),
                              std::fabs(after - HeightAt(next.source, next.start + 1)));
  return std::fabs(after - before) <= 2 * step + kSilence;
}

// Then nothing is left of that one.
bool ClipMixer::TakesOver(const Voice& wanted, int frame) {
  const auto ended = std::find_if(mVoices.begin(), mVoices.end(), [&](const Voice& voice) {
    return voice.track == wanted.track && voice.until == frame && voice.fadeOut < 0 &&
           voice.Position() >= voice.source.frames - kWhole && LeadsInto(voice, wanted);
  });
  if (ended == mVoices.end()) return false;
  // Makes Mix drop that voice without a fade, which would otherwise sound over the new one.
  ended->fadeOut = 0;
  return true;
}

// The sample ends in the middle of a sound, as a voice does that was stopped there, and nothing leads on.
bool ClipMixer::BreaksOff(const Voice& voice, const PlayedTrack::Clip& clip, const Run& run) const {
  const double reach = kCut * run.beatsPerFrame;
  // The closing fade takes the last 192 frames, so before that the answer changes nothing, and the
  // search below is spared.
  if (clip.end - run.beat > (run.frames + kFade) * run.beatsPerFrame) return false;  // not yet
  if (std::fabs(HeightAt(voice.source, voice.source.frames - 1)) <= kSilence) return false;
  const double behind = std::fabs(clip.end - run.loop.end) < reach ? run.loop.start : clip.end;
  const std::vector<PlayedTrack::Clip>& clips = mTracks[voice.track].clips;
  const auto from = [&clips](double beat) {
    return std::lower_bound(clips.begin(), clips.end(), beat,
                            [](const auto& other, double beat) { return other.start < beat; });
  };
  // Only clips that start within 32 frames of the joint can lead on.
  return std::none_of(from(behind - reach), from(behind + reach), [&](const PlayedTrack::Clip& next) {
    return next.sample->Source() && LeadsInto(voice, VoiceOf(voice.track, next, run));
  });
}

void ClipMixer::Play(Voice& voice, int from, int to, const PlayedTrack::Clip* clip, bool closes,
                     const Run& run) {
  const auto gainAt = [&](int frame) {
    double gain = 1;
    if (clip) {
      const double beat = std::clamp(run.beat + frame * run.beatsPerFrame, clip->start, clip->end);
      for (const auto& fade : clip->fades) gain *= fade.Gain(beat);
      // Falls in a straight line to 0 at the clip's end: 96 frames before it the gain is halved.
      if (closes) gain *= std::min((clip->end - beat) / run.beatsPerFrame / kFade, 1.0);
      // Remembered for FadeOut, which has no clip to ask and must go on from the height reached
      // here.
      voice.gain = gain;
    } else {
      // With 192 frames left at the start, 48 frames later it is at 144 / 192, so 0.75 of that
      // height.
      gain = voice.gain * (voice.fadeOut - (frame - from)) / kFade;
    }
    const int fadedIn = voice.fadedIn + frame - from;
    return fadedIn < voice.fadeIn ? gain * fadedIn / voice.fadeIn : gain;
  };
  double gain = gainAt(from);
  for (int at = from; at < to; at += kPiece) {
    const int n = std::min(kPiece, to - at);
    // The gain is worked out at the ends of each piece, with a straight line between them; each
    // piece begins where the last one ended.
    const double next = gainAt(at + n), slope = (next - gain) / n;
    for (int i = 0; i < n; ++i) {
      float left, right;
      // Resampling changes the pitch with the rate, stretching is given the rate apart from the
      // step. In both, `elapsed` counts without the rate.
      if (voice.resample)
        voice.source.Read(voice.Position(), left, right, voice.step * voice.rate);
      else
        voice.stretch.Read(voice.source, voice.elapsed, voice.step, voice.start, voice.rate, left, right);
      const auto now = static_cast<float>(gain + slope * i);
      mRows[0][at + i] += now * left;
      mRows[1][at + i] += now * right;
      voice.elapsed += voice.step;
    }
    gain = next;
  }
  // Held at the longest fade, so that it can't overflow in a long clip.
  voice.fadedIn = std::min(voice.fadedIn + to - from, kFade);
  voice.until = to;
}

void ClipMixer::FadeOut(Voice& voice, const Run& run) {
  // Set once, since a fade may need several runs: with 128 frames each, 192 becomes 64 and then 0.
  if (voice.fadeOut < 0) voice.fadeOut = kFade;
  const int from = voice.until, n = std::min(run.frames - from, voice.fadeOut);
  Play(voice, from, from + n, nullptr, false, run);
  voice.fadeOut -= n;
}
