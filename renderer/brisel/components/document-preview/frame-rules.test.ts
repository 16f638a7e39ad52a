/*
 * Checks the pure rules around a preview frame: which messages are heard, when a frame counts as
 * ready, what its document may contain and how a file's type is told from its name. The message
 * and file type cases are tables, so a new rule usually needs just a new row. One random token is
 * shared by the tests, and a fresh one serves as the wrong token.
 */
import { expect, test } from 'vitest'
import { buildPreviewSrcdoc, newPreviewToken, previewFramePolicy } from './frame-document'
import { isReadyMessage, parseFrameMessage } from './frame-messages'
import { documentPreviewType } from './preview-type'

/**
 * Has the shape of a base64 sha256, 43 characters and one equals sign, which is all that the
 * policy builder looks at.
 */
const digest = `${'A'.repeat(43)}=`
const token = newPreviewToken()
const rendered = (summary: object) => ({ type: 'rendered', summary })
const sheet = { type: 'xlsx', units: 3, truncated: false }

// Each row pairs a message without its token with what the parser should make of it. The refused
// rows sit just past a rule: 257 characters where 256 are allowed, 2.5 units where whole ones are
// needed, or a limit that does not go with its code.
test.each([
  [{ type: 'progress', done: 0, total: null }, { type: 'progress' }],
  [{ type: 'progress', done: -1, total: null }, null],
  [{ type: 'progress', done: 1, total: '2' }, null],
  [rendered(sheet), rendered(sheet)],
  [rendered({ ...sheet, units: 2.5 }), null],
  [rendered({ ...sheet, type: 'doc' }), null],
  [{ type: 'asset-request', requestId: 1, name: 'x'.repeat(257) }, null],
  [{ type: 'draw', id: 1, state: 'started' }, null],
  [{ type: 'error', code: 'timeout' }, null],
  [{ type: 'error', code: 'too-large' }, null],
  [{ type: 'error', code: 'too-large', limit: 'maxBytes' }, null],
  [{ type: 'error', code: 'parse-failed', limit: 'maxZipEntries' }, null],
  [{ type: 'error', code: 'constructor' }, null],
  [
    { type: 'error', code: 'zip-limit', limit: 'maxZipEntries', detail: 'x'.repeat(500) },
    {
      type: 'error',
      failure: { code: 'zip-limit', limit: 'maxZipEntries', detail: 'x'.repeat(200) },
    },
  ],
  [{ type: 'open', url: 'https://example.com' }, null],
])('%j is heard as %j', (message, heard) => {
  expect(parseFrameMessage({ ...message, token }, token)).toEqual(heard)
  // The same message under another token must be dropped, even in the rows that are otherwise
  // valid.
  expect(parseFrameMessage({ ...message, token: newPreviewToken() }, token)).toBeNull()
})

test('a frame is ready when it says so with its own name and token', () => {
  const ready = { source: 'brisel-document-preview', type: 'ready', token }
  expect(isReadyMessage({ ...ready, more: 1 }, token)).toBe(true)
  expect(isReadyMessage({ ...ready, source: 'vekko-preview' }, token)).toBe(false)
  expect(isReadyMessage({ ...ready, token: newPreviewToken() }, token)).toBe(false)
})

test('a document holds its policy, its token and the one script', () => {
  const policy = previewFramePolicy(digest)
  // Overrides are spread last, so each case spoils one field of an otherwise valid document.
  const build = (more: object) =>
    buildPreviewSrcdoc({ policy, token, scriptText: 'go()', scriptSha256: digest, ...more })
  expect(build({})).toMatch(
    /^<meta http-equiv="Content-Security-Policy" .*<script>go\(\)<\/script>$/,
  )
  // Length alone is not enough: 44 characters without the closing equals sign are refused.
  expect(() => previewFramePolicy('A'.repeat(44))).toThrow('base64 sha256')
  expect(() => build({ policy: `${policy}; worker-src *` })).toThrow('only the frame policy')
  // Only lowercase hex is a token, so a capital F in front fails whatever digit it replaces.
  expect(() => build({ token: token.replace(/^./, 'F') })).toThrow('128-bit hex token')
  for (const scriptText of ['"</SCRIPT>"', '"<script"', '\0', 'a\rb']) {
    expect(() => build({ scriptText })).toThrow('without script tags, NUL or CR')
  }
})

// The extension field is enough by itself, and case does not matter. Of the paths, the canonical
// one goes before the plain one, hence xlsx and not null in the third row. In the last row the dot
// belongs to a folder, so the file has no ending.
test.each([
  [{ ext: '.PDF' }, 'pdf'],
  [{ path: '/a/Report.DocX' }, 'docx'],
  [{ canonicalPath: '/a/b.xlsx', path: '/a/b.txt' }, 'xlsx'],
  [{ path: '/a/old.doc' }, null],
  [{ path: '/a.pdf/readme' }, null],
])('%j is previewed as %s', (file, type) => {
  expect(documentPreviewType(file)).toBe(type)
})
