// pipeline_state.h: what both devices keep for a pipeline, and how names find their place in it.
// Only the devices include this.
#pragma once

#include <string>
#include <vector>

#include "gfx/device.h"

namespace gfx {

// The values of one stage's uniforms, laid out as its shader reads them.
struct UniformBlock {
    const ShaderStage* stage = nullptr;
    std::vector<uint8_t> bytes;
    bool dirty = true;  // not sent to the GPU yet
};

// One input of the vertex stage, with the place where the caller's vertices hold it.
struct BoundAttr {
    uint8_t location;
    VertexAttr source;
};

constexpr int kTextureSlots = 16;

struct PipelineState : Pipeline {
    UniformBlock vertex;
    UniformBlock fragment;
    std::vector<BoundAttr> attrs;
    Texture* textures[kTextureSlots] = {};  // by sampler binding

    // Takes the program's description and finds an attribute for every input of its vertex stage.
    // False with the reason in *err (which may be null).
    bool start(const PipelineDesc& wanted, std::string* err);
    // True when a stage has a uniform of this name.
    bool set_uniform(const char* name, const void* data, size_t size);
    void set_texture(const char* name, Texture* t);
    void forget_texture(const Texture* t);
};

// Prints the name of a uniform that no stage has, when GFX_DEBUG is set.
void report_unknown_uniform(const Pipeline& pipeline, const char* name);

// Puts a message into *err, which may be null. Always false, for `return fail(...)`.
bool fail(std::string* err, std::string message);

}  // namespace gfx
