import { expect, test } from 'vitest'
import { sanitizeEditedHtml } from '../../lib/artifacts/html-visual-editor-document'
import { splitCommentImages } from '../../lib/comments/images'
import { repairLenientJson } from '../../lib/data-vault/parse-form'
import { redactSecrets } from '../../lib/redact-secrets'
import { stripContextMarker } from '../../lib/turn/history'
import { looksLikeAnswer } from '../../lib/turn/reducer/body'
import { createBlockReader } from './answer-blocks'
import { countDiagramNodes, DIAGRAM_LIMITS } from './charts/diagram-spec'
import { closeOpenMarks } from './open-marks'
import { normalizeMathDelimiters } from './prepare-text'
import { readReferences } from './references'

/** A pattern that reads on from each place would take this text ten seconds and more. */
const LENGTH = 200_000
const MOST_MS = 3000

/** Models, pages and logs write what they like, and the page stands still while it reads. */
test.each([
  ['answers', createBlockReader(), ['`', '[a](', '- ', '|', '1. ', '> ', '\n ']],
  ['words that still come', closeOpenMarks, ['`', '~', '*a ', '[a](', '_']],
  ['long formulas', (text) => normalizeMathDelimiters(`$$a${text}b$$`), ['\t', ' ']],
  ['formulas', normalizeMathDelimiters, [String.raw`\(`, String.raw`\[`, '$a', '$$', '`']],
  ['forms', repairLenientJson, ['\n', '"', "'", '/*', ', ']],
  ['logs', redactSecrets, ['a', 'a.', 'key', 'Bearer ', '://a:']],
  ['comments', splitCommentImages, ['![', '![a](']],
  ['edits', (text) => sanitizeEditedHtml(`<b style="url(${text}">a</b>`), [' ']],
  ['titles', stripContextMarker, [' ', '\n', ' [']],
  ['beginnings', (text) => looksLikeAnswer(text, true), ['\r ', ' ', '1']],
  ['notes', (text) => readReferences(text, createBlockReader()(text)), ['\r[', '[\r', '[^', '\n[']],
])('hostile %s are read at once', (_, read, fragments) => {
  const slow = fragments.filter((fragment) => {
    const start = performance.now()
    read(`${fragment.repeat(LENGTH / fragment.length)}x`)
    return performance.now() - start > MOST_MS
  })
  expect(slow).toEqual([])
})

test('a hostile diagram is counted at once', () => {
  // Longer ones are refused unread.
  const gap = ' '.repeat(DIAGRAM_LIMITS.maxBytes - 20)
  const start = performance.now()
  countDiagramNodes(`graph TD\na -- ${gap}b`)
  expect(performance.now() - start).toBeLessThan(MOST_MS)
})
