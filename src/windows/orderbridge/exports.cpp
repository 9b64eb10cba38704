/*
 * Offers the order library as plain functions over one shared manager: InitLibrary creates it,
 * reading and building answer 0 without it, and UnInitLibrary drops it.
 */
#include <memory>

#include "windows/orderbridge/order_manager.h"
#include "windows/orderbridge/wizard_manager.h"

namespace {
std::unique_ptr<CRVManager> g_manager;  // one for the whole process, by contract of the library
}

int InitLibrary(const _tagDVRVLibInitInfo& settings) {
    // A second call keeps the first settings; other ones need UnInitLibrary before.
    if (g_manager) return 0;
    g_manager = std::make_unique<CRVManager>(settings);
    return 1;
}

int BuildJobFromRAvelo(JobFileList& files, _tagJobSettings& settings) {
    return g_manager && CWizardManager(files, settings, g_manager->Settings()).Run() ? 1 : 0;
}

int ReadRaveloOrder(_tagRaveloOrderInfo& order, const std::string& orderId) {
    return g_manager && g_manager->ReadOrder(order, orderId) ? 1 : 0;
}

std::string GetRVLastError() { return g_manager ? g_manager->LastError() : std::string(); }

int UnInitLibrary() {
    g_manager.reset();
    return 1;
}
