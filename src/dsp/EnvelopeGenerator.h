#pragma once

namespace zarvine {

enum EnvelopeStage : int {
  kEnvelopeIdle = -1,
  kEnvelopeAttack,
  kEnvelopeDecay,
  kEnvelopeSustain,
  kEnvelopeRelease
};

// Attack, decay, sustain, release. Set sampleRate and the three times (SetTimeConstant), StartNote,
// call Process for every sample, StartRelease, and go on until the stage is idle.
struct EnvelopeGenerator {
  const char* name;
  double attackIncrement = 0;     // level added per sample
  double decayCoefficient = 0;    // fraction of the level removed per sample
  double releaseCoefficient = 0;  // the same
  double sampleRate = 44100;
  double level = 0;  // of the current stage, 0..1
  int stage = kEnvelopeIdle;
  double gain = 0;
  double releaseStart = 0;  // output when the release began
  double lastOutput = 0;    // without gain
  double lastScaledOutput = 0;
  bool released = true;  // no note holds it

  explicit EnvelopeGenerator(const char* label) : name(label) {}

  // `kind` is the stage that the time belongs to: attack, decay or release. Times and rates that
  // are already set cost nothing.
  void SetTimeConstant(int kind, double milliseconds);

  void StartNote();
  void StartRelease();
  void Reset();

  // One sample. The sustain level, 0..1, may move at any time.
  double Process(double sustain) {
    double output = level;
    switch (stage) {
      case kEnvelopeAttack:
        level += attackIncrement;
        if (level > 0.999 || attackIncrement == 0) {
          level = 1;
          stage = kEnvelopeDecay;
        }
        output = level;
        break;
      case kEnvelopeDecay:
        level -= level * decayCoefficient;
        output = (1 - sustain) * level + sustain;
        if (level < 1e-6) {
          level = 1;
          stage = kEnvelopeSustain;
          output = sustain;
        }
        break;
      case kEnvelopeSustain:
        output = sustain;
        break;
      case kEnvelopeRelease:
        level -= level * releaseCoefficient;
        if (level < 1e-6 || releaseCoefficient == 0) {
          level = 0;
          stage = kEnvelopeIdle;
        }
        output = releaseStart * level;
        break;
    }
    lastOutput = output;
    return lastScaledOutput = output * gain;
  }

  // The same for a span of frames.
  void Render(const double* sustain, double* output, int frames);

  double GetOutput() const { return lastScaledOutput; }
  int GetStage() const { return stage; }
  bool IsReleased() const { return released; }

 private:
  struct SetTime {
    double milliseconds = -1, sampleRate = 0;
  };
  SetTime mSetTimes[4];  // by kind
};

// Knob position 0..1 and time in milliseconds. The first pair is that of the amplitude's attack,
// the second that of every other time.
double NormalizedToAttackTime(double position);
double AttackTimeToNormalized(double milliseconds);
double NormalizedToEnvelopeTime(double position);
double EnvelopeTimeToNormalized(double milliseconds);

}  // namespace zarvine
