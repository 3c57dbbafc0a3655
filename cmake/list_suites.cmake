# Runs after each build of a test program, and writes a CTest entry for each of its suites. With an entry for each test,
# the program would start 800 times, which takes longer than most tests.
execute_process(COMMAND ${program} --gtest_list_tests OUTPUT_VARIABLE listed COMMAND_ERROR_IS_FATAL ANY)
string(REGEX MATCHALL "(^|\n)[^ \n]+\\." suites "${listed}")
set(entries "")
set(idle "ENVIRONMENT OMP_WAIT_POLICY=passive")  # otherwise idle threads of image libraries keep the processor busy
foreach(suite IN LISTS suites)
  string(STRIP ${suite} suite)
  string(REGEX REPLACE "\\.$" "" name "${folder}.${suite}")
  string(APPEND entries "add_test([=[${name}]=] [=[${program}]=] [=[--gtest_filter=${suite}*]=])\n"
                        "set_tests_properties([=[${name}]=] PROPERTIES TIMEOUT 900 ${idle})\n")
endforeach()
file(WRITE ${file} "${entries}")
