#include "persistence/HistoryEntry.h"

#include <algorithm>
#include <iterator>

#include "persistence/ProjectEdit.h"

namespace zarvine {

bool HistoryEntry::IsEmpty() const {
  return params.empty() && shapes.empty() && samplePaths.empty() && links.empty() &&
         extras.empty() && (!project || project->IsEmpty());
}

void HistoryEntry::Append(HistoryEntry later) {
  for (const ParamEdit& edit : later.params) {
    const auto known = std::find_if(params.begin(), params.end(),
                                    [&](const ParamEdit& p) { return p.param == edit.param; });
    if (known == params.end()) {
      params.push_back(edit);
    } else {
      known->after = edit.after;
    }
  }
  std::erase_if(params, [](const ParamEdit& edit) { return IsSameValue(edit.before, edit.after); });
  std::move(later.shapes.begin(), later.shapes.end(), std::back_inserter(shapes));
  std::move(later.samplePaths.begin(), later.samplePaths.end(), std::back_inserter(samplePaths));
  links.insert(links.end(), later.links.begin(), later.links.end());
  extras.insert(extras.end(), later.extras.begin(), later.extras.end());
  if (project && later.project) {
    project = std::make_shared<ProjectEdit>(ProjectEdit{project->before, later.project->after});
  } else if (later.project) {
    project = std::move(later.project);
  }
}

}  // namespace zarvine
