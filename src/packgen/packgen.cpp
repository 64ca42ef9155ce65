#include "packgen/packgen.h"

namespace packgen {

bool make(const std::vector<uint8_t>&, const std::string&, Progress&, const Options&, std::string* error) {
    *error = "the generator has no stages yet";
    return false;
}

}  // namespace packgen
