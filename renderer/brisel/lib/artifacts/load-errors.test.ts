/*
 * Checks which text `previewLoadErrorText` chooses for errors with a status, with a message, and
 * with neither.
 */
import { expect, test } from 'vitest'
import { previewLoadErrorText } from './load-errors'

const refused = (status: number, message = '') => Object.assign(new Error(message), { status })

test.each([
  [refused(401, 'x'), 'Your session expired — reload the page and try again.'],
  [refused(403), 'You do not have access to this draft.'],
  [refused(500), 'Could not load this preview (HTTP 500).'],
  [refused(500, 'Broken'), 'Broken (HTTP 500)'],
  [refused(404, 'Could not load file (404)'), 'Could not load file (404)'],
  [new Error('NetworkError when attempting'), 'Could not reach the server'],
  [new Error('Strange'), 'Strange'],
  [new Error(''), 'nothing'],
])('%s', (error, text) => {
  // Looks for a part of the text, so the transport case names just its beginning. The 401 case
  // shows that its own message is ignored.
  expect(previewLoadErrorText(error, 'nothing')).toContain(text)
})
