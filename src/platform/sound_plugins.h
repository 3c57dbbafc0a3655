// Sound effects from LADSPA plug-ins, which are installed for all programs of the machine. Callable from any thread,
// but use each plug-in on only one thread at a time.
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
        float minimum = 0, maximum = 1, value = 0;  // `value` is the plug-in's default
    };

    uint32_t id = 0;  // the same on every machine
    std::string maker, name;
    std::vector<Parameter> parameters;
};

const std::vector<SoundPluginType>& soundPlugins();   // only effects; searched for once
const SoundPluginType* findSoundPlugin(uint32_t id);  // null if it isn't installed

class SoundPlugin {
public:
    static constexpr int kMostFrames = 8192;

    virtual ~SoundPlugin() = default;
    virtual void setParameter(size_t number, float value) = 0;
    virtual void process(std::vector<std::vector<float>>& channels, int frames) = 0;  // full scale is 1
    virtual void reset() = 0;  // clears echoes and other remains of earlier sound
};
std::unique_ptr<SoundPlugin> openSoundPlugin(uint32_t id, int rate, int channels);  // null if the plug-in can't be used

}  // namespace platform
