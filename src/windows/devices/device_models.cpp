#include "windows/devices/device_models.h"

#include "platform/module.h"
#include "platform/notice.h"
#include "platform/text.h"

CDeviceMediaDllManager::CDeviceMediaDllManager() {
    auto library = Module::Load("stocklist.dll");
    Notice(library);
    if (library) m_library = std::move(library.Value());
}

CDeviceMediaDllManager::~CDeviceMediaDllManager() = default;

const _tagDeviceListEntry* CDeviceMediaDllManager::GetDeviceList(int id, int* count) const {
    *count = 0;
    const auto getList = m_library ? m_library->Find<decltype(::GetDeviceList)>("GetDeviceList") : nullptr;
    const _tagDeviceListEntry* const models = getList ? getList(count) : nullptr;
    if (!models) *count = 0;
    if (id == -1) return models;
    for (int i = 0; i < *count; ++i) {
        if (models[i].id != id) continue;
        *count = 1;
        return &models[i];
    }
    return nullptr;
}

CDeviceInfo DeviceOfModel(const _tagDeviceListEntry& model) {
    CDeviceInfo device;
    device.DeviceID = model.id;
    device.DeviceName = ReadField(model.deviceName);
    device.Manufacturer = ReadField(model.manufacturer);
    device.DeviceModel = ReadField(model.model);
    device.Enabled = model.enabled != 0;
    device.IsPrinterDevice = model.isPrinter != 0;
    device.IsScannerDevice = model.isScanner != 0;
    device.IsSmallFormatDevice = model.isSmallFormat != 0;
    device.IsLargeFormatDevice = model.isLargeFormat != 0;
    device.IsColorDevice = model.isColor != 0;
    device.IsController = model.isController != 0;
    device.UseSNMPMonitoring = model.useSnmp != 0;
    device.UseLPR = model.useLpr != 0;
    device.UseWindowsDriver = model.useDriver != 0;
    device.UseTwainScanDriver = model.useTwain != 0;
    device.MaxPrintWidth = static_cast<int32_t>(model.maxPrintWidth);
    device.Rolls = model.rolls;
    device.Trays = model.trays;
    device.JobSubmitHeaders = model.jobSubmitHeaders;
    device.MaxResolution = static_cast<int32_t>(model.maxResolution);
    device.PassThruSubmit = model.passThruSubmit != 0;
    device.PrinterType = model.printerType;
    device.IsProgrammedScanner = model.frontToBack != 0;
    return device;
}
