/*
 * Checks the plain functions behind the project settings with values alone, without rendering a
 * form or calling a server. Records pass through readResource or readProject first, so the
 * functions under test get what those readers produce. The last two tests follow the way of a
 * save: formOf makes a form, fieldsOf turns it back into fields, and changedFields weighs these
 * against an older and a newer state of the project.
 */
import { expect, test } from 'vitest'
import { readProject, readResource } from '../../../api/coding/records/projects'
import { withCommands } from '../resources/commands'
import { makeResourceId, normalizeRepositoryUrl } from '../resources/resource-identity'
import { joinCommandLine, splitCommandLine } from './command-line'
import { parseEnvironmentLines } from './environment'
import { changedFields, connectionKey, fieldsOf, formOf } from './project-form'
import { toggleSkillPath } from './skill-selection'

// A backslash escapes a quote but stays before other characters: it\'s becomes it's, while
// C:\tools keeps its backslash. Empty quotes still count as an argument, and a"b c"d is one
// argument, ab cd.
test.each([
  [String.raw`serve --port 3000`, ['serve', '--port', '3000']],
  [String.raw`echo "a b" 'c d' "" a"b c"d it\'s`, ['echo', 'a b', 'c d', '', 'ab cd', "it's"]],
  [
    String.raw`C:\tools\run.exe "C:\My Files\a.txt"`,
    [String.raw`C:\tools\run.exe`, String.raw`C:\My Files\a.txt`],
  ],
])('%s is a program with its arguments, and is written so again', (line, args) => {
  expect(splitCommandLine(line)).toEqual(args)
  // The joined text may quote differently from the first line; only its arguments must come back
  // the same.
  expect(splitCommandLine(joinCommandLine(args))).toEqual(args)
})

test('what cannot be read is refused with words', () => {
  // The space after the last backslash is needed, because even in String.raw a backslash directly
  // before the backtick would keep the template open.
  expect(() => splitCommandLine(String.raw`run "C:\My Files\ `)).toThrow('not closed')
  expect(() => parseEnvironmentLines('A=1\nNODE_ENV development')).toThrow('NODE_ENV development')
  // Blank lines are skipped, and only the first equals sign divides, so the value keeps its own.
  expect(parseEnvironmentLines('\nURL=a=b\n')).toEqual({ URL: 'a=b' })
})

test('a command that nobody touched stays, also a second one of its kind', () => {
  const run = (id: string) => ({ id, label: id, phase: 'run', argv: ['npm', id] })
  const setup = { id: 'setup', label: 'Set up', phase: 'setup', argv: ['make'] }
  const resource = readResource({ id: 'web', commands: [setup, run('dev'), run('docs')] })
  // Drafts are keyed by resource and phase. The blank one removes the setup command; the other
  // replaces the argv of dev, the first run command, and leaves its id and label.
  const { commands } = withCommands(resource, { 'web:setup': ' ', 'web:run': 'npm start' })
  expect(commands).toEqual([{ ...run('dev'), argv: ['npm', 'start'] }, run('docs')])
})

test('a repository is the same by each of its addresses', () => {
  const addresses = ['git@Example.org:Team/Web.git', 'ssh://git@example.org/team/web/']
  expect(addresses.map(normalizeRepositoryUrl)).toEqual(
    Array(2).fill('https://example.org/team/web'),
  )
  // The slug comes from the last folder, even with a closing backslash. Of the eight hex digits
  // only the form is checked.
  expect(makeResourceId('C:\\work\\Atlas Web\\')).toMatch(/^atlas-web-[\da-f]{8}$/)
})

test('a source without chosen skills goes', () => {
  const chosen = toggleSkillPath([], 'team', 'a', true)
  // Choosing a path twice must not list it twice.
  expect(toggleSkillPath(chosen, 'team', 'a', true)).toEqual(chosen)
  expect(toggleSkillPath(chosen, 'team', 'a', false)).toEqual([])
})

test('an account is saved by the name that the person gave it', () => {
  const known = ['Work', 'Private'].map((user_label) => ({
    engine: 'github',
    name: user_label,
    user_label,
    label: 'GitHub',
  }))
  const form = formOf(null, { engineId: '', model: '' })
  // Both accounts share engine and label, so only the name tells their keys apart.
  const connections = known.map(({ engine, name }) => connectionKey(engine, name))
  const saved = fieldsOf({ ...form, connections }, known).connections
  expect(saved.map(({ label }) => label)).toEqual(['Work', 'Private'])
})

test('what others changed of a project meanwhile stays', () => {
  const projectWith = (web: object, variables: object, enabled_paths: readonly string[]) =>
    readProject({
      resources: [{ id: 'web', name: 'web', ...web }],
      environment: { variables, port_names: ['PORT'] },
      skill_sources: [{ source_id: 'team', enabled_paths }],
    })
  const before = projectWith({}, { A: '1' }, ['a'])
  const tests = { id: 'test', label: 'Test', phase: 'test', argv: ['npm', 'test'] }
  // This stands for what others saved after the form was opened: a command, the variable B and the
  // skill b.
  const now = projectWith({ commands: [tests] }, { A: '1', B: '2' }, ['a', 'b'])
  const form = { ...formOf(before, { engineId: '', model: '' }), variables: 'A=3' }
  const resources = form.resources.map((one) => ({ ...one, default_branch: 'next' }))
  // A was 1 in both states and is 3 in the form, so 3 wins. B is missing from the form but was
  // missing from the older state too, so it counts as added by others, not as deleted here.
  expect(changedFields(before, now, fieldsOf({ ...form, resources }, []))).toMatchObject({
    resources: [{ default_branch: 'next', commands: [tests] }],
    environment: { variables: { A: '3', B: '2' }, port_names: ['PORT'] },
  })
})
