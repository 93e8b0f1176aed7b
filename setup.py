"""The part of the wheel's recipe that pyproject.toml cannot hold: the CMake build."""

import os

from skbuild import setup

setup(
    packages=["tavorine"],
    package_dir={"": "python"},
    package_data={"tavorine": ["_native.pyi", "py.typed"]},
    cmake_install_dir="python/tavorine",
    # As the release preset has it.
    cmake_args=[
        "-DTAVORINE_TESTS=OFF",
        "-DTAVORINE_JOIN_SOURCES=ON",
        f"-DCMAKE_COMPILE_WARNING_AS_ERROR={os.environ.get('CI', '')}",
    ],
    options={"bdist_wheel": {"py_limited_api": "cp310"}},
)
