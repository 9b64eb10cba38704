// A tracking plug-in whose hooks all throw.
#include <cstdint>
#include <stdexcept>

extern "C" {
void DV_OnStartApplication(char*, int32_t, char*, int32_t, char*, int32_t) { throw std::runtime_error("start"); }
void DV_OnPrintJob(char*, int32_t) { throw 1; }
void DV_OnCloseApplication() { throw std::runtime_error("close"); }
int32_t DV_OnChangeOptions(void*) { throw std::runtime_error("options"); }
}
