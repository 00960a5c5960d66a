/*
 * Turns the text of an effect chain into a saved state of the effects edition. MakeChain() reads
 * the text into a state of the instrument, carries parameters, links, macro names and pedal stages
 * over into a fresh state of the edition, and encodes that. A parameter, link or pedal that the
 * edition has no place for ends in Refuse(), which throws, so no chunk comes back without it.
 */
#include "Chains.h"

#include "engine/ParamIndex.h"
#include "engine/fx/PedalNames.h"
#include "framework/os/ScriptFields.h"
#include "fxedition/state/FxStateChunk.h"
#include "persistence/presets/PresetNames.h"
#include "persistence/presets/PresetText.h"

namespace {

constexpr int kFirst = zarvine::kParamMasterVolume,
              kEnd = zarvine::kParamFirstPedal + zarvine::kPedalParams;

[[noreturn]] void Refuse(const std::string& what) {
  throw iplug::ScriptError{0, "the effects edition has no " + what};
}

// Both products number the master, the macros and the pedals of the first chain alike.
void TakeParameters(const zarvine::SavedState& told, fxedition::SavedState& chain) {
  // The state to compare with goes through ReadPresetText() too, so what reading itself sets isn't
  // taken for a change.
  const auto start = zarvine::StartState();
  zarvine::ReadPresetText("", *start);
  for (int param = 0; param < zarvine::kParameters; ++param) {
    const double value = told.params[size_t(param)];
    if (value == start->params[size_t(param)]) continue;  // the text doesn't change it
    if (param < kFirst || param >= kEnd) Refuse(zarvine::PresetNames().ParamName(param));
    chain.params[size_t(param)] = value;
  }
}

void TakeLinks(zarvine::SavedState& told, fxedition::SavedState& chain) {
  for (const zarvine::ModLink& link : told.LinksByParam().All()) {
    const bool isMacro = link.source < zarvine::kMacros;
    const bool movesPedal = link.param >= zarvine::kParamFirstPedal && link.param < kEnd;
    if (!isMacro || !movesPedal) Refuse("link of " + zarvine::ModSourceName(link.source));
    // The second index counts from kFirst, the master volume, and not from the first pedal, though
    // only links to pedals get this far.
    chain.links.macroGlobalLinks[link.source][link.param - kFirst] = link.depth;
  }
}

}  // namespace

iplug::ByteChunk MakeChain(std::string_view text) {
  const auto told = zarvine::StartState();
  zarvine::ReadPresetText(text, *told);
  const auto chain = fxedition::StartState();
  TakeParameters(*told, *chain);
  TakeLinks(*told, *chain);
  chain->macroNames = told->macroNames;
  chain->pedalStages = told->stages;
  for (const auto& stage : chain->pedalStages) {
    for (int pedal : stage) {
      // The edition takes only pedals numbered below its own kPedals. Nothing is encoded yet, so a
      // refusal leaves no half-made chunk.
      if (pedal >= fxedition::kPedals) Refuse(zarvine::PedalName(pedal));
    }
  }
  iplug::ByteChunk state;
  fxedition::EncodeState(*chain, state);
  return state;
}
