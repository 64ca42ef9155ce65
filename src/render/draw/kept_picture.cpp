#include "render/draw/kept_picture.h"

#include <algorithm>
#include <cstring>

#include "render/draw/switches.h"

namespace render {

bool KeptPicture::make(gfx::Device* device, int width, int height) {
    kept_.clear();
    texture_ = gfx::make_texture(device, width, height, gfx::Format::BGRA8);
    return texture_ != nullptr;
}

size_t KeptPicture::upload(const uint32_t* pixels, int x, int y, int width, int height) {
    const int row_pixels = texture_->w;
    const uint32_t* from = pixels + y * row_pixels + x;
    gfx::Device* device = texture_.get_deleter().device;
    if (!device->update_texture(texture_.get(), x, y, width, height, from, row_pixels)) {
        kept_.clear();  // the texture isn't what we think: send everything the next time
        return 0;
    }
    return sizeof(uint32_t) * width * height;
}

size_t KeptPicture::update(const uint32_t* pixels) {
    const int width = texture_->w;
    const int height = texture_->h;
    const size_t size = size_t(width) * height;
    if (kept_.size() != size) {
        kept_.assign(pixels, pixels + size);
        return upload(pixels, 0, 0, width, height);
    }

    const auto changed = [&](int row) {
        const size_t at = size_t(row) * width;
        return std::memcmp(pixels + at, kept_.data() + at, width * sizeof(uint32_t)) != 0;
    };
    size_t bytes = 0;
    for (int row = 0; row < height && !kept_.empty(); row++) {
        if (!changed(row)) continue;
        // One upload for each run of changed rows, as wide as their changes together.
        const int first = row;
        int left = width;
        int right = 0;
        for (; row < height && changed(row); row++) {
            const uint32_t* now = pixels + size_t(row) * width;
            uint32_t* then = kept_.data() + size_t(row) * width;
            left = std::mismatch(now, now + left, then).first - now;
            int last = width;
            while (last > right && now[last - 1] == then[last - 1]) last--;
            right = last;
            std::copy_n(now, width, then);
        }
        if (switches().upload_old) {
            left = 0;
            right = width;
        }
        bytes += upload(pixels, left, first, right - left, row - first);
    }
    return bytes;
}

}  // namespace render
