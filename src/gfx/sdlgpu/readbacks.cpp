#include "gfx/sdlgpu/readbacks.h"

#include <cstring>
#include <utility>

namespace gfx {

static uint32_t bytes_of(int w, int h) {
    return uint32_t(w) * uint32_t(h) * 4;
}

SDL_GPUTransferBuffer* Readbacks::take_buffer(uint32_t size) {
    if (size == pool_size && !pool.empty()) {
        SDL_GPUTransferBuffer* buffer = pool.back();
        pool.pop_back();
        return buffer;
    }
    if (size != pool_size) empty_pool();
    pool_size = size;
    const SDL_GPUTransferBufferCreateInfo info = {
        .usage = SDL_GPU_TRANSFERBUFFERUSAGE_DOWNLOAD, .size = size, .props = 0};
    return SDL_CreateGPUTransferBuffer(device, &info);
}

void Readbacks::empty_pool() {
    for (SDL_GPUTransferBuffer* buffer : std::exchange(pool, {})) {
        SDL_ReleaseGPUTransferBuffer(device, buffer);
    }
}

Readback Readbacks::record(SDL_GPUCopyPass* pass, SDL_GPUTexture* texture,
                           SDL_GPUTextureFormat format, int first_row, int w, int h) {
    SDL_GPUTransferBuffer* transfer = take_buffer(bytes_of(w, h));
    if (!transfer) return {};
    SDL_GPUTextureRegion from = {};
    from.texture = texture;
    from.y = first_row;
    from.w = w;
    from.h = h;
    from.d = 1;
    const SDL_GPUTextureTransferInfo to = {transfer, 0, uint32_t(w), uint32_t(h)};
    SDL_DownloadFromGPUTexture(pass, &from, &to);
    const bool blue_first = format == SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM ||
                            format == SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM_SRGB;
    return {transfer, nullptr, w, h, blue_first};
}

bool Readbacks::fetch(const Readback& picture, std::vector<uint32_t>& out) {
    out.assign(size_t(picture.w) * picture.h, 0);
    const void* pixels = nullptr;
    if (SDL_WaitForGPUFences(device, true, &picture.fence, 1)) {
        pixels = SDL_MapGPUTransferBuffer(device, picture.transfer, false);
    }
    if (pixels) {
        std::memcpy(out.data(), pixels, out.size() * 4);
        SDL_UnmapGPUTransferBuffer(device, picture.transfer);
    }
    if (picture.blue_first) {
        for (uint32_t& p : out) p = (p & 0xFF00FF00) | (p & 0xFF) << 16 | (p >> 16 & 0xFF);
    }
    drop(picture);
    return pixels;
}

void Readbacks::drop(const Readback& picture) {
    if (picture.fence) SDL_ReleaseGPUFence(device, picture.fence);
    if (bytes_of(picture.w, picture.h) == pool_size) {
        pool.push_back(picture.transfer);
    } else {
        SDL_ReleaseGPUTransferBuffer(device, picture.transfer);
    }
}

}  // namespace gfx
