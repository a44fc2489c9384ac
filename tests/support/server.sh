#!/usr/bin/env bash
# server.sh FILE: a PostgreSQL server for tests, in memory where there is room. It ends with the process that started this.
# FILE tells the folder of its socket, and its port. Passwords are asked for by network only.
# server.sh --restart FOLDER HOW: stops that server fast or immediately, and starts it again.
set -euo pipefail
bin=$(ls -d /usr/lib/postgresql/*/bin | tail -1)
as=()
[ "$(id -u)" != 0 ] || as=(setpriv --reuid=nobody --regid=nogroup --clear-groups env HOME=/tmp) # PostgreSQL refuses root
if [ "$1" = --restart ]; then
    cd "$2"
    exec "${as[@]}" "$bin/pg_ctl" -D data -l log -m "$3" -w restart >/dev/null
fi
[ -w /dev/shm ] && [ "$(df --output=avail /dev/shm | tail -1)" -gt 2000000 ] && place=/dev/shm || place=/tmp
folder=$(mktemp -d "$place/lidvar-server-XXXXXX")
[ "$(id -u)" != 0 ] || chown nobody "$folder"
chmod 755 "$folder"
cd "$folder"
"${as[@]}" openssl req -x509 -newkey rsa:2048 -nodes -days 30 -subj /CN=localhost -keyout key -out certificate 2>/dev/null
"${as[@]}" "$bin/initdb" -D data -E UTF8 --locale=C -A trust -U lidvar --no-sync >/dev/null
"${as[@]}" tee data/pg_hba.conf >/dev/null <<< $'local all all trust\nhostssl all asked_plainly 127.0.0.1/32 password\nhostssl all all 127.0.0.1/32 scram-sha-256'
"${as[@]}" tee -a data/postgresql.conf >/dev/null <<END
fsync = off
full_page_writes = off
autovacuum = off
max_connections = 300
max_locks_per_transaction = 1024
listen_addresses = '127.0.0.1'
unix_socket_directories = '$folder'
ssl = on
ssl_key_file = '$folder/key'
ssl_cert_file = '$folder/certificate'
END
for _ in {1..9}; do # until its port is free; outgoing connections have those above 32767
    port=$((10000 + RANDOM % 22000))
    "${as[@]}" tee -a data/postgresql.conf >/dev/null <<< "port = $port"
    "${as[@]}" "$bin/pg_ctl" -D data -l log -w start >/dev/null 2>&1 && break
done
"${as[@]}" "$bin/pg_ctl" -D data status >/dev/null
mkdir -p "$(dirname "$1")"
echo "$folder $port" >"$1.new"
mv "$1.new" "$1"
setsid bash -c 'while kill -0 "$1" 2>/dev/null; do sleep 1; done
    "${@:4}" "$2/pg_ctl" -D "$3/data" -m immediate stop; rm -rf "$3"' - "$PPID" "$bin" "$folder" "${as[@]}" >/dev/null 2>&1 </dev/null &
