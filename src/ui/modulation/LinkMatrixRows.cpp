#include "ui/modulation/LinkMatrixRows.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "plugin/Zarvine.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

using iplug::igraphics::IPopupMenu;

int GroupOf(int source) {  // -1: not in the table, like the arpeggiators
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) return found.row < kOwnArpLength ? kLfoGroup : -1;
  return found.row < kMacros ? kMacroGroup : kPerformanceGroup;
}

std::string SourceName(const Zarvine& plugin, int source) {
  const ModSource found = FindModSource(source);
  if (found.IsOwn()) {
    return "LFO " + std::to_string(found.oscillator + 1) + "-" + std::to_string(found.row + 1);
  }
  if (found.row < kMacros) return plugin.macroNames[size_t(found.row)];
  return source == kSourceModWheel ? "ModWheel" : ModSourceName(source);
}

}  // namespace

std::string LinkTargetName(const Zarvine& plugin, int param) {
  const LinkPlace place = FindLinkPlace(param);
  if (place.macro >= 0) return plugin.macroNames[size_t(place.macro)];
  std::string name = plugin.GetParam(param)->Name();
  if (place.oscillator < 0) return name;
  const std::string number = std::to_string(place.oscillator + 1);
  if (name.ends_with(" " + number)) name.resize(name.size() - number.size() - 1);
  return "OSC" + number + " " + name;
}

LinkMatrixRows CollectLinkRows(const Zarvine& plugin) {
  LinkMatrixRows rows;
  for (const ModLink& link : GetAllLinks(plugin)) {
    const int group = GroupOf(link.source);
    if (group < 0) continue;
    rows[size_t(group)].push_back({link.source, link.param, link.depth,
                                   SourceName(plugin, link.source),
                                   LinkTargetName(plugin, link.param)});
  }
  for (std::vector<LinkMatrixRow>& group : rows) {
    std::sort(group.begin(), group.end(), [](const LinkMatrixRow& a, const LinkMatrixRow& b) {
      return std::tie(a.sourceName, a.targetName, a.source, a.param) <
             std::tie(b.sourceName, b.targetName, b.source, b.param);
    });
  }
  return rows;
}

// ---- Adding ----

namespace {

struct LinkMatrixTarget {
  std::string name;
  int param;
  auto operator<=>(const LinkMatrixTarget&) const = default;
};

// Every parameter whose control takes links has a companion.
std::vector<LinkMatrixTarget> CollectTargets(const Editor& editor) {
  std::set<int> params;
  for (const ModMultiplierKnob* companion : editor.multiplierKnobs) {
    params.insert(companion->LinkedParam());
  }
  std::vector<LinkMatrixTarget> targets;
  for (const int param : params) targets.push_back({LinkTargetName(editor.plugin, param), param});
  std::sort(targets.begin(), targets.end());
  return targets;
}

std::unique_ptr<IPopupMenu> BuildTargetMenu(const Zarvine& plugin,
                                            const std::vector<LinkMatrixTarget>& targets,
                                            int source) {
  auto macros = std::make_unique<IPopupMenu>(), shared = std::make_unique<IPopupMenu>();
  std::array<std::unique_ptr<IPopupMenu>, kOscillators> blocks;
  for (auto& block : blocks) block = std::make_unique<IPopupMenu>();
  for (const auto& [name, param] : targets) {
    if (!CanAddLink(plugin, source, param)) continue;
    const LinkPlace place = FindLinkPlace(param);
    IPopupMenu& menu = place.macro >= 0        ? *macros
                       : place.oscillator >= 0 ? *blocks[size_t(place.oscillator)]
                                               : *shared;
    menu.AddItem(name, TagOfLink(source, param));
  }
  auto menu = std::make_unique<IPopupMenu>();
  const auto add = [&menu](const std::string& text, std::unique_ptr<IPopupMenu> part) {
    if (part->Count() > 0) menu->AddSubMenu(text, std::move(part));
  };
  add("Macros", std::move(macros));
  for (int o = 0; o < kOscillators; ++o) {
    add("OSC " + std::to_string(o + 1), std::move(blocks[size_t(o)]));
  }
  add("Global", std::move(shared));
  return menu;
}

}  // namespace

void FillAddLinkMenu(const Editor& editor, LinkMatrixGroup group, IPopupMenu& menu) {
  menu.Clear();
  menu.AddItem("Select source, then target", -1, IPopupMenu::kTitle);
  const std::vector<LinkMatrixTarget> targets = CollectTargets(editor);
  const auto add = [&](IPopupMenu& to, const std::string& text, int source) {
    to.AddSubMenu(text, BuildTargetMenu(editor.plugin, targets, source));
  };
  const auto forOscillators = [](auto&& use) {
    for (int o = 0; o < kOscillators; ++o) use(o, "OSC " + std::to_string(o + 1));
  };
  if (group == kMacroGroup) {
    for (int macro = 0; macro < kMacros; ++macro) {
      add(menu, SourceName(editor.plugin, kSourceMacro + macro), kSourceMacro + macro);
    }
  } else if (group == kLfoGroup) {
    forOscillators([&](int o, const std::string& name) {
      auto lfos = std::make_unique<IPopupMenu>();
      for (int lfo = 0; lfo < kLfos; ++lfo) {
        add(*lfos, "LFO " + std::to_string(lfo + 1), OwnSourceId(o, kOwnLfo + lfo));
      }
      menu.AddSubMenu(name, std::move(lfos));
    });
  } else {
    for (int row = kSharedPitchBend; row < kSharedOsc; ++row) {
      add(menu, SourceName(editor.plugin, SharedSourceId(row)), SharedSourceId(row));
    }
    auto oscillators = std::make_unique<IPopupMenu>();
    forOscillators(
        [&](int o, const std::string& name) { add(*oscillators, name, kSourceOscillator + o); });
    menu.AddSubMenu("OSC 1-8", std::move(oscillators));
  }
}

}  // namespace zarvine
