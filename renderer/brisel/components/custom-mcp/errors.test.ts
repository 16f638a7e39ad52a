/*
 * Checks in German that a reason with a known translation is told in that language, and that any
 * other, such as 'No such luck.', is passed on word for word.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { applyLocale, sharedTranslator } from '../../../lib/i18n'
import { describeCustomMcpError } from './errors'

beforeAll(() => applyLocale('de'))
afterAll(() => applyLocale('en'))

test.each([
  ['login_failed', 'The connection was cancelled.', 'Das Verbinden wurde abgebrochen.'],
  ['not_mcp', 'the server answered 404 instead of an MCP response', 'mit 404 geantwortet'],
  ['failed', 'No such luck.', 'No such luck.'],
])('%s says why in the page’s language', (code, reason, said) => {
  expect(describeCustomMcpError(sharedTranslator('library'), { code, reason })).toContain(said)
})
