#pragma once

#include <vector>

#include "media/WaveformPeaks.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The highest and the lowest sample of each column, one unit wide, as one shape around `middle`;
// `reach` is the height of a full level. It is one line where a column holds less than a sample.
void FillPeaks(IGraphics& g, const std::vector<PeakRange>& peaks, float left, float middle,
               float reach, const IColor& colour);

}  // namespace zarvine
