#include "devices/device_interface.h"

#include <algorithm>

void IDeviceInterface::SetAddress(const std::string& address, int port) {
    const std::lock_guard lock(m_mutex);
    m_address = address;
    m_port = port;
}

void IDeviceInterface::GetAddress(std::string& address, int& port) {
    const std::lock_guard lock(m_mutex);
    address = m_address;
    port = m_port;
}

void IDeviceInterface::SetDeviceName(const std::string& name) { Put(m_deviceName, name); }
std::string IDeviceInterface::GetDeviceName() { return CopyOf(m_deviceName); }
std::string IDeviceInterface::GetUserName() { return CopyOf(m_userName); }
std::string IDeviceInterface::GetPassword() { return CopyOf(m_password); }
int IDeviceInterface::GetDeviceType() { return CopyOf(m_deviceType); }
void IDeviceInterface::SetDeviceType(int type) { Put(m_deviceType, type); }
void IDeviceInterface::SetOption(int option) {
    const std::lock_guard lock(m_mutex);
    m_option = std::max(m_option + (option != 0 ? 1 : -1), 0);
}
int IDeviceInterface::GetOption() { return CopyOf(m_option); }
std::string IDeviceInterface::GetLastErrorText() { return CopyOf(m_lastErrorText); }
int IDeviceInterface::GetLastErrorCode() { return CopyOf(m_lastErrorCode); }

std::vector<_tagMediaInfo> IDeviceInterface::GetMediaList() {
    RefreshMediaInfo();
    return CopyOf(m_media);
}

std::vector<InkInfo> IDeviceInterface::GetInkList() {
    RefreshInkInfo();
    return CopyOf(m_inks);
}

std::vector<_tagMediaInfo> IDeviceInterface::GetMediaTypes() { return CopyOf(m_mediaTypes); }

int IDeviceInterface::LoadFoldPresets(CDeviceInfo& device) {
    device.HasFolder = false;
    device.FolderType = 0;
    device.FolderName = "No Folder found";
    device.FoldPresets.clear();
    return 0;
}

std::vector<_tagMediaInfo> CGenericDeviceInterface::GetMediaList() { return CopyOf(m_media); }

void IDeviceInterface::SetMediaTypes(std::span<const MediaType> types) {
    std::vector<_tagMediaInfo> media;
    for (const MediaType& type : types) {
        _tagMediaInfo& entry = media.emplace_back();
        entry.mediaKind = type.name;
        entry.code = type.code;
        entry.remaining = entry.unit = 0;
    }
    Put(m_mediaTypes, std::move(media));
}
