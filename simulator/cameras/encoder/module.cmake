pkg_check_modules(encoding REQUIRED IMPORTED_TARGET libavcodec libavformat libavutil libswscale)
target_link_libraries(${MODULE} PRIVATE PkgConfig::encoding)
target_include_directories(${MODULE} PRIVATE ${CMAKE_SOURCE_DIR})
