# The list of all pages is read from the sources.
set_source_files_properties(${folder}/pagelist.cpp PROPERTIES COMPILE_DEFINITIONS ROOMS_FOLDER="${CMAKE_SOURCE_DIR}/src")
