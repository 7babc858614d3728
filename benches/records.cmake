target_link_libraries(${name}_bench PRIVATE SQLite::SQLite3)
