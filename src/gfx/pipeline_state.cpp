#include "gfx/pipeline_state.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/env.h"

namespace gfx {

const Program* find_program(const char* name) {
    for (const Program& program : kPrograms) {
        if (std::strcmp(program.name, name) == 0) return &program;
    }
    return nullptr;
}

bool fail(std::string* err, std::string message) {
    if (err) *err = std::move(message);
    return false;
}

bool PipelineState::start(const PipelineDesc& wanted, std::string* err) {
    const Program* program = find_program(wanted.name);
    if (!program) return fail(err, std::string("no program ") + wanted.name);

    desc = wanted;
    desc.name = program->name;
    vertex = {program->vertex, std::vector<uint8_t>(program->vertex->block_size)};
    fragment = {program->fragment, std::vector<uint8_t>(program->fragment->block_size)};

    for (const StageInput& input : program->vertex->inputs) {
        const auto named = [&](const VertexAttr& attr) { return !std::strcmp(attr.name, input.name); };
        const auto found = std::find_if(desc.attrs.rbegin(), desc.attrs.rend(), named);
        if (found == desc.attrs.rend()) {
            return fail(err, std::string(desc.name) + ": no vertex attribute for " + input.name);
        }
        attrs.push_back({input.location, *found});
    }
    return true;
}

static bool set_in_block(UniformBlock& block, const char* name, const void* data, size_t size) {
    bool found = false;
    for (const UniformMember& member : block.stage->members) {
        if (std::strcmp(member.name, name) != 0) continue;
        // A part of an element at the end of an array's data is left out.
        const size_t elements = member.count < 2 ? 1 : std::min<size_t>(member.count, size / member.size);
        for (size_t i = 0; i < elements; i++) {
            const size_t from = i * member.size;
            std::memcpy(&block.bytes[member.offset + i * member.stride],
                        static_cast<const uint8_t*>(data) + from,
                        std::min<size_t>(member.size, size - from));
        }
        block.dirty = true;
        found = true;
    }
    return found;
}

bool PipelineState::set_uniform(const char* name, const void* data, size_t size) {
    const bool in_vertex = set_in_block(vertex, name, data, size);
    const bool in_fragment = set_in_block(fragment, name, data, size);
    return in_vertex || in_fragment;
}

void PipelineState::set_texture(const char* name, Texture* t) {
    for (const SamplerBinding& sampler : fragment.stage->samplers) {
        if (std::strcmp(sampler.name, name) == 0) textures[sampler.binding] = t;
    }
}

void PipelineState::forget_texture(const Texture* t) {
    std::replace(std::begin(textures), std::end(textures), const_cast<Texture*>(t),
                 static_cast<Texture*>(nullptr));
}

void report_unknown_uniform(const Pipeline& pipeline, const char* name) {
    if (env_is_set("GFX_DEBUG")) {
        std::fprintf(stderr, "gfx: %s has no uniform %s\n", pipeline.desc.name, name);
    }
}

}  // namespace gfx
