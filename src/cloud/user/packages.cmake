pkg_check_modules(MINIZIP REQUIRED minizip)  # loaded while the program runs
