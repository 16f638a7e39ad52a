import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import {
  fakeServer,
  openTrial,
  type Trial,
  writeProgram,
} from '../../../server/launch/fixtures/trial'

/** The release script is a Python program. The name on the path may be a slow wrapper. */
const python = spawnSync('python3', ['-c', 'import sys; print(sys.executable)'])
export const hasPython = python.status === 0

/**
 * A `uv` that lays tools out as the real one does. A file in `releases`, named after the version or the commit,
 * says how that server behaves; without one it can't be installed.
 */
const UV = `#!/bin/sh
if [ "$1" = run ]; then
  while [ "\${1##*.}" != py ]; do shift; done
  exec "${String(python.stdout).trim()}" "$@"
fi
home=$UV_TOOL_DIR/brisel-server
case "$1 $2" in
'tool dir') echo "$UV_TOOL_DIR" ;;
'tool list') read -r version <"$home/version" && echo "brisel-server v$version" ;;
'tool install')
  for part; do case $part in *brisel-server*) name=\${part##*[=@]} ;; esac; done
  packages=$home/lib/python3.13/site-packages
  mkdir -p "$packages/brisel_server-$name.dist-info" "$home/bin"
  read -r mode <"$HOME/releases/$name" || exit 1
  case $part$3 in *git+*)
    record='{"vcs_info":{"commit_id":"%s"}}'
    printf "$record" "$name" >"$packages/brisel_server-$name.dist-info/direct_url.json"
    mkdir -p "$packages/vekko_agent-1.dist-info"
    read -r agent <"$UV_OVERRIDE"
    printf "$record" "\${agent##*@}" >"$packages/vekko_agent-1.dist-info/direct_url.json" ;;
  esac
  echo "$name" >"$home/version"
  echo 'version_info = 3.13.1' >"$home/pyvenv.cfg"
  printf '#!/bin/sh\\nFAKE_SERVER=%s exec "${process.execPath}" "${fakeServer}"\\n' "$mode" >"$home/bin/brisel-server"
  chmod +x "$home/bin/brisel-server"
  mkdir -p "$UV_TOOL_BIN_DIR" && ln -sf "$home/bin/brisel-server" "$UV_TOOL_BIN_DIR/brisel-server" ;;
esac
`

export interface PackageWorld {
  readonly trial: Trial
  readonly tools: string
  /** Publishes a server that behaves so. The last one is the newest. */
  readonly release: (version: string, mode?: string) => void
  /** Takes a release off the shelves: nobody can install it any more. */
  readonly withdraw: (version: string) => void
  readonly installed: () => string
  readonly end: () => Promise<void>
}

/** A machine with a package index, a `uv` and no server yet. */
export async function openPackageWorld(): Promise<PackageWorld> {
  const trial = await openTrial()
  const releases = join(trial.folder, 'releases')
  const tools = join(trial.folder, 'tools')
  let newest = ''
  const index: Server = createServer((_request, response) =>
    response.end(JSON.stringify({ info: { version: newest }, releases: {} })),
  )
  await new Promise<void>((resolve) => index.listen(0, '127.0.0.1', resolve))
  mkdirSync(releases)
  mkdirSync(join(trial.folder, 'brisel'))
  writeProgram(join(trial.folder, '.local/bin/uv'), UV)
  Object.assign(process.env, {
    UV_TOOL_DIR: tools,
    BRISEL_SERVER_PACKAGE: '',
    BRISEL_SERVER_DISABLE_AUTOUPDATE: '',
    BRISEL_PACKAGE_INDEX: `http://127.0.0.1:${(index.address() as AddressInfo).port}`,
  })
  return {
    trial,
    tools,
    release(version, mode = 'serve') {
      writeFileSync(join(releases, version), `${mode}\n`)
      newest = version
    },
    withdraw: (version) => rmSync(join(releases, version)),
    installed: () => readFileSync(join(tools, 'brisel-server/version'), 'utf8').trim(),
    async end() {
      await new Promise((resolve) => index.close(resolve))
      trial.end()
    },
  }
}
