// FluidSynth. The library is loaded when it is first needed.
#include <dlfcn.h>
#include <unistd.h>

#include "platform/synthesizer.h"

namespace platform {
namespace {

// Turns MIDI messages into sound through FluidSynth, whose functions are looked up by name at run
// time. The first call of fluid() fills one table of function pointers, which all later calls
// share. openSynthesizer checks that this table is complete and that a sound file is readable
// before it creates a FluidSynthesizer, because the class calls through the table without checks.
// After that, send changes the state of the synthesizer and render takes the resulting samples
// from it.
constexpr char kLibrary[] = "libfluidsynth.so.3";
constexpr double kGain = 0.4;  // so that songs with many instruments just stay below full scale
constexpr int kLogLevels = 5;
constexpr const char* kSounds[] = {
    "/usr/share/sounds/sf2/default-GM.sf2",
    "/usr/share/sounds/sf2/TimGM6mb.sf2",
    "/usr/share/soundfonts/default.sf2",
};

struct fluid_settings_t;
struct fluid_synth_t;

// Each pointer has the exact name of the library's function, since BIND uses it for the lookup
// too. dlsym returns an untyped address, so the compiler can't notice a signature that differs
// from the library's.
struct Library {
    void* (*fluid_set_log_function)(int, void (*)(int, const char*, void*), void*) = nullptr;
    fluid_settings_t* (*new_fluid_settings)() = nullptr;
    void (*delete_fluid_settings)(fluid_settings_t*) = nullptr;
    int (*fluid_settings_setnum)(fluid_settings_t*, const char*, double) = nullptr;
    int (*fluid_settings_setint)(fluid_settings_t*, const char*, int) = nullptr;
    fluid_synth_t* (*new_fluid_synth)(fluid_settings_t*) = nullptr;
    void (*delete_fluid_synth)(fluid_synth_t*) = nullptr;
    int (*fluid_synth_sfload)(fluid_synth_t*, const char*, int) = nullptr;
    int (*fluid_synth_system_reset)(fluid_synth_t*) = nullptr;
    int (*fluid_synth_noteoff)(fluid_synth_t*, int, int) = nullptr;
    int (*fluid_synth_noteon)(fluid_synth_t*, int, int, int) = nullptr;
    int (*fluid_synth_key_pressure)(fluid_synth_t*, int, int, int) = nullptr;
    int (*fluid_synth_cc)(fluid_synth_t*, int, int, int) = nullptr;
    int (*fluid_synth_program_change)(fluid_synth_t*, int, int) = nullptr;
    int (*fluid_synth_channel_pressure)(fluid_synth_t*, int, int) = nullptr;
    int (*fluid_synth_pitch_bend)(fluid_synth_t*, int, int) = nullptr;
    int (*fluid_synth_write_float)(fluid_synth_t*, int, void*, int, int, void*, int, int) = nullptr;
    bool complete = false;
};

Library bindLibrary() {
    Library library;
    // RTLD_NOW makes unresolved symbols fail here instead of during a later call.
    void* const file = dlopen(kLibrary, RTLD_NOW | RTLD_LOCAL);  // stays loaded
    if (!file) return library;
    library.complete = true;
    const auto bind = [&](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(file, name));
        // One missing function is enough to keep this false, even if later ones are found.
        library.complete = library.complete && function;
    };
#define BIND(name) bind(library.name, #name)
    BIND(fluid_set_log_function);
    BIND(new_fluid_settings);
    BIND(delete_fluid_settings);
    BIND(fluid_settings_setnum);
    BIND(fluid_settings_setint);
    BIND(new_fluid_synth);
    BIND(delete_fluid_synth);
    BIND(fluid_synth_sfload);
    BIND(fluid_synth_system_reset);
    BIND(fluid_synth_noteoff);
    BIND(fluid_synth_noteon);
    BIND(fluid_synth_key_pressure);
    BIND(fluid_synth_cc);
    BIND(fluid_synth_program_change);
    BIND(fluid_synth_channel_pressure);
    BIND(fluid_synth_pitch_bend);
    BIND(fluid_synth_write_float);
#undef BIND
    // It would print a line for each note that it can't play.
    for (int level = 0; library.complete && level < kLogLevels; ++level)
        library.fluid_set_log_function(level, nullptr, nullptr);
    return library;
}

// The result of the first call is kept, also a failure: a library that is installed later is only
// found after a restart.
const Library& fluid() {
    static const Library library = bindLibrary();
    return library;
}

const char* findSounds() {
    for (const char* const path : kSounds)
        if (access(path, R_OK) == 0) return path;
    return nullptr;
}

class FluidSynthesizer : public Synthesizer {
public:
    // The settings must be complete before new_fluid_synth, which reads the sample rate from them.
    explicit FluidSynthesizer(int rate) : settings_(fluid().new_fluid_settings()) {
        fluid().fluid_settings_setnum(settings_, "synth.sample-rate", rate);
        fluid().fluid_settings_setnum(settings_, "synth.gain", kGain);
        fluid().fluid_settings_setint(settings_, "synth.lock-memory", 0);
        synth_ = fluid().new_fluid_synth(settings_);
        const char* const sounds = findSounds();
        // sfload returns the number of the loaded font, or -1 on failure. The 1 makes the channels
        // choose their instruments anew from this font.
        works = synth_ && sounds && fluid().fluid_synth_sfload(synth_, sounds, 1) >= 0;
    }
    ~FluidSynthesizer() override {
        // The synthesizer goes first, because it was created from the settings. It is null if its
        // creation failed.
        if (synth_) fluid().delete_fluid_synth(synth_);
        fluid().delete_fluid_settings(settings_);
    }

    bool works = false;

    // The upper four bits of the status are the kind of message, the lower four the channel: 0x93
    // starts a note on channel 3.
    void send(uint8_t status, uint8_t data1, uint8_t data2) override {
        const int channel = status & 15;
        switch (status & 0xF0) {
            case 0x80: fluid().fluid_synth_noteoff(synth_, channel, data1); break;
            case 0x90: fluid().fluid_synth_noteon(synth_, channel, data1, data2); break;
            case 0xA0: fluid().fluid_synth_key_pressure(synth_, channel, data1, data2); break;
            case 0xB0: fluid().fluid_synth_cc(synth_, channel, data1, data2); break;
            case 0xC0: fluid().fluid_synth_program_change(synth_, channel, data1); break;
            case 0xD0: fluid().fluid_synth_channel_pressure(synth_, channel, data1); break;
            // Each data byte has 7 bits, the lower ones first. 0 and 64 give 64 << 7 | 0 = 8192,
            // the middle position.
            case 0xE0: fluid().fluid_synth_pitch_bend(synth_, channel, data2 << 7 | data1); break;
            default: break;
        }
    }
    void render(float* left, float* right, int frames) override {
        // Offset 0 and step 1 for both sides: each buffer needs room for this many floats.
        fluid().fluid_synth_write_float(synth_, frames, left, 0, 1, right, 0, 1);
    }
    void reset() override { fluid().fluid_synth_system_reset(synth_); }

private:
    fluid_settings_t* const settings_;
    fluid_synth_t* synth_ = nullptr;
};

}  // namespace

bool hasSynthesizer() { return fluid().complete && findSounds(); }

std::unique_ptr<Synthesizer> openSynthesizer(int rate) {
    if (!hasSynthesizer()) return nullptr;
    auto synthesizer = std::make_unique<FluidSynthesizer>(rate);
    // Without std::move, the conditional expression would copy the unique_ptr, which isn't
    // possible. If loading failed, the object is destroyed on return.
    return synthesizer->works ? std::move(synthesizer) : nullptr;
}

}  // namespace platform
