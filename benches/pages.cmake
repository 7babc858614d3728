target_sources(pages_bench PRIVATE ${CMAKE_SOURCE_DIR}/tests/stranger/pagelist.cpp)
target_compile_definitions(pages_bench PRIVATE ROOMS_FOLDER="${CMAKE_SOURCE_DIR}/src")
