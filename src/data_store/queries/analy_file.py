# Prints the data of some resources in a file of collected data: the names of the columns, then the resources' lines
# without the period, and with texts in quotes. The data store starts it for each file:
#
#   python analy_file.pyc FILE PERIOD RESOURCE...
import os
import re
import sys

# Names are in quotes and may contain quotes and commas, so the time after them marks their end.
LINE = re.compile(rb'(\d+),(.*?),"(.*?)","(.*)",(\d{4}-\d\d-\d\d \d\d:\d\d),(\d+)(?:,(.*))?\n')


def quoted(text):
    return b'"' + text.replace(b'"', b'""') + b'"'


path, period, *resources = map(os.fsencode, sys.argv[1:])
resources = set(resources)
with open(path, "rb") as file:
    file.readline()
    sys.stdout.buffer.write(file.readline())
    for line in file:
        found = LINE.fullmatch(line)  # not the last line while it is being written
        if not found or found[6] != period or found[3] not in resources:
            continue
        texts = [quoted(text) for text in found.group(2, 3, 4)]
        values = [quoted(value) for value in found[7].split(b",")] if found[7] is not None else []
        sys.stdout.buffer.write(b",".join([found[1], *texts, found[5], *values]) + b"\n")
