# Run after each build of a test program: writes a CTest entry for each of its suites. One for each test would start
# the program 800 times, which takes longer than what most of them do.
execute_process(COMMAND ${program} --gtest_list_tests OUTPUT_VARIABLE listed COMMAND_ERROR_IS_FATAL ANY)
string(REGEX MATCHALL "(^|\n)[^ \n]+\\." suites "${listed}")
set(entries "")
set(idle "ENVIRONMENT OMP_WAIT_POLICY=passive")  # else the threads of picture libraries turn in circles between jobs
foreach(suite IN LISTS suites)
  string(STRIP ${suite} suite)
  string(REGEX REPLACE "\\.$" "" name "${folder}.${suite}")
  string(APPEND entries "add_test([=[${name}]=] [=[${program}]=] [=[--gtest_filter=${suite}*]=])\n"
                        "set_tests_properties([=[${name}]=] PROPERTIES TIMEOUT 900 ${idle})\n")
endforeach()
file(WRITE ${file} "${entries}")
