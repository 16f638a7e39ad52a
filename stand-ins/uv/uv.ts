import { spawn } from 'node:child_process'
import { readdir, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fetchWheel } from './from-index'
import { installTool, SERVER, versionIn, versionOf } from './install'

/** The few commands of the package tool that the app runs, for one package: the local server. */
export interface UvContext {
  readonly env: Readonly<Record<string, string | undefined>>
  readonly signal: AbortSignal
  readonly out: (line: string) => void
  readonly note: (line: string) => void
}

const VERSION = 'uv 0.9.0 (stand-in)'
const CANCELLED = 130

/** Lines of an installation, with the time that each takes before it shows. */
const PROGRESS = [
  [200, 'Resolved 4 packages in 180ms'],
  [500, 'Downloading brisel-server (2.1MiB)'],
  [700, ' Downloaded brisel-server'],
  [300, 'Prepared 4 packages in 1.42s'],
] as const

/** Answers the program's exit code. */
export async function runUv(args: readonly string[], context: UvContext): Promise<number> {
  const [command = '', ...rest] = args
  if (command === '--version') return say(context, VERSION)
  if (command === 'run') return runScript(rest, context)
  if (command !== 'tool') {
    context.note(`error: unrecognized subcommand '${command}'`)
    return 2
  }
  const [subcommand = '', ...options] = rest
  switch (subcommand) {
    case 'install':
      return install(options, context)
    case 'list':
      return list(context)
    case 'dir':
      return say(
        context,
        options.includes('--bin') ? binFolder(context.env) : toolFolder(context.env),
      )
    case 'uninstall':
      await rm(join(toolFolder(context.env), SERVER), { recursive: true, force: true })
      await rm(join(binFolder(context.env), SERVER), { force: true })
      return say(context, `Uninstalled 1 executable: ${SERVER}`)
    default:
      context.note(`error: unrecognized subcommand 'tool ${subcommand}'`)
      return 2
  }
}

const say = ({ out }: UvContext, line: string) => {
  out(line)
  return 0
}

const toolFolder = (env: UvContext['env']) =>
  env.UV_TOOL_DIR || join(homedir(), '.local', 'share', 'uv', 'tools')

const binFolder = (env: UvContext['env']) => env.UV_TOOL_BIN_DIR || join(homedir(), '.local', 'bin')

/**
 * The release script installs what stands after the dashes, and so does this. `BRISEL_TRIAL_PYTHON` names a
 * Python that runs the script itself.
 */
async function runScript(args: readonly string[], context: UvContext): Promise<number> {
  const python = context.env.BRISEL_TRIAL_PYTHON
  if (python) {
    const script = args.slice(args.findIndex((arg) => arg.endsWith('.py')))
    const child = spawn(python, script, { stdio: 'inherit' })
    context.signal.addEventListener('abort', () => child.kill('SIGTERM'))
    return new Promise((resolve) => child.on('close', (code) => resolve(code ?? CANCELLED)))
  }
  const dashes = args.indexOf('--')
  if (dashes !== -1) return runUv(args.slice(dashes + 1), context)
  context.note('error: this stand-in runs no programs')
  return 2
}

async function list(context: UvContext) {
  const tools = toolFolder(context.env)
  const names: readonly string[] = await readdir(tools).catch(() => [])
  const version = names.includes(SERVER) ? await versionOf(join(tools, SERVER)) : null
  if (!version) {
    context.note('No tools installed')
    return 0
  }
  context.out(`${SERVER} v${version}`)
  return say(context, `- ${SERVER}`)
}

/**
 * `BRISEL_TRIAL_INSTALL` makes an installation go wrong: `fail` after it began, `refuse` before it
 * changed anything; or it installs a server that never answers (`silent`) or knows no key
 * (`unauthorized`). `BRISEL_TRIAL_INSTALL_SPEED` shortens it for tests.
 */
async function install(args: readonly string[], context: UvContext) {
  const { env, signal, note } = context
  const wish = env.BRISEL_TRIAL_INSTALL ?? ''
  const requirement = args.find((arg) => arg.includes(SERVER)) ?? ''
  if (!requirement.includes(SERVER)) {
    note(`error: there is no package for ${args.join(' ')}`)
    return 2
  }
  if (wish === 'refuse') {
    note('error: the package index cannot be reached')
    return 2
  }
  const speed = Number(env.BRISEL_TRIAL_INSTALL_SPEED) || 1
  for (const [ms, line] of PROGRESS) {
    await wait(ms / speed, undefined, { signal }).catch(() => {})
    if (signal.aborted) return CANCELLED
    note(line)
    if (wish === 'fail' && line.startsWith('Downloading')) {
      note('error: the download broke off')
      return 1
    }
  }
  let wheel
  try {
    const [index] = env.UV_INDEX?.split(' ') ?? []
    wheel = index ? await fetchWheel(index, versionIn(requirement)) : null
  } catch (error) {
    note(`error: ${String(error)}`)
    return 1
  }
  const installed = await installTool({
    requirement,
    wheel,
    tools: toolFolder(env),
    bin: binFolder(env),
    flaw: wish === 'silent' || wish === 'unauthorized' ? wish : null,
  })
  note(`Installed 1 package in 12ms\n + ${SERVER}==${installed}`)
  note(`Installed 1 executable: ${SERVER}`)
  return 0
}
