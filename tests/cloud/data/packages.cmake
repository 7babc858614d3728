# An independent peer for the commands on the home network.
find_package(PkgConfig REQUIRED)
pkg_check_modules(COAP REQUIRED IMPORTED_TARGET libcoap-3-notls)
target_link_libraries(${name}_test PRIVATE PkgConfig::COAP)
