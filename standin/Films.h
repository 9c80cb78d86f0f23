#pragma once

#include <filesystem>

#include "standin/Catalogue.h"

namespace standin {

class Films {
public:
    Films(const Catalogue& catalogue, const std::filesystem::path& cache);
};

} // namespace standin
