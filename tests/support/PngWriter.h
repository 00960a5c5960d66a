/*
 * Declares a PNG writer that takes four bytes for each pixel.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

bool WriteRgbaPng(const std::string& path, int width, int height, const std::vector<uint8_t>& rgba);
