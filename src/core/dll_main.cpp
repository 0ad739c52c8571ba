#ifdef _WIN32
#    include <cstdint>

// Called by the run time's own entry point. The library has nothing to set up and nothing to release.
extern "C" int32_t DllMain(void*, uint32_t, void*) { return 1; }
#endif
