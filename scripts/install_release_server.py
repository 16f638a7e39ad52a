"""Installs a release of the local server with `uv`, and keeps the one that it replaces.

The old environment is set aside while the new one is built, and put back when that fails or is
cancelled. Exit status: 0 installed, 2 nothing changed, anything else a damaged installation.
"""

import argparse
import contextlib
import os
import shutil
import signal
import ssl
import subprocess
import sys
import tempfile
from pathlib import Path

TOOL = "brisel-server"
UNCHANGED = 2
DAMAGED = 1


def read_arguments():
    parser = argparse.ArgumentParser()
    parser.add_argument("--uv", required=True)
    parser.add_argument("--ca-file", help="certificates to trust for the download")
    parser.add_argument("--keep-replaced", action="store_true", help="leave it beside the new one")
    parser.add_argument("install", nargs="+", help="the arguments of the installation, after --")
    return parser.parse_args()


def find_environment(uv):
    command = [uv, "tool", "dir", "--color", "never"]
    answer = subprocess.run(command, capture_output=True, text=True, check=True)
    return Path(answer.stdout.strip()) / TOOL


def with_system_roots(ca_file, folder):
    """Adds what the system trusts: `uv` takes the named file in place of the system's own list."""
    system = ssl.create_default_context().get_ca_certs(binary_form=True)
    roots = Path(folder) / "roots.pem"
    roots.write_text(Path(ca_file).read_text() + "".join(map(ssl.DER_cert_to_PEM_cert, system)))
    return str(roots)


def run_install(uv, arguments, ca_file):
    with tempfile.TemporaryDirectory() as folder:
        roots = {"SSL_CERT_FILE": with_system_roots(ca_file, folder)} if ca_file else {}
        child = subprocess.Popen([uv, *arguments], env={**os.environ, **roots})
        for name in (signal.SIGTERM, signal.SIGINT):
            signal.signal(name, lambda *_: child.terminate())
        return child.wait()


def discard(kept):
    """Under another name first: what could be deleted only in part must never be put back."""
    discarded = kept.with_name(f"{TOOL}-discarded")
    shutil.rmtree(discarded, ignore_errors=True)
    with contextlib.suppress(OSError):
        kept.rename(discarded)
    shutil.rmtree(discarded, ignore_errors=True)


def main():
    options = read_arguments()
    try:
        environment = find_environment(options.uv)
        # A name that a tool could have: `uv` lists no tools beside a folder with any other.
        kept = environment.with_name(f"{TOOL}-replaced")
        if kept.exists():  # An earlier run was killed half-way: what it left is no server.
            shutil.rmtree(environment, ignore_errors=True)
            kept.rename(environment)
        if environment.exists():
            environment.rename(kept)
    except (OSError, subprocess.SubprocessError) as error:
        print(f"The installed server cannot be replaced: {error}", file=sys.stderr)
        return UNCHANGED

    if run_install(options.uv, options.install, options.ca_file) == 0:
        if not options.keep_replaced:
            discard(kept)
        return 0
    try:
        shutil.rmtree(environment, ignore_errors=True)
        if kept.exists():
            kept.rename(environment)
        return UNCHANGED
    except OSError as error:
        print(f"The previous server could not be put back: {error}", file=sys.stderr)
        return DAMAGED


if __name__ == "__main__":
    sys.exit(main())
