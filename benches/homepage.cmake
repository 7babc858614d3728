add_dependencies(${name}_bench simulator)
