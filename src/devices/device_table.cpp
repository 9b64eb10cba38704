#include "devices/device_table.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <type_traits>
#include <variant>

#include "core/shared_rows.h"
#include "devices/device_manager.h"
#include "platform/log_file.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "tableconnect/table_connector.h"

namespace {

constexpr char kTable[] = "tblDVDevices";

struct Column {
    const char* name;
    std::variant<std::string CDeviceInfo::*, bool CDeviceInfo::*, int16_t CDeviceInfo::*, int32_t CDeviceInfo::*> field;
};

#define DEVICE_COLUMN(name) {#name, &CDeviceInfo::name}
/// In the order of the table, without its key. The name comes first: it is never changed.
const Column kColumns[] = {DEVICE_COLUMN(DeviceName),
                           DEVICE_COLUMN(Manufacturer),
                           DEVICE_COLUMN(DeviceModel),
                           DEVICE_COLUMN(Enabled),
                           DEVICE_COLUMN(IsPrinterDevice),
                           DEVICE_COLUMN(IsScannerDevice),
                           DEVICE_COLUMN(IsSmallFormatDevice),
                           DEVICE_COLUMN(IsLargeFormatDevice),
                           DEVICE_COLUMN(IsColorDevice),
                           DEVICE_COLUMN(IsController),
                           DEVICE_COLUMN(UseSNMPMonitoring),
                           DEVICE_COLUMN(UseLPR),
                           DEVICE_COLUMN(UseWindowsDriver),
                           DEVICE_COLUMN(WindowsSharedPrinter),
                           DEVICE_COLUMN(UseTwainScanDriver),
                           DEVICE_COLUMN(IPAddress),
                           DEVICE_COLUMN(Port),
                           DEVICE_COLUMN(MaxPrintWidth),
                           DEVICE_COLUMN(Rolls),
                           DEVICE_COLUMN(Trays),
                           DEVICE_COLUMN(JobSubmitHeaders),
                           DEVICE_COLUMN(MaxResolution),
                           DEVICE_COLUMN(IsProgrammedScanner),
                           DEVICE_COLUMN(ProgrammedScannerLocation),
                           DEVICE_COLUMN(UserName),
                           DEVICE_COLUMN(Pasword),
                           DEVICE_COLUMN(Domain),
                           DEVICE_COLUMN(SupportedPrintFormats),
                           DEVICE_COLUMN(PassThruSubmit),
                           DEVICE_COLUMN(PrinterType)};
#undef DEVICE_COLUMN

/// Without the name.
RowValues ValuesOf(const CDeviceInfo& device) {
    RowValues values;
    for (const Column& column : kColumns)
        std::visit(
            [&](auto field) {
                if constexpr (std::is_same_v<decltype(field), std::string CDeviceInfo::*>)
                    values.push_back({column.name, device.*field,
                                      field == &CDeviceInfo::Pasword ? ColumnValue::Secret : ColumnValue::Text});
                else values.push_back({column.name, std::to_string(int{device.*field}), ColumnValue::Number});
            },
            column.field);
    values.erase(values.begin());
    return values;
}

CDeviceInfo ReadDevice(const Recordset& rows) {
    CDeviceInfo device;
    device.DeviceID = rows.Field("DeviceID").ToInt();
    for (const Column& column : kColumns) {
        const DbValue& value = rows.Field(column.name);
        std::visit(
            [&](auto field) {
                auto& target = device.*field;
                using Type = std::remove_reference_t<decltype(target)>;
                if constexpr (std::is_same_v<Type, std::string>) {
                    target = TrimBlanks(value.ToText());
                } else if constexpr (std::is_same_v<Type, bool>) {
                    target = value.ToBool();
                } else {
                    target = static_cast<Type>(value.ToInt());
                    if (!value.IsNull() && !value.IsNumber())
                        TraceLog("Device %s: %s is no number", device.DeviceName.c_str(), column.name);
                }
            },
            column.field);
    }
    const auto password = OpenSecret(device.Pasword);
    if (!password)
        TraceLog("Device %s: the password has to be entered again: %s", device.DeviceName.c_str(),
                 password.Failure().text.c_str());
    device.Pasword = password ? password.Value() : "";
    return device;
}

/// False as well when there is no row.
bool Ask(ApplicationDatabase& database, const std::string& sql, Recordset& rows) {
    ConnectionPtr connection = database.GetConnection();
    std::string error;
    return CLocalDB().GetRecordset(connection, sql, rows, error) && !rows.IsEOF();
}

std::string WhereId(const CDeviceInfo& device) { return Format(" where DeviceID = %d", device.DeviceID); }

}  // namespace

namespace {

/// What other stations did to the table reaches the devices of this program.
void TakeOver(const std::vector<CDeviceInfo>& stored, CDeviceManager& devices) {
    for (const DevicePtr& known : devices.GetDeviceList()) {
        if (known->DeviceID == 0 || std::ranges::count(stored, known->DeviceID, &CDeviceInfo::DeviceID)) continue;
        devices.RemoveDevice(known->DeviceName);
        devices.Reconnect(known->DeviceName, false);
    }
    for (CDeviceInfo device : stored) {
        const DevicePtr known = devices.FindDeviceById(device.DeviceID);
        if (known &&
            std::ranges::equal(ValuesOf(*known), ValuesOf(device), {}, &ColumnValue::value, &ColumnValue::value))
            continue;
        if (known) device.TakeFolder(*known);
        if (known ? devices.UpdateDevice(device) : devices.AddDevice(device))
            devices.Reconnect(device.DeviceName, device.Enabled);
    }
}

std::optional<std::vector<CDeviceInfo>> ReadTable(ApplicationDatabase& database) {
    ConnectionPtr connection = database.GetConnection();
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(connection, "select * from tblDVDevices", rows, error)) return std::nullopt;
    std::vector<CDeviceInfo> stored;
    for (; !rows.IsEOF(); rows.MoveNext()) stored.push_back(ReadDevice(rows));
    return stored;
}

}  // namespace

bool LoadDeviceTable(ApplicationDatabase& database, CDeviceManager& devices, std::stop_token stop) {
    database.GetConnection();
    int64_t mark = 0;
    database.HasNews(mark);
    if (const auto stored = ReadTable(database))
        for (const CDeviceInfo& device : *stored) devices.AddDevice(device);
    devices.SetRefresh([&database, &devices, mark]() mutable {
        if (!database.HasNews(mark)) return;
        if (const auto stored = ReadTable(database)) TakeOver(*stored, devices);
        else mark = -1;  // next time again
    });
    return devices.StartAllMonitoring(stop);
}

Status InsertDeviceRecord(ApplicationDatabase& database, CDeviceInfo& device) {
    RowValues values = ValuesOf(device);
    values.insert(values.begin(), {"DeviceName", device.DeviceName});
    const Result<int> added = InsertSharedRow(database, kTable, values);
    if (!added) return added.Failure();
    device.DeviceID = added.Value();
    return {};
}

Status UpdateDeviceRecord(ApplicationDatabase& database, CDeviceInfo& device, const CDeviceInfo* before) {
    const SharedRow row{kTable, "DeviceID", device.DeviceID, device.DeviceName,
                        [](const Recordset& rows) { return ValuesOf(ReadDevice(rows)); }};
    const RowValues old = before ? ValuesOf(*before) : RowValues();
    if (Status updated = UpdateSharedRow(database, row, before ? &old : nullptr, ValuesOf(device)); !updated)
        return updated;
    Recordset rows;
    if (!Ask(database, "select * from tblDVDevices" + WhereId(device), rows))
        return Error{device.DeviceName + " was deleted meanwhile."};
    CDeviceInfo stored = ReadDevice(rows);
    stored.TakeFolder(device);
    device = std::move(stored);
    return {};
}

Status DeleteDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device) {
    ConnectionPtr connection = database.GetConnection();
    std::string error;
    if (!CLocalDB().RawExecute(connection, "delete from tblDVDevices" + WhereId(device), error))
        return Error{DatabaseReason(error)};
    return {};
}

int CheckDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device) {
    const auto inUse = [&](const char* column, const std::string& text) {
        Recordset rows;
        return Ask(database, Format("select count(*) from tblDVDevices where %s='", column) + EscapeSql(text) + "'",
                   rows) &&
               rows.Field(0).ToInt() != 0;
    };
    const bool name = inUse("DeviceName", device.DeviceName);
    const bool address = !device.IPAddress.empty() && inUse("IPAddress", device.IPAddress);
    return name && address ? kDeviceBothInUse : name ? kDeviceNameInUse : address ? kDeviceAddressInUse : kDeviceIsNew;
}
