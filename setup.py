"""The part of the wheel's recipe that pyproject.toml cannot hold: the CMake build."""

from skbuild import setup

setup(
    packages=["tavorine"],
    package_dir={"": "python"},
    package_data={"tavorine": ["_native.pyi", "py.typed"]},
    cmake_install_dir="python/tavorine",
    cmake_args=["-DTAVORINE_TESTS=OFF"],
    options={"bdist_wheel": {"py_limited_api": "cp310"}},
)
