#!/usr/bin/env python3
"""Prints a job ticket (.pjt, .pjs): every field that is not empty or zero, with its place in the file.

Reads the file by tables of its own, so that it can check what the program writes.
Usage: dump_job.py FILE
"""
import struct
import sys

# offset, struct format, name
HEADER = """
0 5s fileVersion; 5 5s settingsVersion; 10 5s appVersion; 15 5s addressVersion; 20 256s companionName;
276 H fileSize; 278 H settingsSize; 280 H appSize; 282 H addressSize; 284 i reserved; 288 h fileCount
"""
APP = """
0 20s applicationName; 20 10s applicationVersion; 30 5s text30; 35 265s ticketFolder; 300 i value
"""
ADDRESS = """
0 100s company; 100 100s contactName; 200 100s email; 300 20s phone; 320 20s fax; 340 256s address1;
596 256s address2; 852 100s city; 952 50s state; 1002 50s country; 1052 100s locationName; 1152 20s zipCode;
1172 5s version; 1177 129s notes
"""
SETTINGS = """
0 5s version; 5 56s jobNumber; 61 256s jobName; 317 56s userNumber; 373 100s userName; 473 56s accountShort;
529 100s account; 629 1024s notes; 1653 B orientationMode; 1655 B dispatchPrinterType;
1657 B processingEngine; 1658 h status; 1660 h copies;
1664 i collate; 1668 h roll; 1670 25s submitDate; 1695 25s dueDate; 1720 25s printedDate; 1746 h printedCount;
1748 56s purchaseOrder; 1804 i reimbursable; 1808 i backToFront; 1812 i setting1812; 1816 56s text1816;
1872 56s noticeEmail; 1928 i setting1928; 1932 56s machineName; 1988 56s windowsUserName; 2044 i units;
2048 h rotation; 2050 h zoom; 2052 i placement; 2056 i media; 2060 i zoomAdjustment; 2064 i sizePolicy;
2068 i cutting; 2072 f bindingLength; 2076 h foldMode; 2080 i foldMethod; 2084 i firstFoldOnly;
2088 f customFoldLength; 2092 f customFoldWidth; 2096 i punch; 2100 i reinforce; 2104 f bindingEdge;
2108 i adjustments; 2112 i mirror; 2116 20s paperSize; 2136 i stacker; 2140 20s billingCode; 2160 265s reason;
2425 50s projectName; 2475 50s projectNumber; 2525 25s projectKey; 2550 h fileCount; 2552 128s foldPatternName;
2680 i foldPattern; 2684 B portraitFold; 2685 128s phaseName; 2816 i passthrough; 2820 64s customField;
2884 64s printerName; 2948 64s mediaName; 3012 i mediaId; 3016 B colorMode; 3017 B setting3017; 3018 252s colorSet;
3270 h setting3270; 3272 B folderKind; 3273 B outputTray; 3274 564s addressText; 3838 h setting3838
"""
FILE = """
0 5s version; 5 265s folder; 270 129s name; 399 265s sourceFolder; 664 129s sourceName; 793 B bitsPerPixel;
794 h page; 796 B zoomFraction; 797 B orientationMode; 800 i enabled; 804 h copies; 808 i setting808;
812 i fileType; 816 B cropOptions; 818 h pageCount; 820 h rotation; 824 i mirror; 828 i media; 832 h zoom;
836 i cutting; 840 f cutLength; 844 i mediaFallback; 848 i manualFeed; 852 i placement; 856 f shiftX; 860 f shiftY;
864 f marginLeft; 868 f marginTop; 872 f marginRight; 876 f marginBottom; 880 f stripLeading; 884 f stripTrailing;
888 f addLeading; 892 f addTrailing; 896 h foldMode; 900 i foldMethod; 904 i firstFoldOnly; 908 f customFoldLength;
912 f customFoldWidth; 916 i punch; 920 i reinforce; 924 f bindingEdge; 928 20s drawingSize; 948 20s paperSize;
968 h resolutionX; 970 h resolutionY; 972 h printType; 976 i zoomAdjustment; 980 i negative; 984 4f crop;
1000 265s penSet; 1265 265s foldPreset; 1532 i overlayCount; 1536 i pagesExpanded; 1540 i setting1540;
1544 50s text1544; 1594 17s text1594; 1612 B orientation; 1613 16s fileId; 1629 20s pixelSize; 1649 B colorMode
"""


def fields(table):
    for entry in table.replace("\n", " ").split(";"):
        offset, kind, name = entry.split()
        yield int(offset), "<" + kind, name


def text(raw):
    raw = raw.split(b"\0")[0]
    try:
        return raw.decode("utf-8")
    except UnicodeDecodeError:
        return raw.decode("cp1252", "replace")


def show(title, table, data, start, size, indent=""):
    """Prints one record and returns its values."""
    if start + size > len(data):
        sys.exit(f"{title}: the file ends within this record")
    print(f"{indent}{title} at {start}, {size} bytes")
    values = {}
    for offset, kind, name in fields(table):
        found = struct.unpack_from(kind, data, start + offset)
        value = text(found[0]) if kind.endswith("s") else found[0] if len(found) == 1 else found
        values[name] = value
        if value and value != (0.0,) * 4:
            print(f"{indent}  {offset:#06x} {name} = {value!r}")
    return values


def show_files(count, data, start, size, indent):
    for _ in range(count):
        record = show("file", FILE, data, start, size, indent)
        start = show_files(record["overlayCount"], data, start + size, size, indent + "    ")
    return start


def main():
    with open(sys.argv[1], "rb") as file:
        data = file.read()
    header = show("header", HEADER, data, 0, 292)
    at = 292
    for title, table, size in (("application", APP, header["appSize"]), ("address", ADDRESS, header["addressSize"]),
                               ("settings", SETTINGS, header["settingsSize"])):
        show(title, table, data, at, size)
        at += size
    at = show_files(header["fileCount"], data, at, header["fileSize"], "")
    if at != len(data):
        sys.exit(f"{len(data) - at} bytes follow the last record")


if __name__ == "__main__":
    main()
