/*
 * Checks the rules around artifacts with small made-up records: which kind each one is, how its id
 * is normalised, what state a live app is in, and what a shared item permits. The live app cases
 * turn a list of runs into a map first and then ask for the text, the address or the permission
 * that follows from it. The current time is passed in, so the expected dates stay fixed.
 */
import { describe, expect, test } from 'vitest'
import * as artifactKinds from './artifact-kinds'
import { artifactKeyFromUuid, artifactUuid, normalizeUuid } from './artifact-keys'
import {
  canLaunchLiveApp,
  canShareLiveApp,
  describeAppServerStatus,
  duplicatedFromText,
  liveAppOpenAddress,
  liveAppStateLine,
  liveAppStatesByKey,
} from './live-apps'
import { attributionOf, hasCapability } from '../shared-items'

const kinds = { ...artifactKinds }

/**
 * Keeps the names of exports that take an artifact and answer true or false. Lists and functions
 * that return text become `never`, so the table cannot name them.
 */
type Predicate = {
  [Name in keyof typeof kinds]: (typeof kinds)[Name] extends (
    artifact: artifactKinds.ArtifactRecord,
  ) => boolean
    ? Name
    : never
}[keyof typeof kinds]

/**
 * The draft address and `.html` would make this a previewable draft if it were not for its type.
 */
const liveApp = {
  type: 'fullstack-stateful-app',
  slug: 'shop',
  projectId: 'p',
  draftUrl: '/d',
  ext: '.html',
}

// A row checks only the tests it names.
test.each<[artifactKinds.ArtifactRecord | null, Partial<Record<Predicate, boolean>>]>([
  [{ ext: '.PNG' }, { isImageArtifact: true, isInlinePreviewable: true, isPublishableFile: false }],
  [{ path: '/a/LOGO.SVG' }, { isImageArtifact: true, isWebOpenable: true }],
  [{ path: '/a/b.htm' }, { isHtmlArtifact: false, isPageOrTextArtifact: false }],
  [
    { ext: '.md', draftUrl: '/d' },
    { isTextFile: true, isDocumentFile: false, canPreviewDraft: true },
  ],
  [
    { ext: '.docx', draftUrl: '/d' },
    { hasDraft: true, canPreviewDraft: false, canDownload: true },
  ],
  [liveApp, { isLiveApp: true, hasDraft: false, canPreviewDraft: false, canDownload: false }],
  [{ metadata: { display: ' Widget ' } }, { isWidgetArtifact: true, isEmbeddedArtifact: true }],
  [{ display: 'inline' }, { isWidgetArtifact: false, isEmbeddedArtifact: true }],
  [null, { isHtmlArtifact: false, isLiveApp: false, canDownload: false, isWidgetArtifact: false }],
])('%j', (artifact, expected) => {
  for (const [name, value] of Object.entries(expected)) {
    // The name is compared along with the answer, so that a failure shows which test was wrong.
    expect([name, kinds[name as Predicate](artifact)]).toEqual([name, value])
  }
})

test('an id is the same in every form, and nothing else is one', () => {
  const dashed = '0f8fad5b-d9cb-469f-a165-70867728950e'
  const bare = dashed.replaceAll('-', '')
  expect([dashed.toUpperCase(), bare].map(artifactKeyFromUuid)).toEqual([
    `artifact/${dashed}`,
    `artifact/${dashed}`,
  ])
  // `shop` is no UUID, so `stableId` is used.
  expect(artifactUuid({ id: 'shop', stableId: dashed })).toBe(bare)
  // Braces, a doubled dash, 31 digits, null, and a line break at the end, which `$` does not let
  // pass without the `m` flag.
  const others = [`{${dashed}}`, dashed.replace('-', '--'), bare.slice(1), null, `${dashed}\n`]
  expect(others.map(normalizeUuid)).toEqual(['', '', '', '', ''])
})

describe('a live app', () => {
  const run = { projectId: 'p', slug: 'shop' }
  const states = (more: object) => liveAppStatesByKey([{ ...run, ...more }])
  // Months count from zero, so this is 4 February 2026, 09:00 UTC. A stop on that day is shown by
  // its time alone, one on the day before with its date.
  const now = Date.UTC(2026, 1, 4, 9)

  test('has the last run that the server tells of', () => {
    const told = [
      { ...run, state: 'running', address: 'http://a' },
      { ...run, state: 'stopped' },
      { ...run, slug: 'new', state: 'starting' },
      'nonsense',
    ]
    // The later run of `shop` replaces the earlier one whole, so its address is gone too. The app
    // that is still starting and the text that is no record leave no entry.
    expect([...liveAppStatesByKey(told).values()]).toMatchObject([
      { state: 'stopped', address: '' },
    ])
    expect(liveAppStatesByKey({ runs: told }).size).toBe(0)
  })

  // An address that is not a web address is left out of the line, and so is a time that cannot be
  // read.
  test.each([
    [{ state: 'running', address: 'http://127.0.0.1:81/x' }, 'Live at 127.0.0.1:81'],
    [{ state: 'running', address: 'javascript:alert(1)' }, 'Live'],
    [
      { state: 'stopped', stoppedAt: '2026-02-04T14:05:00Z' },
      'Stopped 14:05 UTC. Ask your agent to relaunch it.',
    ],
    [
      { state: 'stopped', stoppedAt: '2026-02-03T14:05:00Z', stopReasonText: ' crashed ' },
      'Stopped 3 Feb 14:05 UTC, crashed. Ask your agent to relaunch it.',
    ],
    [{ state: 'stopped', stoppedAt: 'yesterday' }, 'Stopped. Ask your agent to relaunch it.'],
  ])('%j reads "%s"', (state, line) => {
    expect(liveAppStateLine(states(state).get('p/shop') ?? null, { now })).toBe(line)
  })

  test('is opened, launched and shared only where that can work', () => {
    const running = states({ state: 'running', address: 'https://shop.test' })
    const unsafe = states({ state: 'running', address: 'file:///etc/passwd' })
    expect(liveAppOpenAddress(liveApp, { liveApps: true, states: running })).toBe(
      'https://shop.test/',
    )
    // A `file:` address gives nothing to open, although the app counts as running.
    expect(liveAppOpenAddress(liveApp, { liveApps: true, states: unsafe })).toBe('')
    expect(canLaunchLiveApp(liveApp, { liveApps: true, states: running })).toBe(false)
    // Without known states a launch is offered; a running app, as above, is not launched again.
    expect(canLaunchLiveApp(liveApp, { liveApps: true })).toBe(true)
    // Only a real true allows sharing, not the text `true`.
    expect(canShareLiveApp(liveApp, 'true')).toBe(false)
    expect(canShareLiveApp({ ...liveApp, capabilities: { canEdit: false } }, true)).toBe(false)
    const notice = describeAppServerStatus({ status: 'ready', state: unsafe.get('p/shop') })
    expect(notice).toMatchObject({ address: '', canLaunch: false })
    expect(describeAppServerStatus({ status: 'ready' })).toMatchObject({ canLaunch: true })
    expect(describeAppServerStatus({ status: 'loading' })).toBeNull()
    expect(duplicatedFromText({ receivedFrom: { email: ' ' } })).toBe(
      'Duplicated from Another member',
    )
  })
})

test('what a shared item does not say is allowed on the desktop alone', () => {
  const item = { capabilities: { canEdit: false, canRun: 'yes' } }
  // Web comes first in each pair. A plain false is refused on both; `yes` is no boolean and counts
  // as unsaid, so it gives false on the web and true on the desktop.
  const ask = (name: string) => [true, false].map((isWeb) => hasCapability(item, name, isWeb))
  expect([ask('canEdit'), ask('canRun')]).toEqual([
    [false, false],
    [false, true],
  ])
  // Both spellings of the keys are read. A user without a name becomes `Another member`, and plain
  // text is taken as the name.
  const attribution = { created_by: { user_id: 'u' }, lastModifiedBy: 'Mira' }
  expect(attributionOf({ attribution })).toEqual({
    createdBy: 'Another member',
    lastModifiedBy: 'Mira',
    lastModifiedAt: null,
  })
  expect(attributionOf({ attribution: {} })).toBeNull()
})
