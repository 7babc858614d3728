pkg_check_modules(MINIZIP REQUIRED IMPORTED_TARGET minizip)
target_link_libraries(${ROOM} PRIVATE $<LINK_ONLY:PkgConfig::MINIZIP>)
