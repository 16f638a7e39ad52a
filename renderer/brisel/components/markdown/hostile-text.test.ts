import { expect, test } from 'vitest'
import { repairLenientJson } from '../../lib/data-vault/parse-form'
import { redactSecrets } from '../../lib/redact-secrets'
import { stripContextMarker } from '../../lib/turn/history'
import { createBlockReader } from './answer-blocks'
import { closeOpenMarks } from './open-marks'
import { normalizeMathDelimiters } from './prepare-text'

/** A pattern that reads on from each place would take this text ten seconds and more. */
const LENGTH = 200_000
const MOST_MS = 3000

/** Models, pages and logs write what they like, and the page stands still while it reads. */
test.each([
  ['answers', createBlockReader(), ['`', '[a](', '- ', '|', '1. ', '> ', '\n ']],
  ['words that still come', closeOpenMarks, ['`', '~', '*a ', '[a](', '_']],
  ['formulas', normalizeMathDelimiters, [String.raw`\(`, String.raw`\[`, '$a', '$$', '`']],
  ['forms', repairLenientJson, ['\n', '"', "'", '/*', ', ']],
  ['logs', redactSecrets, ['a', 'a.', 'key', 'Bearer ', '://a:']],
  ['titles', stripContextMarker, [' ', '\n', ' [']],
])('hostile %s are read at once', (_, read, fragments) => {
  const slow = fragments.filter((fragment) => {
    const start = performance.now()
    read(`${fragment.repeat(LENGTH / fragment.length)}x`)
    return performance.now() - start > MOST_MS
  })
  expect(slow).toEqual([])
})
