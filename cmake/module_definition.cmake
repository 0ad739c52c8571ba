# Makes qvlcv.def from the linker's list of exports. The ordinals are dropped: they change with every new export,
# so callers must import by name.
file(READ linked.def exports)
string(REGEX REPLACE " @[0-9]+" "" exports "${exports}")
file(WRITE qvlcv.def "LIBRARY qvlcv.dll\n${exports}")
