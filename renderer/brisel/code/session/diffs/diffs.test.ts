/*
 * Pins down how patches are split into numbered lines, and how edits and git diffs are turned into
 * files with names and counts. The cases feed in small patches, some well formed and some as
 * agents write them by hand, and compare the whole result.
 */
import { expect, test } from 'vitest'
import { event } from '../testing'
import { fileChangesOf, turnDiffFiles } from './file-changes'
import { countDiffLines, parseUnifiedDiff } from './unified-diff'

/** Each line as its kind and its numbers. */
const linesOf = (patch: string) =>
  parseUnifiedDiff(patch).map(({ kind, oldLine, newLine }) =>
    [kind, oldLine ?? '·', newLine ?? '·'].join(' '),
  )

// The empty line inside the first hunk is a context line that lost its space, and takes number 43
// on both sides. The one at the end merely makes a final newline and yields no line. The remark
// after the backslash counts as a header.
test('lines have their numbers on both sides', () => {
  const patch = [
    'diff --git a/x b/x',
    'new file mode 100644',
    '--- a/x',
    '+++ b/x',
    '@@ -41,3 +41,3 @@ function',
    ' same',
    '-old',
    '+new',
    '',
    '\\ No newline at end of file',
    'diff --git a/y b/y',
    'index 1..2',
    '@@ -1 +1 @@',
    '-a',
    '+b',
    '',
  ]
  expect(linesOf(patch.join('\n'))).toEqual([
    ...Array.from({ length: 5 }, () => 'header · ·'),
    'context 41 41',
    'deletion 42 ·',
    'addition · 42',
    'context 43 43',
    ...Array.from({ length: 4 }, () => 'header · ·'),
    'deletion 1 ·',
    'addition · 1',
  ])
})

test('a changed line may look like the header of a file', () => {
  const patch = '@@ -7,2 +7,2 @@\n--- a comment of SQL\n+++ counter\n same\n--- a/next\n+++ b/next'
  expect(linesOf(patch)).toEqual([
    'header · ·',
    'deletion 7 ·',
    'addition · 7',
    'context 8 8',
    'header · ·',
    'header · ·',
  ])
  expect(countDiffLines(patch)).toEqual({ additions: 1, deletions: 1 })
})

test('what agents write by hand is read as far as it goes', () => {
  expect(linesOf('@@\n-a\n+b')).toEqual(['header · ·', 'deletion · ·', 'addition · ·'])
  // Numbering goes on past the announced count: the second added line gets 2 although the hunk
  // promised one.
  expect(linesOf('@@ -1,1 +1,1 @@\n-a\n+b\n+more')).toContain('addition · 2')
  expect(linesOf('no patch\n+at all')).toEqual(['header · ·', 'header · ·'])
})

test('an edit tells its files', () => {
  // Covers a kind given as a record and as a word, an unknown word that becomes 'update', and an
  // entry that is no record and is dropped.
  const changes = [
    { path: 'a.ts', kind: { type: 'add' }, diff: 'one\ntwo\n' },
    { path: 'b.ts', kind: 'delete', diff: 'one' },
    { path: 'c.ts', kind: 'rename', diff: '' },
    'nothing',
  ]
  expect(fileChangesOf(event(1, 'file_change', { data: { changes } }))).toEqual([
    { path: 'a.ts', kind: 'add', patch: '@@ -0,0 +1,2 @@\n+one\n+two', additions: 2, deletions: 0 },
    { path: 'b.ts', kind: 'delete', patch: '@@ -1,1 +0,0 @@\n-one', additions: 0, deletions: 1 },
    { path: 'c.ts', kind: 'update', patch: '', additions: 0, deletions: 0 },
  ])
  expect(fileChangesOf(event(1, 'file_change', { title: 'd.ts' }))).toMatchObject([
    { path: 'd.ts' },
  ])
})

// The names come from different places: the new side, the old side where the new is /dev/null, a
// quoted name with octal bytes, and the first line for a picture without either side. The warning
// before the first file is ignored.
test('the diff of a turn names each file as it is called now, or was last', () => {
  const diff = [
    'warning: something',
    'diff --git a/old.ts b/new.ts\n--- a/old.ts\n+++ b/new.ts\n@@ -1 +1 @@\n-a\n+b',
    'diff --git a/gone.ts b/gone.ts\n--- a/gone.ts\n+++ /dev/null\n@@ -1 +0,0 @@\n-a',
    'diff --git "a/f\\303\\274r 1.ts" "b/f\\303\\274r 1.ts"\n--- /dev/null\n+++ "b/f\\303\\274r 1.ts"',
    'diff --git a/a picture.png b/a picture.png\nBinary files differ\n',
  ].join('\n')
  expect(turnDiffFiles(diff).map(({ path }) => path)).toEqual([
    'new.ts',
    'gone.ts',
    'für 1.ts',
    'a picture.png',
  ])
  expect(turnDiffFiles('+++ b/x')).toEqual([])
})
