pkg_check_modules(MINIZIP REQUIRED minizip)  # loaded while the program runs

# The code library is kept as text. It is read from the build folder unless it stands among the resources.
find_program(SQLITE_SHELL sqlite3 REQUIRED)
set(library_text ${CMAKE_SOURCE_DIR}/resources/orlimo.sql)
set(library ${CMAKE_BINARY_DIR}/orlimo.db)
add_custom_command(OUTPUT ${library} DEPENDS ${library_text} VERBATIM
    COMMAND ${CMAKE_COMMAND} -E rm -f ${library}
    COMMAND ${SQLITE_SHELL} -bail ${library} ".read '${library_text}'")
add_custom_target(ir_code_library DEPENDS ${library})
add_dependencies(${ROOM} ir_code_library)
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/ir/library/codelibrary.cpp PROPERTIES
    COMPILE_DEFINITIONS BUILT_LIBRARY="${library}")
