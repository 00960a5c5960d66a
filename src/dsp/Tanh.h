#pragma once

namespace zarvine {

// std::tanh of each value, to 15 digits after the point, four at a time.
void Tanh(double* values, int count);

}  // namespace zarvine
