#pragma once

#include "framework/synth/envelope.h"
#include "instrument/synth/mod_value.h"

using Envelope = iplug::ADSREnvelope<double>;

struct EnvelopeRates {
  double attackStep = 1, decayPart = 1, releasePart = 1;

  EnvelopeRates() = default;
  EnvelopeRates(double attackMs, double decayMs, double releaseMs, double sampleRate);
};

// The next n frames of an envelope, as ADSREnvelope::Process gives them one by one. A release goes on below
// its end; whoever owns the envelope decides when it is over.
ModValue NextEnvelope(Envelope& env, const EnvelopeRates& rates, const ModValue& sustain, Row& row, int n);
