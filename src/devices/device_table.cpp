#include "devices/device_table.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <type_traits>
#include <variant>

#include "core/application_database.h"
#include "devices/device_manager.h"
#include "platform/log_file.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "tableconnect/table_connector.h"

namespace {

struct Column {
    const char* name;
    std::variant<std::string CDeviceInfo::*, bool CDeviceInfo::*, int16_t CDeviceInfo::*, int32_t CDeviceInfo::*> field;
};

#define DEVICE_COLUMN(name) {#name, &CDeviceInfo::name}
/// In the order of the table, without its key.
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

/// Some databases know a type of this name.
std::string SqlName(const Column& column) {
    return std::string_view(column.name) == "Domain" ? "[Domain]" : column.name;
}

std::string SqlValue(const Column& column, const CDeviceInfo& device) {
    return std::visit(
        [&](auto field) {
            if constexpr (std::is_same_v<decltype(field), std::string CDeviceInfo::*>)
                return "'" + EscapeSql(device.*field) + "'";
            else
                return std::to_string(int{device.*field});
        },
        column.field);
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

/// The device as it is stored. Nothing when its password can't be sealed.
std::optional<CDeviceInfo> Sealed(CDeviceInfo device) {
    const auto password = SealSecret(device.Pasword);
    if (!password) {
        TraceLog("Device %s: %s", device.DeviceName.c_str(), password.Failure().text.c_str());
        return std::nullopt;
    }
    device.Pasword = password.Value();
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

bool LoadDeviceTable(ApplicationDatabase& database, CDeviceManager& devices, std::stop_token stop) {
    Recordset rows;
    if (Ask(database, "select * from tblDVDevices", rows))
        for (; !rows.IsEOF(); rows.MoveNext()) devices.AddDevice(ReadDevice(rows));
    return devices.StartAllMonitoring(stop);
}

bool InsertDeviceRecord(ApplicationDatabase& database, CDeviceInfo& device) {
    const auto stored = Sealed(device);
    if (!stored) return false;
    std::string names, values, error;
    for (const Column& column : kColumns) {
        const char* comma = names.empty() ? "" : ",";
        names += comma + SqlName(column);
        values += comma + SqlValue(column, *stored);
    }
    ConnectionPtr connection = database.GetConnection();
    if (!CLocalDB().RawExecute(connection, "insert into tblDVDevices( " + names + " ) values( " + values + ")", error))
        return false;
    Recordset rows;
    if (!Ask(database, "select DeviceID from tblDVDevices where DeviceName='" + EscapeSql(device.DeviceName) +
                           "' and IpAddress='" + EscapeSql(device.IPAddress) + "'", rows))
        return false;
    device.DeviceID = rows.Field("DeviceID").ToInt();
    return true;
}

bool UpdateDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device) {
    const auto stored = Sealed(device);
    if (!stored) return false;
    std::string sql;
    for (const Column& column : kColumns) {
        if (&column == kColumns) continue;  // the name
        sql += (sql.empty() ? "update tblDVDevices set\t" : ",") + SqlName(column) + "=" + SqlValue(column, *stored);
    }
    std::string error;
    return UpdateStoredRow(database.GetConnection(), sql + WhereId(device), error);
}

bool DeleteDeviceRecord(ApplicationDatabase& database, const CDeviceInfo& device) {
    ConnectionPtr connection = database.GetConnection();
    std::string error;
    return CLocalDB().RawExecute(connection, "delete from tblDVDevices" + WhereId(device), error);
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
