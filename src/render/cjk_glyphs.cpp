#include "render/cjk_glyphs.h"
namespace render::cjk {
const std::span<const Entry> k_ja;
const std::span<const Entry> k_ko;
const std::span<const Entry> k_zh_hans;
const std::span<const Entry> k_zh_hant;
}
