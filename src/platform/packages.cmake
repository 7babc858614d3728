# Where the resources lie while the program runs from its build folder.
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/platform/files.cpp PROPERTIES
    COMPILE_DEFINITIONS RESOURCES_FOLDER="${CMAKE_SOURCE_DIR}/resources")
