/*
 * Finds LADSPA effects in shared libraries, describes their controls as parameters, and runs them
 * on blocks of sound with one buffer per channel. The folders are searched once, at the first
 * request, and the resulting list serves every later lookup. Its entries point into libraries that
 * stay loaded, so descriptors and returned types remain valid. A parameter's number is its
 * position among the control inputs in port order; the description and the running plug-in must
 * count them the same way.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include <dlfcn.h>
#include <ladspa.h>

#include "platform/sound_plugins.h"

namespace platform {
namespace {

constexpr char kUsualFolders[] = "/usr/lib/ladspa:/usr/local/lib/ladspa:/usr/lib/x86_64-linux-gnu/ladspa";
// Limits given relative to the sample rate are worked out for this rate, even if the plug-in is
// opened at another one.
constexpr float kUsualRate = 44100;
constexpr float kOpenRange = 10;  // the range of parameters without a limit

struct Entry {
    const LADSPA_Descriptor* descriptor;
    SoundPluginType type;
};

bool isPort(const LADSPA_Descriptor& plugin, unsigned long port, LADSPA_PortDescriptor kind) {
    // All bits of `kind` must be set. A test for any common bit would also take an audio output
    // for an audio input.
    return (plugin.PortDescriptors[port] & kind) == kind;
}

template <class Call>
void forEachPort(const LADSPA_Descriptor& plugin, LADSPA_PortDescriptor kind, Call call) {
    for (unsigned long port = 0; port < plugin.PortCount; ++port)
        if (isPort(plugin, port, kind)) call(port);
}

float defaultOf(LADSPA_PortRangeHintDescriptor hints, float minimum, float maximum) {
    const auto between = [&](float share) {
        // A logarithm needs a positive minimum; otherwise the scale is linear. Halfway between 100
        // and 10000 is 1000 on the logarithmic scale, and 5050 on the linear one.
        if (!LADSPA_IS_HINT_LOGARITHMIC(hints) || minimum <= 0) return minimum + (maximum - minimum) * share;
        return std::exp(std::log(minimum) + (std::log(maximum) - std::log(minimum)) * share);
    };
    switch (hints & LADSPA_HINT_DEFAULT_MASK) {
        case LADSPA_HINT_DEFAULT_LOW: return between(0.25F);
        case LADSPA_HINT_DEFAULT_MIDDLE: return between(0.5F);
        case LADSPA_HINT_DEFAULT_HIGH: return between(0.75F);
        case LADSPA_HINT_DEFAULT_MAXIMUM: return maximum;
        case LADSPA_HINT_DEFAULT_0: return 0;
        case LADSPA_HINT_DEFAULT_1: return 1;
        case LADSPA_HINT_DEFAULT_100: return 100;
        case LADSPA_HINT_DEFAULT_440: return 440;
        // Covers both the hint for the minimum and plug-ins that name no default.
        default: return minimum;
    }
}

SoundPluginType::Parameter describe(const LADSPA_Descriptor& plugin, unsigned long port) {
    const LADSPA_PortRangeHint& range = plugin.PortRangeHints[port];
    const LADSPA_PortRangeHintDescriptor hints = range.HintDescriptor;
    // An upper bound of 0.5 with this hint becomes 22050.
    const float unit = LADSPA_IS_HINT_SAMPLE_RATE(hints) ? kUsualRate : 1;
    SoundPluginType::Parameter parameter{.name = plugin.PortNames[port]};
    const bool hasMinimum = LADSPA_IS_HINT_BOUNDED_BELOW(hints), hasMaximum = LADSPA_IS_HINT_BOUNDED_ABOVE(hints);
    if (hasMinimum) parameter.minimum = range.LowerBound * unit;
    if (hasMaximum) parameter.maximum = range.UpperBound * unit;
    // A switch ignores whatever bounds the plug-in gives.
    if (LADSPA_IS_HINT_TOGGLED(hints)) {
        parameter.minimum = 0;
        parameter.maximum = 1;
    } else if (!hasMaximum) {
        parameter.maximum = parameter.minimum + kOpenRange;
    } else if (!hasMinimum) {
        // A maximum of 5 gives a minimum of -5, but a maximum of 100 gives 0, so the range reaches
        // down to 0 at least.
        parameter.minimum = std::min(0.0F, parameter.maximum - kOpenRange);
    }
    // Fixed defaults such as 440 can lie outside the range. The inner `max` is needed for plug-ins
    // whose upper bound is below the lower one, because `clamp` is undefined for such limits.
    parameter.value = std::clamp(defaultOf(hints, parameter.minimum, parameter.maximum), parameter.minimum,
                                 std::max(parameter.minimum, parameter.maximum));
    return parameter;
}

void addLibrary(const std::string& path, std::vector<Entry>& entries) {
    // RTLD_NOW makes a library with unresolved symbols fail here rather than while sound is
    // running. RTLD_LOCAL keeps apart the libraries' symbols, which include the same entry
    // function in each plug-in library.
    void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);  // stays loaded
    if (!library) return;
    const auto describeAt = reinterpret_cast<LADSPA_Descriptor_Function>(dlsym(library, "ladspa_descriptor"));
    // A library without the entry function skips the loop. Otherwise the plug-ins are numbered
    // from 0, and null marks the end.
    for (unsigned long i = 0; describeAt; ++i) {
        const LADSPA_Descriptor* const plugin = describeAt(i);
        if (!plugin) return;
        int inputs = 0, outputs = 0;
        forEachPort(*plugin, LADSPA_PORT_AUDIO | LADSPA_PORT_INPUT, [&](auto) { ++inputs; });
        forEachPort(*plugin, LADSPA_PORT_AUDIO | LADSPA_PORT_OUTPUT, [&](auto) { ++outputs; });
        // Leaves out pure generators and analysers. It also ensures a width of at least 1 in
        // LadspaPlugin, whose loop over the channels would otherwise never advance.
        if (inputs == 0 || outputs == 0) continue;
        SoundPluginType type{
            .id = static_cast<uint32_t>(plugin->UniqueID), .maker = plugin->Maker, .name = plugin->Name};
        forEachPort(*plugin, LADSPA_PORT_CONTROL | LADSPA_PORT_INPUT,
                    [&](unsigned long port) { type.parameters.push_back(describe(*plugin, port)); });
        entries.push_back({plugin, std::move(type)});
    }
}

std::vector<Entry> findEntries() {
    std::vector<Entry> entries;
    const char* const folders = std::getenv("LADSPA_PATH");
    // A variable that is set but empty counts as unset.
    std::istringstream list(folders && *folders ? folders : kUsualFolders);
    for (std::string folder; std::getline(list, folder, ':');) {
        std::error_code error;
        // With `error`, a folder that is missing or can't be opened yields no files instead of an
        // exception.
        for (const auto& file : std::filesystem::directory_iterator(folder, error))
            if (file.path().extension() == ".so") addLibrary(file.path(), entries);
    }
    // Plug-ins with equal names stay in the order in which they were found.
    std::ranges::stable_sort(entries, {}, [](const Entry& entry) { return entry.type.name; });
    return entries;
}

const std::vector<Entry>& allEntries() {
    static const std::vector<Entry> entries = findEntries();
    return entries;
}

const Entry* findEntry(uint32_t id) {
    // If several plug-ins share an id, the first in the sorted list is used.
    const auto found = std::ranges::find(allEntries(), id, [](const Entry& entry) { return entry.type.id; });
    return found == allEntries().end() ? nullptr : &*found;
}

// If a plug-in has fewer channels than the sound, several instances of it run side by side.
class LadspaPlugin : public SoundPlugin {
public:
    LadspaPlugin(const Entry& entry, int rate, int channels) : plugin_(*entry.descriptor) {
        forEachPort(plugin_, LADSPA_PORT_AUDIO | LADSPA_PORT_INPUT, [&](auto port) { inputs_.push_back(port); });
        forEachPort(plugin_, LADSPA_PORT_AUDIO | LADSPA_PORT_OUTPUT, [&](auto port) { outputs_.push_back(port); });
        for (const auto& parameter : entry.type.parameters) parameters_.push_back(parameter.value);
        results_.assign(outputs_.size(), std::vector<float>(kMostFrames));
        const size_t width = std::min(inputs_.size(), outputs_.size());
        // A mono plug-in gets two instances for stereo sound. One with two inputs and two outputs
        // gets three for five channels, and the last of them has a channel to spare.
        for (size_t first = 0; first < static_cast<size_t>(channels); first += width) {
            const LADSPA_Handle instance = plugin_.instantiate(&plugin_, static_cast<unsigned long>(rate));
            // Leaves `works` false. The destructor still cleans up the instances made so far,
            // because the constructor itself has completed.
            if (!instance) return;
            instances_.push_back(instance);
            connectControls(instance);
            if (plugin_.activate) plugin_.activate(instance);
        }
        works = true;
    }
    ~LadspaPlugin() override {
        for (const LADSPA_Handle instance : instances_) {
            if (plugin_.deactivate) plugin_.deactivate(instance);
            plugin_.cleanup(instance);
        }
    }

    bool works = false;

    void setParameter(size_t number, float value) override {
        // The instances read this memory directly, so a new value reaches all of them at their
        // next run. It isn't limited to the parameter's range.
        if (number < parameters_.size()) parameters_[number] = value;
    }

    // `frames` must not exceed kMostFrames, the size of the silence and result buffers, nor the
    // length of any channel. Channels beyond those the instances cover stay unchanged.
    void process(std::vector<std::vector<float>>& channels, int frames) override {
        const size_t width = std::min(inputs_.size(), outputs_.size());
        size_t first = 0;
        for (const LADSPA_Handle instance : instances_) {
            for (size_t i = 0; i < inputs_.size(); ++i) {
                // Surplus inputs hear silence: with three inputs and two outputs, the third input
                // never gets a channel.
                const bool isThere = i < width && first + i < channels.size();
                plugin_.connect_port(instance, inputs_[i], isThere ? channels[first + i].data() : silence_.data());
            }
            for (size_t i = 0; i < outputs_.size(); ++i)
                plugin_.connect_port(instance, outputs_[i], results_[i].data());
            plugin_.run(instance, static_cast<unsigned long>(frames));
            // Surplus outputs are dropped: a plug-in with one input and two outputs has a width of
            // 1, and only its first output is heard.
            for (size_t i = 0; i < width && first + i < channels.size(); ++i)
                std::copy_n(results_[i].begin(), frames, channels[first + i].begin());
            first += width;
        }
    }

    void reset() override {
        for (const LADSPA_Handle instance : instances_) {
            // In LADSPA, activation clears an instance's inner state, such as echoes. Parameters
            // and port connections are kept.
            if (plugin_.deactivate) plugin_.deactivate(instance);
            if (plugin_.activate) plugin_.activate(instance);
        }
    }

private:
    void connectControls(LADSPA_Handle instance) {
        size_t next = 0;
        forEachPort(plugin_, LADSPA_PORT_CONTROL | LADSPA_PORT_INPUT,
                    [&](unsigned long port) { plugin_.connect_port(instance, port, &parameters_[next++]); });
        forEachPort(plugin_, LADSPA_PORT_CONTROL | LADSPA_PORT_OUTPUT,
                    [&](unsigned long port) { plugin_.connect_port(instance, port, &unused_); });
    }

    const LADSPA_Descriptor& plugin_;
    std::vector<unsigned long> inputs_, outputs_;  // port numbers
    std::vector<float> parameters_;
    std::vector<LADSPA_Handle> instances_;
    // One buffer per output. The instances share them, since each one's results are copied out
    // before the next runs.
    std::vector<std::vector<float>> results_;
    std::vector<float> silence_ = std::vector<float>(kMostFrames);
    float unused_ = 0;
};

}  // namespace

const std::vector<SoundPluginType>& soundPlugins() {
    static const std::vector<SoundPluginType> types = [] {
        std::vector<SoundPluginType> found;
        for (const Entry& entry : allEntries()) found.push_back(entry.type);
        return found;
    }();
    return types;
}

const SoundPluginType* findSoundPlugin(uint32_t id) {
    const Entry* const entry = findEntry(id);
    return entry ? &entry->type : nullptr;
}

std::unique_ptr<SoundPlugin> openSoundPlugin(uint32_t id, int rate, int channels) {
    const Entry* const entry = findEntry(id);
    if (!entry) return nullptr;
    auto plugin = std::make_unique<LadspaPlugin>(*entry, rate, channels);
    // Null also if any instance couldn't be made, so a plug-in never covers just part of the
    // channels.
    return plugin->works ? std::move(plugin) : nullptr;
}

}  // namespace platform
