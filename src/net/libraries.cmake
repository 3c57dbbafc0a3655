target_link_libraries(${target} PRIVATE resolv)  # reads the answers of name servers
