#!/bin/sh
# Debian's fpcalc calls the end of every intact file an error. This forgives that one complaint and no other.
complaint=$(mktemp)
trap 'rm "$complaint"' EXIT
trap 'kill "$tool"' TERM
/usr/bin/fpcalc "$@" 2>"$complaint" &
tool=$!
wait "$tool"
status=$?
if [ "$status" = 3 ] && [ "$(cat "$complaint")" = "ERROR: Error decoding audio frame (End of file)" ]; then
  exit 0
fi
exit "$status"
