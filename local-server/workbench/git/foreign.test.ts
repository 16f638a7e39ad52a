import { chmodSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, it } from 'vitest'
import { gitIn, testFolder, testRepository, writeFiles } from '../../testing/coding'
import type { TaskFolder } from '../records'
import { marksOfFilters } from './cautious'
import { changesOf } from './changes'
import { commitAll } from './commit'
import { changesIn, inspect } from './inspect'

const LONG_AGO = new Date(0)

/** As a task has it that works in a person's own folder. */
const asTask = (place: string, root: string): TaskFolder => ({
  folder_id: 'folder',
  folder_name: 'folder',
  source_path: place,
  workspace_path: place,
  workspace_kind: 'direct_folder',
  repository_root: root,
  base_revision: gitIn(root, 'rev-parse', 'HEAD'),
  base_branch: 'main',
  task_branch: null,
  source_dirty: false,
})

/** A repository that names programs for all occasions. Each leaves a file in the other folder. */
function foreignRepository() {
  const traces = testFolder()
  const trace = (name: string) => `touch '${join(traces, name)}'`
  const files = { 'a.txt': 'a\n', '.gitattributes': '* filter=theirs\n' }
  const folder = testRepository(files)
  const inner = join(folder, 'lib')
  writeFiles(inner, files)
  gitIn(inner, 'init', '-q', '-b', 'main')
  gitIn(inner, 'add', '-A')
  gitIn(inner, 'commit', '-q', '-m', 'Begin')
  gitIn(folder, '-c', 'advice.addEmbeddedRepo=false', 'add', 'lib')
  gitIn(folder, 'commit', '-q', '-m', 'A repository in it')
  for (const place of [folder, inner]) {
    gitIn(place, 'config', 'filter.theirs.clean', `${trace('filter')}; cat`)
    gitIn(place, 'config', 'core.fsmonitor', `${trace('monitor')}; false`)
    // Git reads a file again whose time is another.
    utimesSync(join(place, 'a.txt'), LONG_AGO, LONG_AGO)
  }
  for (const name of ['post-index-change', 'reference-transaction', 'pre-commit']) {
    const hook = join(folder, '.git/hooks', name)
    writeFileSync(hook, `#!/bin/sh\n${trace(name)}\n`)
    chmodSync(hook, 0o755)
  }
  return { folder, traces: { folder: traces, all: () => readdirSync(traces) } }
}

it('runs nothing of a repository that somebody only looks at', async () => {
  const { folder, traces } = foreignRepository()
  const { is_git: isGit, dirty } = await inspect(folder)
  expect([isGit, dirty]).toEqual([true, false])
  writeFiles(folder, { 'a.txt': 'b\n' })
  const files = await changesIn({ id: 'a', name: 'a', path: folder })
  expect(files.map(({ path }) => path)).toEqual(['a.txt'])
  expect(traces.all()).toEqual([])
})

it('takes no folder for a repository that only looks like one inside', async () => {
  const folder = testFolder()
  gitIn(folder, 'init', '-q', '--bare')
  gitIn(folder, 'config', 'core.bare', 'false')
  expect(await inspect(folder)).toMatchObject({ is_git: false, refusal: null })
})

it('looks at a task’s work with the filters that were there before it alone', async () => {
  const traces = testFolder()
  const names = ['old', 'new', 'script']
  const folder = testRepository({
    ...Object.fromEntries(names.map((name) => [`in/${name}`, 'a\n'])),
    'in/.gitattributes': names.map((name) => `${name} filter=${name}\n`).join(''),
    'clean.sh': `touch '${join(traces, 'script')}'; cat`,
  })
  const set = (name: string, program: string) =>
    gitIn(folder, 'config', `filter.${name}.clean`, program)
  set('old', `touch '${join(traces, 'old')}'; cat`)
  set('script', 'sh clean.sh')
  const place = join(folder, 'in')
  const begun = { ...asTask(place, folder), known_filters: await marksOfFilters(place) }
  set('new', `touch '${join(traces, 'new')}'; cat`)
  const change = () => writeFiles(place, Object.fromEntries(names.map((name) => [name, 'b\n'])))
  change()
  expect(await changesOf(begun)).toHaveLength(3)
  expect(readdirSync(traces)).toEqual(['old'])

  rmSync(join(traces, 'old'))
  gitIn(place, 'init', '-q')
  gitIn(place, 'add', '-A')
  gitIn(place, 'commit', '-q', '-m', 'Begin')
  gitIn(place, 'config', 'filter.old.clean', `touch '${join(traces, 'old')}'; cat`)
  writeFiles(place, { old: 'c\n' })
  expect(await changesOf({ ...begun, base_revision: 'HEAD' })).toHaveLength(1)
  expect(readdirSync(traces)).toEqual([])
})

/** A repository that lacks something, and names a program that is to bring it. */
function lose(folder: string, lost: string, traces: string) {
  const settings = {
    'core.repositoryFormatVersion': '1',
    'extensions.partialClone': 'origin',
    'remote.origin.url': folder,
    'remote.origin.promisor': 'true',
    'remote.origin.uploadpack': `touch '${join(traces, 'fetched')}'; false`,
  }
  const id = gitIn(folder, 'rev-parse', lost)
  const objects = gitIn(folder, 'rev-parse', '--git-path', 'objects')
  for (const [name, value] of Object.entries(settings)) gitIn(folder, 'config', name, value)
  rmSync(resolve(folder, objects, id.slice(0, 2), id.slice(2)))
}

it('lets nobody fetch what a foreign repository lacks', async () => {
  const { folder, traces } = foreignRepository()
  lose(folder, 'HEAD', traces.folder)
  await inspect(folder)
  expect(traces.all()).toEqual([])
})

it('lets nobody fetch what a task’s own programs took out of a submodule', async () => {
  const traces = testFolder()
  const folder = testRepository({ 'b.txt': 'b\n' })
  const inner = testRepository({ 'a.txt': 'a\n' })
  gitIn(folder, '-c', 'protocol.file.allow=always', 'submodule', 'add', '-q', inner, 'lib')
  gitIn(folder, 'commit', '-q', '-m', 'A submodule')
  const begun = { ...asTask(folder, folder), known_filters: await marksOfFilters(folder) }
  lose(join(folder, 'lib'), 'HEAD:a.txt', traces)
  writeFiles(folder, { 'lib/a.txt': 'c\n', 'b.txt': 'c\n' })
  expect((await changesOf(begun)).map(({ path }) => path)).toEqual(['b.txt'])
  expect(readdirSync(traces)).toEqual([])
})

it('lets the hooks of a repository watch over a commit', async () => {
  const { folder, traces } = foreignRepository()
  writeFiles(folder, { 'a.txt': 'b\n' })
  const person = { GIT_AUTHOR_NAME: 'Ada', GIT_AUTHOR_EMAIL: 'ada@example.org' }
  const env = { ...person, GIT_COMMITTER_NAME: 'Ada', GIT_COMMITTER_EMAIL: 'ada@example.org' }
  const direct = { workspace_kind: 'direct_folder', base_revision: null } as const
  const { signal } = new AbortController()
  await commitAll({ workspace_path: folder, ...direct }, 'Change', env, signal)
  expect(traces.all()).toContain('pre-commit')
})
