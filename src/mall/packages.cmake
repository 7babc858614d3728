find_package(OpenSSL REQUIRED)
target_include_directories(${ROOM} SYSTEM PRIVATE ${OPENSSL_INCLUDE_DIR})  # loaded while the program runs
