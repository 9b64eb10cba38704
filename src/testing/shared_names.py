"""Two types with one name, each in its own room, mix up their functions in the program that links both rooms."""
import collections
import pathlib
import re
import sys

places = collections.defaultdict(set)
for path in pathlib.Path(sys.argv[1]).rglob("*"):
    if path.suffix not in (".h", ".cpp") or "tests" in path.parts:
        continue
    nameless = False
    for line in path.read_text(errors="replace").splitlines():
        if line.startswith("namespace"):
            nameless = True
        elif line.startswith("}  // namespace"):
            nameless = False
        found = re.match(r"(?:class|struct|enum class|enum)\s+(?:\[\[\w+\]\]\s+)?(\w+)(?!\w|::)(?![^{]*;$)", line)
        if found and not nameless:
            places[found[1]].add(str(path))

shared = {name: sorted(files) for name, files in places.items() if len(files) > 1}
for name, files in shared.items():
    print(name, "is in", *files)
sys.exit(bool(shared))
