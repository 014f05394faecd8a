"""A host of the shared library in Python: python_host.py LIBRARY CONFIGURATION"""
import ctypes
import sys

zel = ctypes.CDLL(sys.argv[1])
handle, text = ctypes.c_int32(), ctypes.create_string_buffer(1024)
assert zel.KX_Open(sys.argv[2].encode(), b"Sample", ctypes.byref(handle)) == 0
assert zel.KX_SetActiveData(handle, b"DEU") == 0
assert zel.KX_SetActiveLayout(handle, b"One line") == 0
assert zel.KX_Search(handle, "bäckerei beispiel".encode("cp1252")) == 0
assert zel.KX_FormatResult(handle, 0, None, None, None) == 0
assert zel.KX_GetFormattedLine(handle, 0, text, len(text), None, 0, None) == 0
sys.stdout.buffer.write(text.value.decode("cp1252").encode())
