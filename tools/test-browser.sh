#!/bin/sh
# Starts a client's browser on one processor, another one for each test worker. Its many processes wake
# each other all the time: spread over all processors, they took the tests a third more computing time.
# Where that can't be had, the browser starts all the same.
taskset -pc "$TEST_PARALLEL_INDEX" $$ >/dev/null 2>&1
exec "$VYR_BROWSER" "$@"
