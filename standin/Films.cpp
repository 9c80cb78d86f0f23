#include "standin/Films.h"

namespace standin {

Films::Films(const Catalogue&, const std::filesystem::path&) {}

} // namespace standin
