pkg_check_modules(FFMPEG REQUIRED IMPORTED_TARGET libavcodec libavformat libavutil libswscale)
target_link_libraries(${MODULE} PRIVATE PkgConfig::FFMPEG)
