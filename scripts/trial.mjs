// The surroundings in which the built app meets the stand-ins: a home folder of its own with a `uv`
// in it, a hosted service to sign in to, and a few ordinary settings. The app itself knows nothing
// of this.
import { fork } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:net'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { makeCertificate } from './certificate.mjs'
import { root } from './setup.mjs'

const ownVariables = [
  'UV_TOOL_DIR',
  'UV_TOOL_BIN_DIR',
  'BRISEL_BUILD_KIND',
  'BRISEL_SERVER_PORT',
  'VEKKO_SERVER_PORT',
  'VEKKO_PACKAGE',
  'BRISEL_AUTH_TOKEN',
  'QUORL_API_HOST',
  'BRISEL_PROVIDER_ORIGIN',
  'BRISEL_PLAYED_SITES',
  'BRISEL_DOWNLOADS',
  'BRISEL_WITHOUT_KEYCHAIN',
]

/** Where programs keep what they know of a person. A trial has all of it in its own folder. */
const places = [
  'HOME',
  'USERPROFILE',
  'APPDATA',
  'LOCALAPPDATA',
  'XDG_CONFIG_HOME',
  'XDG_DATA_HOME',
  'XDG_STATE_HOME',
  'XDG_CACHE_HOME',
]

/**
 * Makes what a trial in `folder` needs and answers the environment for the app.
 * @param {string} folder absolute; kept between starts, or fresh for a test
 * @param {{ serverPort?: number, hostedUrl?: string, forPerson?: boolean, keepsSecrets?: boolean }} [options] a port
 *   given here is never left by the app; without a hosted service nobody can sign in; what a person saves
 *   lands where they look for it, and their programs know them; a Mac's own keychain may be used
 * @returns {Record<string, string>}
 */
export function prepareTrial(folder, { serverPort, hostedUrl, forPerson, keepsSecrets } = {}) {
  const home = join(folder, 'home')
  const localBin = join(home, '.local', 'bin')
  mkdirSync(localBin, { recursive: true })
  const programs = join(root, 'dist', 'node')
  writeUv(join(localBin, 'uv'), programs)
  leadToServer(join(folder, 'brisel/uv/bin/brisel-server'), programs)
  if (process.platform === 'linux') leadToPersonsFiles(join(home, '.config'), forPerson)
  const hasKeychain = process.platform !== 'darwin' || (keepsSecrets && leadToKeychain(home))

  const variables = Object.entries(process.env)
  const inherited = variables.filter(([name]) => ![...ownVariables, ...places].includes(name))
  const persons = variables.filter(([name]) => places.includes(name))
  const displayAccess = join(homedir(), '.Xauthority')
  return {
    ...Object.fromEntries(inherited),
    ...(!process.env.XAUTHORITY && existsSync(displayAccess) ? { XAUTHORITY: displayAccess } : {}),
    HOME: home,
    USERPROFILE: home,
    APPDATA: join(home, 'AppData', 'Roaming'),
    LOCALAPPDATA: join(home, 'AppData', 'Local'),
    // What the app opens for the person, as their browser, belongs in their own home.
    BRISEL_OPEN_ENV:
      process.env.BRISEL_OPEN_ENV ??
      JSON.stringify({
        HOME: homedir(),
        ...Object.fromEntries(persons),
      }),
    // On Linux the trial's own settings name the folder.
    ...(forPerson && process.platform !== 'linux'
      ? { BRISEL_DOWNLOADS: join(homedir(), 'Downloads') }
      : {}),
    ...(hasKeychain ? {} : { BRISEL_WITHOUT_KEYCHAIN: '1' }),
    // Terminals and the agent's commands work as the person does: with their Git, for one.
    ...(forPerson && {
      BRISEL_PERSON_PLACES: JSON.stringify({
        ...Object.fromEntries(places.map((name) => [name, process.env[name] ?? null])),
        HOME: homedir(),
      }),
    }),
    // Windows would misread an ä or a あ in a batch file.
    ...(process.platform === 'win32'
      ? { BRISEL_TRIAL_NODE: process.execPath, BRISEL_TRIAL_PROGRAMS: programs }
      : {}),
    BRISEL_DEV_HOME: join(folder, 'brisel'),
    BRISEL_SERVER_CHANNEL: 'pypi',
    BRISEL_SERVER_PACKAGE: 'brisel-server==0.26.12.3.2',
    BRISEL_SERVER_DIR: join(folder, 'no-source'),
    BRISEL_SERVER_DISABLE_AUTOUPDATE: '1',
    ...(serverPort ? { BRISEL_SERVER_PORT: String(serverPort) } : {}),
    ...(hostedUrl
      ? {
          QUORL_API_HOST: hostedUrl,
          BRISEL_PROVIDER_ORIGIN: `${hostedUrl}/services`,
          BRISEL_PLAYED_SITES: JSON.stringify(playedSites(hostedUrl)),
        }
      : {}),
    ...(existsSync(authoritiesIn(folder)) ? { NODE_EXTRA_CA_CERTS: authoritiesIn(folder) } : {}),
  }
}

/** @param {string} folder */
const authoritiesIn = (folder) => join(folder, 'authorities.pem')

/**
 * Starts the hosted service's stand-in and answers its address. It keeps its accounts
 * in the folder, and ends with this process. The port is taken here and handed over: whoever asks
 * before the service is ready waits for it, and nobody else does.
 * @param {string} folder
 * @returns {Promise<string>}
 */
export async function startHostedService(folder) {
  mkdirSync(folder, { recursive: true })
  const service = fork(join(root, 'dist/node/hosted-service.js'), [], {
    env: { ...process.env, BRISEL_HOSTED_PORT: '0', BRISEL_HOSTED_DIR: join(folder, 'hosted') },
    silent: true,
  })
  service.stderr.pipe(process.stderr)
  const door = await openDoor(join(folder, 'hosted-port'))
  const { port } = door.address()
  const certificate = makeCertificate()
  const { NODE_EXTRA_CA_CERTS: named } = process.env
  const others = named && existsSync(named) ? readFileSync(named, 'utf8') : ''
  writeFileSync(authoritiesIn(folder), `${others}\n${certificate.cert}`)
  // As a server it would take visitors in over there before anybody could attend to them.
  await new Promise((resolve) => service.send(certificate, door._handle, resolve))
  door.close()
  return `http://127.0.0.1:${port}`
}

/**
 * Takes the port of the last start if it is free: what was shared yesterday still has its address, and the
 * app knows where it signed in.
 * @param {string} file remembers the port
 * @returns {Promise<import('node:net').Server>}
 */
async function openDoor(file) {
  const door = createServer()
  const listen = (port) =>
    new Promise((resolve) => {
      door.once('error', () => resolve(false))
      door.listen(port, '127.0.0.1', () => resolve(true))
    })
  const known = existsSync(file) ? Number(readFileSync(file, 'utf8')) : 0
  const isKnown = known > 0 && known < 65_536
  // The app may be open already, and keeps its port.
  if (!(await listen(isKnown ? known : 0))) await listen(0)
  if (!isKnown) writeFileSync(file, String(door.address().port))
  return door
}

/**
 * macOS looks for the person's keychain below HOME. Where it finds none it offers to reset it, which would
 * replace their own. So the trial's folder for it leads to theirs; a trial without one must ask for nothing.
 * @param {string} home of the trial
 * @returns {boolean} whether the person's keychain will be found
 */
export function leadToKeychain(home, personsHome = homedir()) {
  const place = join(home, 'Library', 'Keychains')
  try {
    const theirs = realpathSync(join(personsHome, 'Library', 'Keychains'))
    if (!existsSync(join(theirs, 'login.keychain-db'))) return false
    if (existsSync(place) && realpathSync(place) === theirs) return true
    mkdirSync(dirname(place), { recursive: true })
    // Trials before this one may have made a folder there.
    if (lstatSync(place, { throwIfNoEntry: false }))
      renameSync(place, `${place} until ${Date.now()}`)
    symlinkSync(theirs, place)
    return true
  } catch {
    return false
  }
}

/** Dialogs for files offer the person's own home too: the trial's has none of their files. */
function leadToPersonsFiles(folder, savesThere = false) {
  mkdirSync(folder, { recursive: true })
  const home = homedir().replaceAll(/["$`\\]/g, '\\$&')
  const lines = [`XDG_DOCUMENTS_DIR="${home}"`, ...(savesThere ? [personsDownloads(home)] : [])]
  writeFileSync(join(folder, 'user-dirs.dirs'), `${lines.join('\n')}\n`)
}

/** The person's own line for it, where they have one: the folder may have a name in their language. */
function personsDownloads(home) {
  const file = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs')
  const lines = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const own = /^XDG_DOWNLOAD_DIR=".+"$/m.exec(lines)?.[0]
  return own?.replace('$HOME', () => home) ?? `XDG_DOWNLOAD_DIR="${home}/Downloads"`
}

/**
 * Links to the hosted service's own pages, such as billing and support, and those to the practice issues of
 * coding tasks lead to websites that are not there in a trial. The stand-in answers for them.
 * @param {string} hostedUrl
 */
function playedSites(hostedUrl) {
  const constants = readFileSync(join(root, 'shared/build-channel.gen.ts'), 'utf8')
  const domain = /BUILD_HOSTED_DOMAIN: string = '(.+)'/.exec(constants)?.[1]
  return { [domain]: hostedUrl, 'linear.app/nordlicht/': hostedUrl }
}

/**
 * The server that a home has is the one of the checkout that installed it. Who has cloned anew since, or has another
 * Node, would get an older server or none, and find the first run in place of their work.
 */
function leadToServer(program, programs) {
  if (process.platform === 'win32' || !existsSync(program)) return
  const text = readFileSync(program, 'utf8')
  const ours = [process.execPath, join(programs, 'brisel-server.js')]
    .map((path) => `'${path.replaceAll("'", `'\\''`)}'`)
    .join(' ')
  const led = text.replace(/^exec '.*brisel-server\.js'/m, () => `exec ${ours}`)
  if (led !== text) writeFileSync(program, led)
  // Many backups keep files without their rights.
  if ((statSync(program).mode & 0o100) === 0) chmodSync(program, 0o755)
}

/** Each start of the app waits for the list of tools, which the real program has at once. */
function writeUv(path, programs) {
  if (process.platform === 'win32') {
    const line = '@"%BRISEL_TRIAL_NODE%" "%BRISEL_TRIAL_PROGRAMS%\\uv.js" %*'
    writeFileSync(`${path}.cmd`, `${line}\r\n`)
    return
  }
  writeFileSync(
    path,
    `#!/bin/sh
if [ "$*" = 'tool list' ]; then
  read -r version 2>/dev/null <"\${UV_TOOL_DIR:-$HOME/.local/share/uv/tools}/brisel-server/version.txt" &&
    printf 'brisel-server v%s\\n- brisel-server\\n' "$version" && exit
fi
exec "${process.execPath}" "${join(programs, 'uv.js')}" "$@"
`,
  )
  chmodSync(path, 0o755)
}
