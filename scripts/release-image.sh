#!/bin/sh
# Halvana @VERSION@, in one file: this script and what it unpacks. It needs no FUSE, only `tar` and `gzip`.
self=$(readlink -f "$0")
images="${XDG_CACHE_HOME:-$HOME/.cache}/halvana/images"
own="$images/@VERSION@-@DIGEST@"

if [ ! -d "$own" ]; then
  umask 077
  new="$images/.new-$$"
  mkdir -p "$new" || exit 1
  # The rename comes last: whoever finds the folder finds it whole.
  if ! tail -c +@OFFSET@ "$self" | tar -xzf - -C "$new"; then
    rm -rf "$new"
    echo "Halvana could not unpack itself into $images. Is the disk full, or this file damaged?" >&2
    exit 1
  fi
  mv -T "$new" "$own" 2>/dev/null || rm -rf "$new"
fi
touch "$own"

# Other versions go once nobody runs them. One that was just started may not be seen running yet.
(
  find "$images" -mindepth 1 -maxdepth 1 -mmin +10 ! -path "$own" | while read -r old; do
    ls -l /proc/[0-9]*/exe 2>/dev/null | grep -qF "$old/" || rm -rf "$old"
  done
) >/dev/null 2>&1 &

export APPIMAGE="$self" APPDIR="$own" ARGV0="$0" OWD="$PWD"
export PATH="$own/bin:$PATH" UV_THREADPOOL_SIZE="${UV_THREADPOOL_SIZE:-64}"
exec "$own/bin/node" "$own/dist/core/start.js" "$@"
exit 1
