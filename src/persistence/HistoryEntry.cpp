#include "persistence/HistoryEntry.h"

#include <algorithm>
#include <iterator>

#include "persistence/ProjectEdit.h"

namespace zarvine {

bool HistoryEntry::IsEmpty() const {
  return params.empty() && shapes.empty() && samplePaths.empty() && links.empty() &&
         extras.empty() && setups.empty() && tempos.empty() && macroNames.empty() &&
         (!project || project->IsEmpty());
}

namespace {

// A drag moves the same value again and again.
template <typename Edit, typename IsSame>
void Merge(std::vector<Edit>& edits, const std::vector<Edit>& later, IsSame&& isSame) {
  for (const Edit& edit : later) {
    const auto known = std::find_if(edits.begin(), edits.end(),
                                    [&](const Edit& one) { return isSame(one, edit); });
    if (known == edits.end()) {
      edits.push_back(edit);
    } else {
      known->after = edit.after;
    }
  }
  std::erase_if(edits, [](const Edit& edit) { return IsSameValue(edit.before, edit.after); });
}

}  // namespace

void HistoryEntry::Append(HistoryEntry later) {
  Merge(params, later.params,
        [](const ParamEdit& a, const ParamEdit& b) { return a.param == b.param; });
  Merge(links, later.links, [](const LinkEdit& a, const LinkEdit& b) {
    return a.source == b.source && a.param == b.param;
  });
  std::move(later.shapes.begin(), later.shapes.end(), std::back_inserter(shapes));
  std::move(later.samplePaths.begin(), later.samplePaths.end(), std::back_inserter(samplePaths));
  extras.insert(extras.end(), later.extras.begin(), later.extras.end());
  Merge(setups, later.setups, [](const SetupEdit&, const SetupEdit&) { return true; });
  Merge(tempos, later.tempos, [](const TempoEdit&, const TempoEdit&) { return true; });
  std::move(later.macroNames.begin(), later.macroNames.end(), std::back_inserter(macroNames));
  if (project && later.project) {
    project = std::make_shared<ProjectEdit>(ProjectEdit{project->before, later.project->after});
  } else if (later.project) {
    project = std::move(later.project);
  }
}

}  // namespace zarvine
