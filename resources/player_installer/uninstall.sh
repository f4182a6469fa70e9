#!/bin/sh
# Without words of its own it removes the player.
folder=$(dirname "$(readlink -f "$0")")
case "$*" in
    *-uninstall=*) ;;
    *) set -- "-uninstall=${folder%/*}/install.log" "-uninstallApp=Zantor Player" "$@" ;;
esac
exec "$folder/installer" "$@"
