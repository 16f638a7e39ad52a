/*
 * Checks the chat's small rules on fixed inputs, without rendering anything: card buttons, output
 * paths, durations, half-written marks, the failure report and the offer of an artifact card.
 * Where a rule has many cases they stand in a table, one row per case. Order counts in the last
 * test, which reads the same offer before and after it turns live apps on.
 */
import { expect, test } from 'vitest'
import { artifactCardFromStep, cardOffer, type CardPlace } from './artifact/artifact-card'
import { setLiveAppsEnabled } from '../../lib/feature-flags'
import { toCardActions } from './card-actions'
import { diagnosticsText, versionDiagnosticsRows } from './diagnostics'
import { classifyOutputPath } from './artifact/output-paths'
import { formatDurationMs, formatStepDuration } from '../scratchpad/durations'
import { closeOpenCodeFence } from './steps/open-code-fence'

test('of several buttons the marked one is the way on', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((label) => ({ label }))
  const marked = { label: 'b', primary: true }
  expect(toCardActions([])).toBeUndefined()
  expect(toCardActions([{ label: 'a' }])).toMatchObject({ primary: { label: 'a' } })
  // Of several buttons with none marked, no one is guessed to be primary. The flatMap only drops
  // the undefined that the types allow for a destructured element.
  expect(toCardActions([a, b, c].flatMap((one) => one ?? []))?.primary).toBeUndefined()
  // The marked button leads although it stands second; the first of the others comes next, the
  // rest overflow, and `busy` turns into `disabled`.
  expect(toCardActions([{ label: 'a' }, marked, { label: 'c', busy: true }])).toMatchObject({
    primary: { label: 'b' },
    secondary: { label: 'a' },
    overflow: [{ label: 'c', disabled: true }],
  })
})

// Columns are path, project folder, canonical path and display path. A folder written without its
// dot is still found as `.vekko`, and a Windows folder gives backslashes in the canonical path
// only.
test.each([
  ['', '/p', '', ''],
  ['.vekko/output/report.pdf', '/p', '/p/.vekko/output/report.pdf', 'report.pdf'],
  ['./vekko/output/a/b.md', '/p', '/p/.vekko/output/a/b.md', 'a/b.md'],
  ['vekko/output/a/b.md', 'C:\\work', 'C:\\work\\.vekko\\output\\a\\b.md', 'a/b.md'],
  ['../x.txt', '/p', '', '../x.txt'],
  ['out/x.txt', '', '', 'out/x.txt'],
  ['/p/.vekko/artifacts/site/page.md', '/p', '/p/.vekko/artifacts/site/page.md', 'site/page.md'],
])('the path "%s" in "%s"', (path, folder, canonicalPath, displayPath) => {
  const place = classifyOutputPath(path, folder)
  expect(place).toMatchObject({ canonicalPath, displayPath })
  // A reason is given exactly where there is no canonical path, the empty path included.
  expect(place.actionDisabledReason === '').toBe(canonicalPath !== '')
})

// The step format drops what is left of a second (1500 gives 1s), the other keeps it (1.5s). From
// a minute on these cases agree.
test.each([
  [59_900, '59s', '59.9s'],
  [61_000, '1m 1s', '1m 1s'],
  [1500, '1s', '1.5s'],
  [999, '0s', '999ms'],
  [3_720_000, '1h 2m', '1h 2m'],
  [-1, null, null],
])('%i ms', (ms, whole, fine) => {
  expect([formatStepDuration(ms), formatDurationMs(ms)]).toEqual([whole, fine])
})

// A mark with text after it is closed, one with nothing after it is taken away. Marks inside a
// finished fence do not count, as the last row shows.
test.each([
  ['Run\n```python\nx = 1', 'Run\n```python\nx = 1\n```'],
  ['call `foo', 'call `foo`'],
  ['call `', 'call'],
  ['this is **bold', 'this is **bold**'],
  ['this is **', 'this is'],
  ['a star *', 'a star '],
  ['```\n` **\n```\nfine', '```\n` **\n```\nfine'],
])('half a mark never shows: %j', (text, closed) => {
  expect(closeOpenCodeFence(text)).toBe(closed)
})

test('a report holds the end of the log, and no secret', () => {
  const log = Array.from({ length: 500 }, (_, line) => `line ${line}`)
  const rows = versionDiagnosticsRows({
    info: { app: '2.26', source: 'ota', ui: '9' },
    server: '1',
  })
  const text = diagnosticsText({
    rows,
    requestId: 'req_1',
    code: null,
    log: [...log, 'Authorization: Bearer abcdefgh12345678'].join('\n'),
  })
  expect(text).toContain(
    'UI: 9 (OTA)\nServer: 1\nAgent: —\nReference: req_1\nError code: —\nNote: ',
  )
  expect(text).toContain('line 499')
  expect(text).not.toMatch(/line 300\b|abcdefgh/)
})

test('what a click on an artifact does depends on where the app runs', () => {
  // Starts from a person on the desktop who can preview; `place` and `more` change just what a
  // case is about.
  const offer = (path: string, place: Partial<CardPlace>, more = {}) => {
    const data = { title: 'T', file_path: path, path, action: '', ...more }
    const step = { badge: 'Artifact', label: '', data } as never
    return cardOffer(artifactCardFromStep(step, '/p'), {
      isOrganization: false,
      isDesktop: true,
      canPreview: true,
      ...place,
    })
  }
  const page = 'site/index.html'
  expect([
    offer(page, {}).mode,
    offer(page, { canPreview: false }).mode,
    offer('a.zip', {}).mode,
    offer('a.zip', { isDesktop: false }, { serveUrl: '/s' }).mode,
    offer('a.zip', { isDesktop: false }).mode,
    offer(page, { isOrganization: true }, { publishedUrl: 'https://x.example' }).mode,
  ]).toEqual(['preview', 'os', 'os', 'download', null, 'published'])
  const app = { type: 'fullstack-stateless-app' }
  // For an organization the same app has no offer until live apps are on.
  expect(offer(page, { isOrganization: true }, app).mode).toBe(null)
  setLiveAppsEnabled(true)
  expect(offer(page, { isOrganization: true }, app).mode).toBe('preview')
  expect(offer('../out.html', {})).toMatchObject({ isActionable: false, canShowInFolder: false })
})
