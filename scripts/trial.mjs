// The surroundings in which the built app meets the stand-ins: a home folder of its own with a `uv`
// in it, and a few ordinary settings. The app itself knows nothing of this.
import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { root } from './setup.mjs'

const ownVariables = [
  'UV_TOOL_DIR',
  'UV_TOOL_BIN_DIR',
  'BRISEL_BUILD_KIND',
  'BRISEL_SERVER_PORT',
  'VEKKO_SERVER_PORT',
  'VEKKO_PACKAGE',
  'BRISEL_AUTH_TOKEN',
]

/**
 * Makes what a trial in `folder` needs and answers the environment for the app.
 * @param {string} folder absolute; kept between starts, or fresh for a test
 * @param {{ serverPort?: number }} [options] a port given here is never left by the app
 * @returns {Record<string, string>}
 */
export function prepareTrial(folder, { serverPort } = {}) {
  const home = join(folder, 'home')
  const localBin = join(home, '.local', 'bin')
  mkdirSync(localBin, { recursive: true })
  writeProgram(join(localBin, 'uv'), join(root, 'dist/node/uv.js'))

  const inherited = Object.fromEntries(
    Object.entries(process.env).filter(([name]) => !ownVariables.includes(name)),
  )
  const displayAccess = join(homedir(), '.Xauthority')
  return {
    ...inherited,
    ...(!process.env.XAUTHORITY && existsSync(displayAccess) ? { XAUTHORITY: displayAccess } : {}),
    HOME: home,
    USERPROFILE: home,
    BRISEL_DEV_HOME: join(folder, 'brisel'),
    BRISEL_SERVER_CHANNEL: 'pypi',
    BRISEL_SERVER_PACKAGE: 'brisel-server==0.26.12.3.2',
    BRISEL_SERVER_DIR: join(folder, 'no-source'),
    BRISEL_SERVER_DISABLE_AUTOUPDATE: '1',
    ...(serverPort ? { BRISEL_SERVER_PORT: String(serverPort) } : {}),
  }
}

function writeProgram(path, script) {
  if (process.platform === 'win32') {
    writeFileSync(`${path}.cmd`, `@"${process.execPath}" "${script}" %*\r\n`)
    return
  }
  writeFileSync(path, `#!/bin/sh\nexec "${process.execPath}" "${script}" "$@"\n`)
  chmodSync(path, 0o755)
}
