import { execFileSync } from 'node:child_process'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { UtilityProcess } from '../../shell/utility'
import { sanitizedParentEnv } from './agent-env'
import { ensureClaudeConfigDefaults } from './claude-config'
import {
  ensureTaskWorktree,
  isTaskId,
  keepLinksFromCommits,
  removeTaskWorktree,
} from './coding-workspace'
import { forgetFirstMessage, keepFirstMessage, untakenMessage } from './first-messages'
import type { FromPtyHost } from './pty-messages'
import { placeAmong } from '../server/uv-paths'
import { createTerminalRun } from './terminal-run'

function folder(): string {
  const path = mkdtempSync(join(tmpdir(), 'brisel-tool-'))
  onTestFinished(() => rmSync(path, { recursive: true, force: true }))
  return path
}
const ada = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org'] as const
const git = (path: string, ...args: readonly string[]): string =>
  execFileSync('git', args, { cwd: path, stdio: 'pipe' }).toString()

it('gives each task a working copy, and takes only that away again', async () => {
  for (const role of ['AUTHOR', 'COMMITTER']) {
    vi.stubEnv(`GIT_${role}_NAME`, 'Ada')
    vi.stubEnv(`GIT_${role}_EMAIL`, 'ada@example.org')
  }
  const project = folder()
  writeFileSync(join(project, '.gitignore'), 'dist')
  writeFileSync(join(project, 'a.txt'), 'a')
  mkdirSync(join(project, '.vekko'))
  const first = await ensureTaskWorktree(project, 't1')
  expect(first).toEqual({ path: join(project, '.claude-verdile/tasks/t1'), isNew: true })
  expect(readFileSync(join(project, '.gitignore'), 'utf8')).toBe(
    'dist\n.vekko/\nskills/\n.claude-verdile/\n',
  )
  writeFileSync(join(project, '.vekko/note.md'), 'shared')
  expect(readFileSync(join(first.path, '.vekko/note.md'), 'utf8')).toBe('shared')
  // Merged, a link would take the place of the folder that it leads to.
  writeFileSync(join(first.path, 'b.txt'), 'b')
  git(first.path, 'add', '-A')
  git(first.path, 'commit', '-qm', 'All')
  git(project, 'merge', '-q', 'claude/t1')
  expect(git(project, 'ls-files')).toBe('.gitignore\na.txt\nb.txt\n')
  git(project, 'branch', 'claude/mine')
  await ensureTaskWorktree(project, 't2')
  expect((await ensureTaskWorktree(project, 't1')).isNew).toBe(false)

  await removeTaskWorktree(project, 't1')
  expect(existsSync(first.path)).toBe(false)
  expect(readFileSync(join(project, '.vekko/note.md'), 'utf8')).toBe('shared')
  const left = git(project, 'branch', '--format', '%(refname:short)').trim().split('\n')
  expect(left).toEqual(['claude/mine', 'claude/t2', 'main'])
})

it('keeps what a task shares out of commits where git takes links for folders', async () => {
  const project = folder()
  const copy = join(project, 'copy')
  git(project, 'init', '-q')
  git(project, ...ada, 'commit', '-q', '--allow-empty', '-m', 'Begin')
  git(project, 'worktree', 'add', '-q', copy)
  mkdirSync(join(copy, '.vekko'))
  writeFileSync(join(copy, '.vekko/note.md'), 'shared')
  await keepLinksFromCommits(copy, true)
  expect(git(copy, 'status', '--porcelain')).toBe('')
})

it('begins from where the project is when that has no branch “main”', async () => {
  const project = folder()
  git(project, 'init', '-q', '-b', 'master')
  git(project, ...ada, 'commit', '-q', '--allow-empty', '-m', 'Begin')
  const { path } = await ensureTaskWorktree(project, 't1')
  expect(git(path, 'log', '--format=%s')).toBe('Begin\n')
})

it.skipIf(process.platform === 'win32')('writes to no file that a project links to', async () => {
  const [project, home] = [folder(), folder()]
  const settings = join(home, 'config')
  writeFileSync(settings, 'Host a\n')
  symlinkSync(settings, join(project, '.gitignore'))
  git(project, 'init', '-q', '-b', 'main')
  git(project, 'add', '-A')
  git(project, ...ada, 'commit', '-q', '-m', 'Begin')
  await ensureTaskWorktree(project, 't1')
  expect(readFileSync(settings, 'utf8')).toBe('Host a\n')
  expect(git(project, 'status', '--porcelain')).toBe('')
})

it('makes a copy anew that was cut off, and never takes work for half a copy', async () => {
  const project = folder()
  git(project, 'init', '-q', '-b', 'main')
  writeFileSync(join(project, 'a.txt'), 'a')
  git(project, 'add', '-A')
  git(project, ...ada, 'commit', '-q', '-m', 'Begin')
  const { path } = await ensureTaskWorktree(project, 't1')
  // As git leaves it when it is killed: locked, and without most of the files.
  git(project, 'worktree', 'lock', path)
  for (const name of ['.git', 'a.txt']) rmSync(join(path, name))
  writeFileSync(`${path}.begun`, '')
  await ensureTaskWorktree(project, 't1')
  expect(readFileSync(join(path, 'a.txt'), 'utf8')).toBe('a')

  git(path, ...ada, 'commit', '-q', '--allow-empty', '-m', 'Work')
  rmSync(path, { recursive: true })
  expect(await ensureTaskWorktree(project, 't1')).toEqual({ path, isNew: false })
  expect(git(path, 'log', '-1', '--format=%s')).toBe('Work\n')

  // A folder that somebody has emptied.
  rmSync(path, { recursive: true })
  git(project, 'worktree', 'prune')
  mkdirSync(path)
  await ensureTaskWorktree(project, 't1')
  writeFileSync(join(path, 'new.txt'), '')
  await ensureTaskWorktree(project, 't1')
  expect(existsSync(join(path, 'new.txt'))).toBe(true)
  await removeTaskWorktree(project, 't1')
  expect(existsSync(path)).toBe(false)
  expect(git(project, 'log', '-1', '--format=%s', 'claude/t1')).toBe('Work\n')
})

it('follows a project that was copied, and leaves the first one alone', async () => {
  const home = folder()
  const [project, other] = [join(home, 'one'), join(home, 'two')]
  mkdirSync(join(project, 'skills'), { recursive: true })
  const { path } = await ensureTaskWorktree(project, 't1')
  cpSync(project, other, { recursive: true, verbatimSymlinks: true })
  const { path: copied, isNew } = await ensureTaskWorktree(other, 't1')
  git(copied, ...ada, 'commit', '-q', '--allow-empty', '-m', 'Work')
  writeFileSync(join(copied, 'skills/new.md'), '')
  expect(isNew).toBe(false)
  expect(git(other, 'log', '-1', '--format=%s', 'claude/t1')).toBe('Work\n')
  expect(git(project, 'log', '-1', '--format=%s', 'claude/t1')).toContain('Initial commit')
  expect(readdirSync(join(project, 'skills'))).toEqual([])
  expect(git(path, 'status', '--porcelain')).toBe('')
})

it('begins at once for two tasks of a new project, and commits neither packages nor a home', async () => {
  const project = folder()
  const names = Array.from({ length: 3000 }, (_, at) => `${at}.txt`)
  for (const name of names) writeFileSync(join(project, name), name)
  mkdirSync(join(project, 'app/node_modules/left'), { recursive: true })
  writeFileSync(join(project, 'app/node_modules/left/index.js'), '')
  const ids = ['t1', 't2']
  const made = await Promise.all(ids.map((id) => ensureTaskWorktree(project, id)))
  for (const { path, isNew } of made) {
    expect([isNew, existsSync(join(path, '2999.txt')), existsSync(join(path, 'app'))]).toEqual([
      true,
      true,
      false,
    ])
  }

  const home = folder()
  vi.stubEnv('HOME', home)
  vi.stubEnv('USERPROFILE', home)
  await expect(ensureTaskWorktree(home, 't1')).rejects.toThrow('far more than a project')
  expect(readdirSync(home)).toEqual([])
})

it('keeps the message that began a task until the tool has taken it', async () => {
  vi.stubEnv('BRISEL_DEV_HOME', folder())
  await Promise.all([keepFirstMessage('t1', 'Bake'), keepFirstMessage('t2', 'Rest')])
  expect(untakenMessage('t1')).toBe('Bake')
  await forgetFirstMessage('t1')
  expect([untakenMessage('t1'), untakenMessage('t2')]).toEqual([null, 'Rest'])
})

it('takes a program that Windows can start before the shell script beside it', () => {
  const lines = ['C:\\npm\\claude', 'C:\\npm\\claude.cmd', '']
  expect(placeAmong(lines, true)).toBe('C:\\npm\\claude.cmd')
  expect(placeAmong(['', '/usr/bin/claude'], false)).toBe('/usr/bin/claude')
  expect(placeAmong([''], true)).toBe(null)
})

it.each(['', '..', '../x', 'a/b', 'a\\b', '-f', '.git', 'a b', null])(
  'takes %j for no task',
  (id) => expect(isTaskId(id)).toBe(false),
)

it('keeps the app’s own variables, and for the tool its own, from programs', () => {
  const parent = {
    BRISEL_A: '1',
    ANTHROPIC_API_KEY: 'k',
    CLAUDECODE: '1',
    CLAUDECODE_X: 'x',
    A: 'a',
  }
  expect(sanitizedParentEnv(parent, { forClaudeCode: true })).toEqual({ CLAUDECODE_X: 'x', A: 'a' })
  expect(sanitizedParentEnv(parent)).toMatchObject({ ANTHROPIC_API_KEY: 'k', CLAUDECODE: '1' })
})

it('answers the tool’s first questions, and leaves what it has written itself', async () => {
  const config = folder()
  writeFileSync(join(config, 'settings.json'), '{"theme":"light"}')
  writeFileSync(join(config, '.claude.json'), '{"count":3}')
  await ensureClaudeConfigDefaults(config, config)
  expect(readFileSync(join(config, 'settings.json'), 'utf8')).toBe('{"theme":"light"}')
  expect(JSON.parse(readFileSync(join(config, '.claude.json'), 'utf8'))).toMatchObject({
    count: 3,
    hasCompletedOnboarding: true,
  })
})

/** A host that says what the test lets it say. */
function trialHost() {
  let say: ((message: unknown) => void) | undefined
  let exit: ((code: number | null) => void) | undefined
  const post = vi.fn()
  const host: UtilityProcess = {
    post,
    kill: vi.fn(() => exit?.(0)),
    onMessage: (hear) => {
      say = hear
      return () => {}
    },
    onExit: (hear) => {
      exit = hear
      return () => {}
    },
  }
  return { host, post, say: (message: FromPtyHost) => say?.(message) }
}
const START = { claudePath: '/c', args: [], cwd: '/', cols: 80, rows: 24, env: {} }

it('ends a tool that is still about to start, and hears nothing more of one that was ended', async () => {
  const { host, post, say } = trialHost()
  const openHost = vi.fn(() => host)
  const heard = { onData: vi.fn(), onEnd: vi.fn() }
  const run = createTerminalRun({ prepare: async () => START, openHost, ...heard })
  await vi.waitFor(() => expect(post).toHaveBeenCalled())
  say({ type: 'started' })
  say({ type: 'data', data: 'a' })
  expect([await run.started, run.isRunning()]).toEqual([{ ok: true }, true])
  // It mostly waits, and is asked about only while it works.
  expect(run.isAtWork()).toBe(true)
  vi.useFakeTimers({ toFake: ['performance'] })
  vi.advanceTimersByTime(3_600_000)
  const isAtWorkLater = run.isAtWork()
  vi.useRealTimers()
  expect(isAtWorkLater).toBe(false)
  await run.end()
  say({ type: 'data', data: 'late' })
  say({ type: 'exit', exitCode: 0 })
  expect(heard.onData.mock.calls).toEqual([['a']])
  expect(heard.onEnd).not.toHaveBeenCalled()

  const wish = new Promise<typeof START>((resolve) => setTimeout(() => resolve(START), 50))
  const slow = createTerminalRun({
    prepare: () => wish,
    openHost,
    ...heard,
  })
  await slow.end()
  expect(await slow.started).toMatchObject({ ok: false })
  expect(openHost).toHaveBeenCalledTimes(1)
})
