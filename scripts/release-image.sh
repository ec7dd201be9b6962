#!/bin/sh
# Halvana @VERSION@, in one file: this script and what it unpacks. It needs no FUSE, only `tar` and `gzip`.
self=$(readlink -f "$0")
images="${XDG_CACHE_HOME:-$HOME/.cache}/halvana/images"
mkdir -p -m 700 "$images" || exit 1
images=$(readlink -f "$images") # the system knows running programs by that name
own="$images/@VERSION@-@DIGEST@"

# Whoever tidies the cache folder may take single files too.
is_whole() { [ "$(find "$own" -type f 2>/dev/null | wc -l)" -ge @FILES@ ]; }

if ! is_whole; then
  new=$(mktemp -d "$images/.new-XXXXXX") || exit 1
  if ! tail -c +@OFFSET@ "$self" | tar -xzmf - -C "$new"; then
    rm -rf "$new"
    echo "Halvana could not unpack itself into $images. Is the disk full, or this file damaged?" >&2
    exit 1
  fi
  # The rename comes last, and after the contents are on the disk: whoever finds the folder finds it whole, also after a
  # power cut.
  sync -f "$new" 2>/dev/null
  is_whole || rm -rf "$own"
  mv -T "$new" "$own" 2>/dev/null || rm -rf "$new" # another start was faster
fi
touch -c "$own"
[ "$1" = --unpack ] && exit 0 # an older version prepares this one

# Other versions go once nobody runs them, and a day after their last start: a newer one may be prepared. What a killed
# start has left goes sooner.
(
  find "$images" -mindepth 1 -maxdepth 1 ! -path "$own" \( -mtime +0 -o -name '.*' -mmin +10 \) | while read -r old; do
    ls -l /proc/[0-9]*/exe 2>/dev/null | grep -qF "$old/" && continue
    # First the name: what is only half removed must not be taken for a whole version.
    waste="$images/.old-${old##*/}"
    mv "$old" "$waste" && rm -rf "$waste"
  done
) >/dev/null 2>&1 &

export APPIMAGE="$self" APPDIR="$own" ARGV0="$0" OWD="$PWD"
export PATH="$own/bin:$PATH" UV_THREADPOOL_SIZE="${UV_THREADPOOL_SIZE:-64}"
exec "$own/bin/node" "$own/dist/core/start.js" "$@"
exit 1
