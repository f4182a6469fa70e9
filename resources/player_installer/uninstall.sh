#!/bin/sh
# The uninstaller goes on as a copy in another folder, since this one is removed. It finds its libraries by this.
folder=$(dirname "$(readlink -f "$0")")
export LD_LIBRARY_PATH="$folder${LD_LIBRARY_PATH:+:$LD_LIBRARY_PATH}"
case "$*" in
    *-uninstall=*) ;;
    *) set -- "-uninstall=${folder%/*}/install.log" "-uninstallApp=Zantor Player" "$@" ;;
esac
exec "$folder/installer" "$@"
