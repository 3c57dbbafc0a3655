// Sound effects that are installed on this machine for every program: LADSPA plug-ins. [any thread, each plug-in on
// one at a time]
//
//   for (const SoundPluginType& type : soundPlugins()) ...
//   const auto plugin = openSoundPlugin(id, 44100, 2);
//   plugin->setParameter(0, 0.5F);
//   plugin->process(channels, 512);
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace platform {

struct SoundPluginType {
    struct Parameter {
        std::string name;
        float minimum = 0, maximum = 1, value = 0;  // the latter as the plug-in wants it at first
    };

    uint32_t id = 0;  // the same on every machine
    std::string maker, name;
    std::vector<Parameter> parameters;
};

const std::vector<SoundPluginType>& soundPlugins();   // effects only, looked up once
const SoundPluginType* findSoundPlugin(uint32_t id);  // null: it isn't installed

class SoundPlugin {
public:
    static constexpr int kMostFrames = 8192;

    virtual ~SoundPlugin() = default;
    virtual void setParameter(size_t number, float value) = 0;
    virtual void process(std::vector<std::vector<float>>& channels, int frames) = 0;  // full scale is 1
    virtual void reset() = 0;                                                         // forgets what it has heard
};
std::unique_ptr<SoundPlugin> openSoundPlugin(uint32_t id, int rate, int channels);  // null: it can't be had

}  // namespace platform
