"""Fails if a component includes one that it does not use, be it through others.

Arguments: the folder of the layers, and a file with a line for each library of the build: its name,
then the names of those it uses.
"""

import re
import sys
from pathlib import Path

INCLUDE = re.compile(r'^\s*#\s*include ["<]\w+/([\w-]+)/', re.MULTILINE)

root = Path(sys.argv[1])
uses = {name: used for name, *used in map(str.split, Path(sys.argv[2]).open())}


def reach(library, reached):
    if library not in reached:
        reached.add(library)
        for used in uses.get(library, []):
            reach(used, reached)
    return reached


reachable = {library: reach(library, set()) for library in uses}
faults = []
for file in sorted(root.glob("*/*/**/*.*")):
    path = file.relative_to(root)
    is_test = file.stem.endswith("_test") or "testing" in path.parts
    component = path.parts[1]
    allowed = reachable.get(f"{component}_testing" if is_test else component)
    if file.suffix in (".h", ".cpp") and allowed:
        included = uses.keys() & INCLUDE.findall(file.read_text())
        faults += [f"{file}: {component} does not use {name}" for name in included - allowed]
sys.exit("\n".join(faults) or 0)
