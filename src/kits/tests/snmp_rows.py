"""Serves a table to snmpd's pass_persist: snmp_rows.py FILE SUBTREE. The file has lines "identifier type value"."""
import sys


def identifier(text):
    return tuple(int(part) for part in text.strip(".").split("."))


def rows():
    subtree = identifier(sys.argv[2])
    with open(sys.argv[1], encoding="latin-1") as file:
        lines = [line.rstrip("\n").split(" ", 2) for line in file if line.strip()]
    found = [(identifier(line[0]), line[1], line[2] if len(line) > 2 else "") for line in lines]
    return sorted(row for row in found if row[0][: len(subtree)] == subtree)


sys.stdout.reconfigure(encoding="latin-1")
while command := sys.stdin.readline().strip():
    if command == "PING":
        print("PONG", flush=True)
        continue
    asked = identifier(sys.stdin.readline().strip())
    fits = (lambda name: name > asked) if command == "getnext" else (lambda name: name == asked)
    row = next((row for row in rows() if fits(row[0])), None)
    print("." + ".".join(map(str, row[0])) + f"\n{row[1]}\n{row[2]}" if row else "NONE", flush=True)
