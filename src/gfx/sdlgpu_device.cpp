// A frame is one command buffer: uploads and passes are recorded into it, and present() submits it.
// SDL shows the window's image (the swapchain's) when the command buffer that asked for it is
// submitted, so whatever submits in mid-frame must also forget that image.
#include "gfx/sdlgpu_device.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>
#include <utility>

#include "base/env.h"
#include "gfx/sdlgpu_readbacks.h"
#include "gfx/sdlgpu_uploads.h"
#include "gfx/shared_device.h"

namespace gfx {
namespace {

struct GTex : Texture {
    SDL_GPUTexture* texture = nullptr;
    SDL_GPUTextureFormat gpu_format = SDL_GPU_TEXTUREFORMAT_INVALID;
};

struct GBuf : Buffer {
    SDL_GPUBuffer* buffer = nullptr;  // null until the first upload
    size_t capacity = 0;
};

// SDL's pipelines fit one format of target; ours draw into any, as on OpenGL: the window's pictures
// are also drawn into a texture, for a recording. So the shaders are kept to make the others from.
struct GPipe : SharedPipeline {
    struct ForFormat {
        SDL_GPUTextureFormat format;
        SDL_GPUGraphicsPipeline* pipeline;
    };
    SDL_GPUShader* vertex_shader = nullptr;
    SDL_GPUShader* fragment_shader = nullptr;
    std::vector<ForFormat> made;
    bool uses_instances = false;
};

constexpr size_t kMostReadbacks = 3;

// SDL can't be asked for a GPU's largest texture, and beyond it Vulkan misbehaves instead of saying
// no. Metal stops here, and desktop GPUs with Vulkan reach at least this far.
constexpr int kLargestTexture = 16384;

// The four ways in which textures are sampled: + 1 linear, + 2 with a depth comparison.
constexpr int kSamplers = 4;
int sampler_of(const Texture& t) {
    return int(t.linear) + 2 * int(t.depth_compare);
}

uint32_t bytes_per_texel(Format format) {
    switch (format) {
        case Format::R8: return 1;
        case Format::RG8: return 2;
        default: return 4;
    }
}

// SDL's device and its hold on the window, freed after everything that was made with them.
struct OwnedGpu {
    SDL_GPUDevice* device;
    SDL_Window* window;  // null: only textures are drawn into

    ~OwnedGpu() {
        if (window) SDL_ReleaseWindowFromGPUDevice(device, window);
        SDL_DestroyGPUDevice(device);
    }
};

class SDLDevice final : public SharedDevice {
  public:
    SDLDevice(SDL_GPUDevice* gpu, SDL_Window* shown_in)
        : owned{gpu, shown_in}, device(gpu), window(shown_in), uploads(gpu), readbacks(gpu) {}
    ~SDLDevice() override;
    bool start(bool vsync, std::string* err);
    const char* name() const override { return SDL_GetGPUDeviceDriver(device); }

    Texture* make_texture(int w, int h, Format format, int usage, bool linear,
                          bool depth_compare) override;
    bool update_texture(Texture* t, int x, int y, int w, int h, const void* pixels,
                        int row_pixels) override;
    Buffer* make_buffer(size_t) override { return new GBuf; }
    bool upload_buffer(Buffer* b, const void* data, size_t bytes) override;
    Pipeline* make_pipeline(const PipelineDesc& desc, std::string* err) override;
    void destroy_texture(Texture* t) override;
    void destroy_buffer(Buffer* b) override;
    void destroy_pipeline(Pipeline* p) override;

    Texture* window_target(int* w, int* h) override;
    void begin_pass(Texture* colour, Texture* depth, const float* clear_rgba,
                    bool clear_depth) override;
    void set_viewport(int x, int y, int w, int h) override;
    void use_pipeline(Pipeline* p) override;
    void draw(int count, int first) override;
    void end_pass() override;
    void present() override;

    bool set_vsync(bool on) override;
    bool set_frames_in_flight(int n) override;
    int frames_in_flight() const override { return frames; }
    void set_acquire_late(bool on) override { acquire_late = on; }
    double acquire_wait_ms() const override { return acquire_wait; }

    bool read_pixels(Texture* t, std::vector<uint32_t>& out) override;
    bool take_captures(std::vector<Capture>& out) override;
    void keep_window_copy(bool on) override;
    bool has_window_copy() const override { return keep_copy && copy.texture; }
    void finish() override;

  private:
    SDL_GPUTextureFormat gpu_format(Format format) const;
    SDL_GPUTexture* make_gpu_texture(int w, int h, SDL_GPUTextureFormat format,
                                     SDL_GPUTextureUsageFlags usage);
    SDL_GPUShader* make_shader(const char* program, const ShaderStage& stage, bool is_vertex,
                               std::string* err);
    SDL_GPUGraphicsPipeline* pipeline_for(GPipe& pipe, SDL_GPUTextureFormat format);

    bool open_commands();
    bool open_copy_pass();
    void end_passes();
    bool submit(SDL_GPUFence** fence = nullptr);
    bool acquire_swapchain();
    void drop_copy();

    bool submit_captured();
    void collect_capture();

    OwnedGpu owned;
    SDL_GPUDevice* device;
    SDL_Window* window;
    SDL_GPUShaderFormat shader_format = SDL_GPU_SHADERFORMAT_INVALID;
    SDL_GPUTextureFormat swapchain_format = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    SDL_GPUTextureFormat depth_format = SDL_GPU_TEXTUREFORMAT_INVALID;
    SDL_GPUSampler* samplers[kSamplers] = {};
    Uploads uploads;

    // This frame's commands. At most one of the two passes is open.
    SDL_GPUCommandBuffer* cmd = nullptr;
    SDL_GPURenderPass* pass = nullptr;
    SDL_GPUCopyPass* copy_pass = nullptr;
    SDL_GPUTextureFormat pass_format = SDL_GPU_TEXTUREFORMAT_INVALID;
    bool reported_submit = false;

    GTex swap;  // the window's own image; null between a submission and the next acquisition
    GTex copy;  // what stands for the window while its picture is captured or kept
    bool copy_used = false;  // this frame draws into the copy
    bool keep_copy = false;
    bool acquire_late = false;
    bool acquired = false;  // the window's image has been asked for since the last submission
    double acquire_wait = 0;
    int frames = 2;

    Readbacks readbacks;
    std::vector<Readback> pending;  // captured pictures that aren't back yet, oldest first
};

// --- Start and end

bool SDLDevice::start(bool vsync, std::string* err) {
    const SDL_GPUShaderFormat taken = SDL_GetGPUShaderFormats(device);
    if (taken & SDL_GPU_SHADERFORMAT_MSL) {
        shader_format = SDL_GPU_SHADERFORMAT_MSL;
    } else if (taken & SDL_GPU_SHADERFORMAT_SPIRV) {
        shader_format = SDL_GPU_SHADERFORMAT_SPIRV;
    } else {
        return fail(err, "no shader format this GPU takes");
    }
    if (window) swapchain_format = SDL_GetGPUSwapchainTextureFormat(device, window);

    for (const SDL_GPUTextureFormat format :
         {SDL_GPU_TEXTUREFORMAT_D32_FLOAT, SDL_GPU_TEXTUREFORMAT_D24_UNORM,
          SDL_GPU_TEXTUREFORMAT_D16_UNORM}) {
        if (SDL_GPUTextureSupportsFormat(
                device, format, SDL_GPU_TEXTURETYPE_2D,
                SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET)) {
            depth_format = format;
            break;
        }
    }
    if (depth_format == SDL_GPU_TEXTUREFORMAT_INVALID) return fail(err, "no depth format");

    for (int i = 0; i < kSamplers; i++) {
        SDL_GPUSamplerCreateInfo info = {};
        info.min_filter = info.mag_filter = i & 1 ? SDL_GPU_FILTER_LINEAR : SDL_GPU_FILTER_NEAREST;
        info.mipmap_mode = SDL_GPU_SAMPLERMIPMAPMODE_NEAREST;
        info.address_mode_u = info.address_mode_v = info.address_mode_w =
            SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
        info.compare_op = SDL_GPU_COMPAREOP_LESS_OR_EQUAL;
        info.enable_compare = i & 2;
        samplers[i] = SDL_CreateGPUSampler(device, &info);
        if (!samplers[i]) return fail(err, std::string("sampler: ") + SDL_GetError());
    }
    set_vsync(vsync);
    return true;
}

SDLDevice::~SDLDevice() {
    end_passes();
    if (cmd) submit();
    SDL_WaitForGPUIdle(device);
    while (!pending.empty()) collect_capture();
    for (SDL_GPUSampler* sampler : samplers) SDL_ReleaseGPUSampler(device, sampler);
    drop_copy();
}

// --- Textures and buffers

SDL_GPUTextureFormat SDLDevice::gpu_format(Format format) const {
    switch (format) {
        case Format::BGRA8: return SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM;
        case Format::RGBA8: return SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
        case Format::R8: return SDL_GPU_TEXTUREFORMAT_R8_UNORM;
        case Format::RG8: return SDL_GPU_TEXTUREFORMAT_R8G8_UNORM;
        case Format::Depth: return depth_format;
    }
    return SDL_GPU_TEXTUREFORMAT_INVALID;
}

SDL_GPUTexture* SDLDevice::make_gpu_texture(int w, int h, SDL_GPUTextureFormat format,
                                            SDL_GPUTextureUsageFlags usage) {
    if (std::max(w, h) > kLargestTexture) {
        std::fprintf(stderr, "gfx: texture %dx%d: larger than GPUs take\n", w, h);
        return nullptr;
    }
    SDL_GPUTextureCreateInfo info = {};
    info.type = SDL_GPU_TEXTURETYPE_2D;
    info.format = format;
    info.usage = usage;
    info.width = std::max(w, 1);
    info.height = std::max(h, 1);
    info.layer_count_or_depth = 1;
    info.num_levels = 1;
    SDL_GPUTexture* texture = SDL_CreateGPUTexture(device, &info);
    if (!texture) std::fprintf(stderr, "gfx: texture %dx%d: %s\n", w, h, SDL_GetError());
    return texture;
}

Texture* SDLDevice::make_texture(int w, int h, Format format, int usage, bool linear,
                                 bool depth_compare) {
    SDL_GPUTextureUsageFlags flags = 0;
    if (usage & kSampled) flags |= SDL_GPU_TEXTUREUSAGE_SAMPLER;
    if (usage & kDrawnInto) {
        flags |= format == Format::Depth ? SDL_GPU_TEXTUREUSAGE_DEPTH_STENCIL_TARGET
                                         : SDL_GPU_TEXTUREUSAGE_COLOR_TARGET;
    }
    auto t = std::make_unique<GTex>();
    t->w = w;
    t->h = h;
    t->format = format;
    t->linear = linear;
    t->depth_compare = depth_compare;
    t->gpu_format = gpu_format(format);
    t->texture = make_gpu_texture(w, h, t->gpu_format, flags);
    return t->texture ? t.release() : nullptr;
}

bool SDLDevice::update_texture(Texture* t, int x, int y, int w, int h, const void* pixels,
                               int row_pixels) {
    if (!t || w < 1 || h < 1) return true;
    const size_t texel = bytes_per_texel(t->format);
    const size_t row_bytes = w * texel;
    const UploadSpace space = uploads.take(row_bytes * h);
    if (!space.transfer) return false;
    for (int row = 0; row < h; row++) {
        std::memcpy(space.write_to + row * row_bytes,
                    static_cast<const uint8_t*>(pixels) + row * row_pixels * texel, row_bytes);
    }
    uploads.written(space);

    const bool recorded = open_copy_pass();
    if (recorded) {
        const SDL_GPUTextureTransferInfo from = {
            .transfer_buffer = space.transfer,
            .offset = space.offset,
            .pixels_per_row = uint32_t(w),
            .rows_per_layer = uint32_t(h),
        };
        SDL_GPUTextureRegion to = {};
        to.texture = static_cast<GTex*>(t)->texture;
        to.x = x;
        to.y = y;
        to.w = w;
        to.h = h;
        to.d = 1;
        SDL_UploadToGPUTexture(copy_pass, &from, &to, false);
    }
    uploads.release(space);
    return recorded;
}

bool SDLDevice::upload_buffer(Buffer* b, const void* data, size_t bytes) {
    if (bytes == 0) return true;
    GBuf& buffer = *static_cast<GBuf*>(b);
    if (bytes > buffer.capacity) {
        SDL_ReleaseGPUBuffer(device, buffer.buffer);
        const size_t capacity = std::max(bytes, buffer.capacity * 3 / 2);
        const SDL_GPUBufferCreateInfo info = {
            .usage = SDL_GPU_BUFFERUSAGE_VERTEX, .size = uint32_t(capacity), .props = 0};
        buffer.buffer = SDL_CreateGPUBuffer(device, &info);
        buffer.capacity = buffer.buffer ? capacity : 0;
        if (!buffer.buffer) {
            std::fprintf(stderr, "gfx: buffer %zu: %s\n", bytes, SDL_GetError());
            return false;
        }
    }
    const UploadSpace space = uploads.take(bytes);
    if (!space.transfer) return false;
    std::memcpy(space.write_to, data, bytes);
    uploads.written(space);

    const bool recorded = open_copy_pass();
    if (recorded) {
        const SDL_GPUTransferBufferLocation from = {space.transfer, space.offset};
        const SDL_GPUBufferRegion to = {buffer.buffer, 0, uint32_t(bytes)};
        // Cycling leaves the old contents to draws that the GPU hasn't done yet.
        SDL_UploadToGPUBuffer(copy_pass, &from, &to, true);
        buffer.bytes = bytes;
    }
    uploads.release(space);
    return recorded;
}

void SDLDevice::destroy_texture(Texture* t) {
    if (!t) return;
    forget(t);
    SDL_ReleaseGPUTexture(device, static_cast<GTex*>(t)->texture);
    delete t;
}

void SDLDevice::destroy_buffer(Buffer* b) {
    if (!b) return;
    forget(b);
    SDL_ReleaseGPUBuffer(device, static_cast<GBuf*>(b)->buffer);
    delete b;
}

// --- Pipelines

SDL_GPUShader* SDLDevice::make_shader(const char* program, const ShaderStage& stage, bool is_vertex,
                                      std::string* err) {
    SDL_GPUShaderCreateInfo info = {};
    if (shader_format == SDL_GPU_SHADERFORMAT_MSL) {
        info.code = reinterpret_cast<const uint8_t*>(stage.msl);
        info.code_size = std::strlen(stage.msl);
        info.entrypoint = "main0";
    } else {
        info.code = stage.spirv.data();
        info.code_size = stage.spirv.size();
        info.entrypoint = "main";
    }
    info.format = shader_format;
    info.stage = is_vertex ? SDL_GPU_SHADERSTAGE_VERTEX : SDL_GPU_SHADERSTAGE_FRAGMENT;
    info.num_samplers = stage.samplers.size();
    info.num_uniform_buffers = stage.block_size ? 1 : 0;
    SDL_GPUShader* shader = SDL_CreateGPUShader(device, &info);
    if (!shader) {
        fail(err, std::string(program) + (is_vertex ? " vertex" : " fragment") +
                      " shader: " + SDL_GetError());
    }
    return shader;
}

SDL_GPUGraphicsPipeline* SDLDevice::pipeline_for(GPipe& pipe, SDL_GPUTextureFormat format) {
    if (pipe.desc.targets == 0) format = SDL_GPU_TEXTUREFORMAT_INVALID;  // draws depth only
    const auto found = std::ranges::find(pipe.made, format, &GPipe::ForFormat::format);
    if (found != pipe.made.end()) return found->pipeline;

    const PipelineDesc& desc = pipe.desc;
    std::vector<SDL_GPUVertexAttribute> attrs;
    for (const BoundAttr& attr : pipe.attrs) {
        constexpr SDL_GPUVertexElementFormat kFloats[] = {
            SDL_GPU_VERTEXELEMENTFORMAT_FLOAT, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2,
            SDL_GPU_VERTEXELEMENTFORMAT_FLOAT3, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4};
        const int floats = std::clamp(attr.source.components, 1, 4);
        attrs.push_back(
            {attr.location, attr.source.slot, kFloats[floats - 1], uint32_t(attr.source.offset)});
    }
    const SDL_GPUVertexBufferDescription vertex_buffers[kBufferSlots] = {
        {0, uint32_t(desc.stride), SDL_GPU_VERTEXINPUTRATE_VERTEX, 0},
        {1, uint32_t(desc.instance_stride), SDL_GPU_VERTEXINPUTRATE_INSTANCE, 0},
    };
    SDL_GPUColorTargetDescription target = {};
    target.format = format;
    target.blend_state.enable_blend = desc.blend;
    target.blend_state.src_color_blendfactor = SDL_GPU_BLENDFACTOR_SRC_ALPHA;
    target.blend_state.dst_color_blendfactor = SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA;
    target.blend_state.color_blend_op = SDL_GPU_BLENDOP_ADD;
    target.blend_state.src_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE;
    target.blend_state.dst_alpha_blendfactor = SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA;
    target.blend_state.alpha_blend_op = SDL_GPU_BLENDOP_ADD;

    SDL_GPUGraphicsPipelineCreateInfo info = {};
    info.vertex_shader = pipe.vertex_shader;
    info.fragment_shader = pipe.fragment_shader;
    info.vertex_input_state.vertex_buffer_descriptions = vertex_buffers;
    info.vertex_input_state.num_vertex_buffers = pipe.uses_instances ? 2 : 1;
    info.vertex_input_state.vertex_attributes = attrs.data();
    info.vertex_input_state.num_vertex_attributes = attrs.size();
    info.primitive_type =
        desc.strip ? SDL_GPU_PRIMITIVETYPE_TRIANGLESTRIP : SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    info.depth_stencil_state.compare_op = SDL_GPU_COMPAREOP_LESS;
    info.depth_stencil_state.enable_depth_test = desc.depth;
    info.depth_stencil_state.enable_depth_write = desc.depth;
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = desc.targets;
    info.target_info.depth_stencil_format = depth_format;
    info.target_info.has_depth_stencil_target = desc.depth;
    SDL_GPUGraphicsPipeline* pipeline = SDL_CreateGPUGraphicsPipeline(device, &info);
    if (pipeline) pipe.made.push_back({format, pipeline});
    return pipeline;
}

Pipeline* SDLDevice::make_pipeline(const PipelineDesc& desc, std::string* err) {
    auto pipe = std::make_unique<GPipe>();
    if (!pipe->start(desc, err)) return nullptr;
    pipe->uses_instances = std::ranges::any_of(
        pipe->attrs, [](const BoundAttr& attr) { return attr.source.slot == 1; });

    const char* program = pipe->desc.name;
    pipe->vertex_shader = make_shader(program, *pipe->vertex.stage, true, err);
    if (pipe->vertex_shader)
        pipe->fragment_shader = make_shader(program, *pipe->fragment.stage, false, err);
    bool made = pipe->fragment_shader;
    if (made && !pipeline_for(*pipe, desc.to_window ? swapchain_format : gpu_format(desc.format))) {
        made = fail(err, std::string(program) + ": pipeline: " + SDL_GetError());
    }
    pipelines.push_back(pipe.get());
    if (made) return pipe.release();
    destroy_pipeline(pipe.release());
    return nullptr;
}

void SDLDevice::destroy_pipeline(Pipeline* p) {
    if (!p) return;
    GPipe* pipe = static_cast<GPipe*>(p);
    forget(pipe);
    for (const GPipe::ForFormat& entry : pipe->made) {
        SDL_ReleaseGPUGraphicsPipeline(device, entry.pipeline);
    }
    SDL_ReleaseGPUShader(device, pipe->vertex_shader);
    SDL_ReleaseGPUShader(device, pipe->fragment_shader);
    delete pipe;
}

// --- The frame's commands

bool SDLDevice::open_commands() {
    if (!cmd) cmd = SDL_AcquireGPUCommandBuffer(device);
    return cmd;
}

bool SDLDevice::open_copy_pass() {
    if (copy_pass) return true;
    end_passes();
    if (!open_commands()) return false;
    copy_pass = SDL_BeginGPUCopyPass(cmd);
    return copy_pass;
}

void SDLDevice::end_passes() {
    if (copy_pass) SDL_EndGPUCopyPass(std::exchange(copy_pass, nullptr));
    end_pass();
}

// Sends the commands off, with a fence for whoever wants to wait. False when the GPU didn't take
// them, for instance because it was lost.
bool SDLDevice::submit(SDL_GPUFence** fence) {
    end_passes();
    bool taken = false;
    if (fence) {
        *fence = SDL_SubmitGPUCommandBufferAndAcquireFence(cmd);
        taken = *fence;
    } else {
        taken = SDL_SubmitGPUCommandBuffer(cmd);
    }
    if (!taken && !reported_submit) {
        std::fprintf(stderr, "gfx: the GPU took no picture: %s\n", SDL_GetError());
    }
    reported_submit = !taken;  // once, not with every picture
    cmd = nullptr;
    uploads.next_round();
    swap.texture = nullptr;
    acquired = false;
    return taken;
}

// Waits for the window's next image. False when there is none, as for a minimised window.
bool SDLDevice::acquire_swapchain() {
    acquired = true;
    swap.texture = nullptr;
    uint32_t w = 0;
    uint32_t h = 0;
    const uint64_t before = SDL_GetPerformanceCounter();
    const bool asked = SDL_WaitAndAcquireGPUSwapchainTexture(cmd, window, &swap.texture, &w, &h);
    acquire_wait = (SDL_GetPerformanceCounter() - before) * 1000.0 / SDL_GetPerformanceFrequency();
    if (!asked || !swap.texture) return false;
    swap.w = w;
    swap.h = h;
    return true;
}

Texture* SDLDevice::window_target(int* w, int* h) {
    if (!window || !open_commands()) return nullptr;
    swap.gpu_format = swapchain_format;
    swap.texture = nullptr;
    acquired = false;
    if (acquire_late) {
        if (!SDL_GetWindowSizeInPixels(window, &swap.w, &swap.h) || swap.w <= 0 || swap.h <= 0)
            return nullptr;
        acquire_wait = 0;
    } else {
        end_passes();
        if (!acquire_swapchain()) return nullptr;
    }
    if (w) *w = swap.w;
    if (h) *h = swap.h;
    if (!capture_on && !keep_copy) return &swap;

    if (!copy.texture || copy.w != swap.w || copy.h != swap.h) {
        drop_copy();
        copy.w = swap.w;
        copy.h = swap.h;
        copy.gpu_format = swapchain_format;
        copy.texture =
            make_gpu_texture(copy.w, copy.h, swapchain_format,
                             SDL_GPU_TEXTUREUSAGE_SAMPLER | SDL_GPU_TEXTUREUSAGE_COLOR_TARGET);
    }
    copy_used = copy.texture;
    return copy_used ? &copy : &swap;
}

void SDLDevice::begin_pass(Texture* colour, Texture* depth, const float* clear_rgba,
                           bool clear_depth) {
    end_passes();
    if (!open_commands()) return;
    if (colour == &swap && !acquired) acquire_swapchain();
    if (colour == &swap && !swap.texture) return;  // nothing to draw into: the pass draws nothing

    SDL_GPUColorTargetInfo colour_info = {};
    if (colour) {
        const GTex& target = *static_cast<GTex*>(colour);
        pass_format = target.gpu_format;
        colour_info.texture = target.texture;
        colour_info.load_op = clear_rgba ? SDL_GPU_LOADOP_CLEAR : SDL_GPU_LOADOP_LOAD;
        if (clear_rgba)
            colour_info.clear_color = {clear_rgba[0], clear_rgba[1], clear_rgba[2], clear_rgba[3]};
        colour_info.store_op = SDL_GPU_STOREOP_STORE;
    }
    SDL_GPUDepthStencilTargetInfo depth_info = {};
    if (depth) {
        depth_info.texture = static_cast<GTex*>(depth)->texture;
        depth_info.clear_depth = 1.0f;
        depth_info.load_op = clear_depth ? SDL_GPU_LOADOP_CLEAR : SDL_GPU_LOADOP_LOAD;
        depth_info.store_op = SDL_GPU_STOREOP_STORE;
        depth_info.stencil_load_op = SDL_GPU_LOADOP_DONT_CARE;
        depth_info.stencil_store_op = SDL_GPU_STOREOP_DONT_CARE;
    }
    pass = SDL_BeginGPURenderPass(cmd, colour ? &colour_info : nullptr, colour ? 1 : 0,
                                  depth ? &depth_info : nullptr);
}

void SDLDevice::set_viewport(int x, int y, int w, int h) {
    if (!pass) return;
    const SDL_GPUViewport viewport = {float(x), float(y), float(w), float(h), 0.0f, 1.0f};
    SDL_SetGPUViewport(pass, &viewport);
}

void SDLDevice::use_pipeline(Pipeline* p) {
    GPipe& pipe = *static_cast<GPipe*>(p);
    current = &pipe;
    // SDL forgets pushed uniforms with the pipeline.
    pipe.vertex.dirty = pipe.fragment.dirty = true;
    if (!pass) return;
    if (SDL_GPUGraphicsPipeline* pipeline = pipeline_for(pipe, pass_format)) {
        SDL_BindGPUGraphicsPipeline(pass, pipeline);
    } else {
        std::fprintf(stderr, "gfx: %s: pipeline: %s\n", pipe.desc.name, SDL_GetError());
        current = nullptr;
    }
}

void SDLDevice::draw(int count, int first) {
    if (!current || count == 0 || !pass) return;
    GPipe& pipe = *static_cast<GPipe*>(current);

    SDL_GPUTextureSamplerBinding textures[kTextureSlots];
    const size_t texture_count = pipe.fragment.stage->samplers.size();
    for (size_t i = 0; i < texture_count; i++) {
        const GTex* t = static_cast<GTex*>(pipe.textures[i]);
        if (!t || !t->texture) return;
        textures[i] = {t->texture, samplers[sampler_of(*t)]};
    }
    SDL_GPUBufferBinding vertices[kBufferSlots];
    const int buffer_count = pipe.uses_instances ? 2 : 1;
    for (int i = 0; i < buffer_count; i++) {
        const GBuf* buffer = static_cast<GBuf*>(buffers[i]);
        if (!buffer || !buffer->buffer) return;
        vertices[i] = {buffer->buffer, 0};
    }

    if (pipe.vertex.dirty && !pipe.vertex.bytes.empty()) {
        SDL_PushGPUVertexUniformData(cmd, 0, pipe.vertex.bytes.data(), pipe.vertex.bytes.size());
    }
    if (pipe.fragment.dirty && !pipe.fragment.bytes.empty()) {
        SDL_PushGPUFragmentUniformData(cmd, 0, pipe.fragment.bytes.data(),
                                       pipe.fragment.bytes.size());
    }
    pipe.vertex.dirty = pipe.fragment.dirty = false;
    if (texture_count > 0) SDL_BindGPUFragmentSamplers(pass, 0, textures, texture_count);
    SDL_BindGPUVertexBuffers(pass, 0, vertices, buffer_count);
    SDL_DrawGPUPrimitives(pass, count, 1, first, 0);
}

void SDLDevice::end_pass() {
    if (pass) SDL_EndGPURenderPass(std::exchange(pass, nullptr));
    current = nullptr;
}

void SDLDevice::present() {
    if (!std::exchange(copy_used, false)) {
        if (cmd) submit();
        return;
    }
    end_passes();
    if (!open_commands()) return;
    if (!acquired) acquire_swapchain();
    if (swap.texture) {
        SDL_GPUBlitInfo blit = {};
        blit.source = {copy.texture, 0, 0, 0, 0, uint32_t(copy.w), uint32_t(copy.h)};
        blit.destination = {swap.texture, 0, 0, 0, 0, uint32_t(swap.w), uint32_t(swap.h)};
        blit.load_op = SDL_GPU_LOADOP_DONT_CARE;
        blit.filter = SDL_GPU_FILTER_NEAREST;
        SDL_BlitGPUTexture(cmd, &blit);
    }
    if (!capture_on || !submit_captured()) submit();
    if (!pending.empty() && SDL_QueryGPUFence(device, pending.front().fence)) collect_capture();
}

bool SDLDevice::set_vsync(bool on) {
    if (!window) return true;
    SDL_GPUPresentMode mode = SDL_GPU_PRESENTMODE_VSYNC;
    if (!on) {
        for (const SDL_GPUPresentMode free :
             {SDL_GPU_PRESENTMODE_IMMEDIATE, SDL_GPU_PRESENTMODE_MAILBOX}) {
            if (SDL_WindowSupportsGPUPresentMode(device, window, free)) {
                mode = free;
                break;
            }
        }
    }
    SDL_SetGPUSwapchainParameters(device, window, SDL_GPU_SWAPCHAINCOMPOSITION_SDR, mode);
    return true;
}

bool SDLDevice::set_frames_in_flight(int n) {
    end_passes();
    const int wanted = std::clamp(n, 1, 3);
    if (!SDL_SetGPUAllowedFramesInFlight(device, wanted)) return false;
    frames = wanted;
    return true;
}

void SDLDevice::finish() {
    SDL_GPUFence* fence = nullptr;
    if (!cmd) {
        SDL_WaitForGPUIdle(device);
    } else if (submit(&fence)) {
        SDL_WaitForGPUFences(device, true, &fence, 1);
        SDL_ReleaseGPUFence(device, fence);
    }
}

// --- Pictures back from the GPU

void SDLDevice::drop_copy() {
    SDL_ReleaseGPUTexture(device, std::exchange(copy.texture, nullptr));
}

void SDLDevice::keep_window_copy(bool on) {
    if (keep_copy && !on && !capture_on) drop_copy();
    keep_copy = on;
}

bool SDLDevice::read_pixels(Texture* t, std::vector<uint32_t>& out) {
    if (t == &swap) return false;  // the window's own image can't be read, only its kept copy
    const GTex& source = *static_cast<GTex*>(t);
    if (!open_copy_pass()) return false;
    Readback picture =
        readbacks.record(copy_pass, source.texture, source.gpu_format, 0, t->w, t->h);
    if (!picture.transfer) return false;
    if (submit(&picture.fence)) return readbacks.fetch(picture, out);
    readbacks.drop(picture);
    return false;
}

// Submits the frame together with the way back of its captured rows. False when there is nothing to
// capture, or no memory for it; the frame still waits to be submitted then.
bool SDLDevice::submit_captured() {
    const Rows rows = captured_rows(copy.h);
    if (rows.count == 0 || !open_copy_pass()) return false;
    while (pending.size() >= kMostReadbacks) collect_capture();

    Readback picture =
        readbacks.record(copy_pass, copy.texture, copy.gpu_format, rows.first, copy.w, rows.count);
    if (!picture.transfer) {
        std::fprintf(stderr, "gfx: a picture could not be captured: %s\n", SDL_GetError());
        return false;
    }
    if (submit(&picture.fence)) {
        pending.push_back(picture);
    } else {
        readbacks.drop(picture);
    }
    return true;
}

// Takes the oldest picture in, waiting for it when it isn't back yet.
void SDLDevice::collect_capture() {
    const Readback back = pending.front();
    pending.erase(pending.begin());
    Capture picture{back.w, back.h, {}};
    if (readbacks.fetch(back, picture.pixels)) {
        captures.push_back(std::move(picture));
    } else {
        std::fprintf(stderr, "gfx: a captured picture was lost: %s\n", SDL_GetError());
    }
}

bool SDLDevice::take_captures(std::vector<Capture>& out) {
    while (!pending.empty()) collect_capture();
    readbacks.empty_pool();
    if (!keep_copy && !copy_used) drop_copy();
    out = std::exchange(captures, {});
    return !out.empty();
}

// The number that TB_FRAMES_IN_FLIGHT asks for, else 2. A third frame hides uneven frame times on
// fast screens but delays the player's input by one more picture.
int wanted_frames_in_flight(SDL_Window* window) {
    if (env_is_set("TB_FRAMES_IN_FLIGHT"))
        return std::clamp(int(env_number("TB_FRAMES_IN_FLIGHT")), 1, 3);
    static const bool three_when_fast = env_is_on("TB_MAC_FIF2_OLD");
    const SDL_DisplayMode* mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window));
    return three_when_fast && mode && mode->refresh_rate >= 100 ? 3 : 2;
}

}  // namespace

bool have_sdlgpu() {
    return true;
}

Device* make_sdlgpu_device(void* window_pointer, const char* driver, bool vsync, std::string* err) {
    SDL_Window* window = static_cast<SDL_Window*>(window_pointer);
    SDL_GPUDevice* gpu =
        SDL_CreateGPUDevice(SDL_GPU_SHADERFORMAT_SPIRV | SDL_GPU_SHADERFORMAT_MSL,
                            env_is_set("TB_GPU_DEBUG"), driver && *driver ? driver : nullptr);
    if (!gpu) {
        fail(err, std::string("no GPU device: ") + SDL_GetError());
        return nullptr;
    }
    if (window && !SDL_ClaimWindowForGPUDevice(gpu, window)) {
        fail(err, std::string("the window: ") + SDL_GetError());
        SDL_DestroyGPUDevice(gpu);
        return nullptr;
    }
    auto device = std::make_unique<SDLDevice>(gpu, window);
    if (!device->start(vsync, err)) return nullptr;
    if (window) {
        device->set_frames_in_flight(wanted_frames_in_flight(window));
        SDL_Log("frames in flight: %d", device->frames_in_flight());
    }
    return device.release();
}

}  // namespace gfx
