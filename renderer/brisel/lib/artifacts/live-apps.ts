/*
 * Reads answers about live apps into fixed shapes, and derives from them what can be done with an
 * app and what is said of it. Runs go into a map by project and slug; the checks, the open address
 * and the status line look an artifact up there through `runOf`, and finding none is an ordinary
 * case. Shares take a path of their own: normalized first, then turned into labels. Nothing is
 * kept between calls, and the texts come from the translator at each call.
 */
import { asRecord, isRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { sharedTranslator, type Translate } from '../../../lib/i18n'
import { otherActorText } from '../shared-items'
import { parseTime } from '../turn/parse-time'
import { parseWebUrl } from '../web-url'
import { isLiveApp, type ArtifactRecord } from './artifact-kinds'

/** One run of an application that the agent built. Texts are empty where nothing is known. */
export interface LiveAppState {
  readonly projectId: string
  readonly slug: string
  /**
   * Kept as it came: whoever builds an address from it has to check that it is a whole number
   * within range.
   */
  readonly slot: unknown
  readonly launchId: string
  readonly state: 'running' | 'stopped'
  readonly address: string
  readonly stoppedAt: string
  readonly stopReasonText: string
}
/** By `liveAppKey`. */
export type LiveAppStates = ReadonlyMap<string, LiveAppState>

/**
 * A missing part becomes empty, as in "/notes". `liveAppStatesByKey` stores no run without both
 * parts, so such a key finds nothing there.
 */
export const liveAppKey = (projectId?: string | null, slug?: string | null): string =>
  `${projectId ?? ''}/${slug ?? ''}`

/**
 * Where two runs share a project and a slug, the later one in the answer replaces the earlier.
 */
export const liveAppStatesByKey = (answer: unknown): LiveAppStates =>
  new Map(
    recordsOf(answer).flatMap((run) => {
      const text = (name: string) => textOf(run[name])
      const { state, slot } = run
      const [projectId, slug] = [text('projectId'), text('slug')]
      // A run in another state is dropped as if there were none, so its app counts as not running
      // and `canLaunchLiveApp` may offer a launch.
      if (!projectId || !slug || (state !== 'running' && state !== 'stopped')) return []
      const known: LiveAppState = {
        projectId,
        slug,
        slot,
        launchId: text('launchId'),
        state,
        address: text('address'),
        stoppedAt: text('stoppedAt'),
        stopReasonText: text('stopReasonText'),
      }
      // The outer brackets are for `flatMap`, which takes one level away and leaves the pair that
      // the map needs.
      return [[liveAppKey(projectId, slug), known]]
    }),
  )

// --- What can be done with one --------------------------------------------------------------

interface LiveApps {
  /** What the server says of the feature: on is exactly true. */
  readonly liveApps?: unknown
  readonly states?: LiveAppStates
}

const runOf = ({ projectId, slug }: ArtifactRecord, states?: LiveAppStates) =>
  states?.get(liveAppKey(projectId, slug)) ?? null

/**
 * Editing is refused by an exact false alone: an artifact that says nothing of its capabilities
 * can be shared.
 */
export const canShareLiveApp = (artifact: ArtifactRecord, liveApps: unknown): boolean =>
  liveApps === true &&
  isLiveApp(artifact) &&
  Boolean(artifact.slug && artifact.projectId) &&
  artifact.capabilities?.['canEdit'] !== false

/** Shown as a card of a live app, not as a published page. */
export const isUnpublishedLiveApp = (artifact: ArtifactRecord, liveApps: unknown): boolean =>
  liveApps === true && isLiveApp(artifact) && !artifact.publishedUrl

/**
 * A stopped run and no run at all both allow a launch; a run known to be running prevents it.
 */
export const canLaunchLiveApp = (
  artifact: ArtifactRecord,
  { liveApps, states }: LiveApps,
): boolean => canShareLiveApp(artifact, liveApps) && runOf(artifact, states)?.state !== 'running'

/** Where a running one can be opened. Empty where it cannot. */
export const liveAppOpenAddress = (
  artifact: ArtifactRecord,
  { liveApps, states }: LiveApps,
): string => {
  // A published app gets no address here even while it runs.
  const run = isUnpublishedLiveApp(artifact, liveApps) ? runOf(artifact, states) : null
  return run?.state === 'running' ? safeHttpAddress(run.address) : ''
}

export const safeHttpAddress = (address: unknown): string => parseWebUrl(address)?.href ?? ''

/** What the person's agent is told to launch one. */
export const liveAppLaunchPrompt = ({ slug = '' }: ArtifactRecord): string =>
  `Launch the live app \`${slug}\`.`

// --- What is said of one --------------------------------------------------------------------

const texts = (): Translate<'projects'> => sharedTranslator('projects')

/** As "14:05 UTC", with the day before it when that is another one. */
export function formatStoppedAt(time: unknown, now = Date.now()): string {
  const at = parseTime(time)
  // Compared with null because 0 is a time too.
  if (at === null) return ''
  const date = new Date(at)
  const clock = `${date.toISOString().slice(11, 16)} UTC`
  // As "Tue, 03 Feb 2026", in English everywhere.
  const day = date.toUTCString().slice(0, 16)
  // Both days are taken in UTC, like the clock. A stop at 14:05 on 3 February reads "14:05 UTC"
  // until midnight UTC, then "3 Feb 14:05 UTC". The year is not shown.
  if (new Date(now).toUTCString().startsWith(day)) return clock
  return `${date.getUTCDate()} ${day.slice(8, 11)} ${clock}`
}

interface Clock {
  readonly now?: number
}

/**
 * Null means that no run is known, which callers word in their own way. Without `now` the default
 * of `formatStoppedAt` applies, the present time.
 */
export function liveAppStateLine(run: LiveAppState | null, { now }: Clock = {}): string | null {
  if (!run) return null
  const t = texts()
  if (run.state === 'running') {
    const host = parseWebUrl(run.address)?.host
    return host ? t('messages.liveAppState.liveAt', { host }) : t('messages.liveAppState.live')
  }
  const when = formatStoppedAt(run.stoppedAt, now)
  const stopped = when
    ? t('messages.liveAppState.stoppedAt', { when })
    : t('messages.liveAppState.stopped')
  // A reason of blanks counts as none. Otherwise the finished "stopped" phrase is put into a
  // longer sentence together with it.
  const reason = run.stopReasonText.trim()
  return reason
    ? t('messages.liveAppState.stoppedLineReason', { stopped, reason })
    : t('messages.liveAppState.stoppedLine', { stopped })
}

export interface LiveAppStatus {
  readonly state: string | null
  /** From whom it was duplicated. */
  readonly received: string | null
}

/**
 * Null means that the artifact has no live app status at all. Within a status either text can be
 * null by itself: an app that never ran may still have been duplicated from somebody.
 */
export const liveAppStatusInfo = (
  artifact: ArtifactRecord,
  { liveApps, states }: LiveApps,
): LiveAppStatus | null =>
  liveApps === true && isLiveApp(artifact)
    ? { state: liveAppStateLine(runOf(artifact, states)), received: duplicatedFromText(artifact) }
    : null

export interface AppServerNotice {
  readonly address: string
  readonly text: string
  readonly canLaunch: boolean
}

/** What a viewer says instead of showing the app. Null while there is nothing to say. */
export function describeAppServerStatus(
  check: { readonly status: string; readonly state?: LiveAppState | null },
  clock: Clock = {},
): AppServerNotice | null {
  const t = texts()
  const { status, state = null } = check
  // A failed check does not tell whether the app runs, so no launch is offered.
  if (status === 'failed') {
    return { address: '', text: t('messages.liveAppState.checkFailed'), canLaunch: false }
  }
  // Whatever is neither failed nor ready, such as a check under way, gives no notice.
  if (status !== 'ready') return null
  if (state?.state === 'running') {
    // An address that cannot be read as a web address becomes empty, and the text changes with it,
    // so the notice does not speak of an address that it lacks.
    const address = safeHttpAddress(state.address)
    const text = address
      ? t('messages.liveAppState.runsAtOwnAddress')
      : t('messages.liveAppState.runningAskAddress')
    return { address, text, canLaunch: false }
  }
  // With no run known there is no state line, and the general words for "not running" stand in.
  const text = liveAppStateLine(state, clock) ?? t('messages.liveAppState.notRunning')
  return { address: '', text, canLaunch: true }
}

// --- Apps that members let each other duplicate ---------------------------------------------

/** Stands for every member, where a recipient is chosen. */
export const EVERYONE_RECIPIENT = 'everyone'

/** An app that somebody lets this person duplicate. */
export interface SharedLiveApp {
  readonly shareId: string
  readonly slug: string
  readonly name: string
  readonly description: string
  readonly ownerEmail: string
  readonly everyone: boolean
  readonly sharedAt: string
  readonly yourCopy: { readonly projectId: string; readonly slug: string } | null
}

/** To whom this person gave one. */
export interface LiveAppShare {
  readonly shareId: string
  readonly slug: string
  readonly email: string | null
  readonly everyone: boolean
  readonly sharedAt: string
}

/**
 * Shares without an id are left out for both lists below. The id is written again after the spread
 * so that its type is a string and no longer unknown.
 */
const readShares = (answer: unknown): readonly (JsonRecord & { readonly shareId: string })[] =>
  recordsOf(answer).flatMap((share) => {
    const { shareId } = share
    return typeof shareId === 'string' && shareId ? [{ ...share, shareId }] : []
  })

export const normalizeSharedLiveApps = (answer: unknown): readonly SharedLiveApp[] =>
  readShares(answer).map((app) => {
    const slug = textOf(app['slug'])
    const copy = asRecord(app['yourCopy'])
    // The slug alone decides whether there is a copy; its project may be empty.
    const copySlug = textOf(copy['slug'])
    return {
      shareId: app.shareId,
      slug,
      name: textOf(app['name']) || slug,
      description: textOf(app['description']),
      ownerEmail: textOf(app['ownerEmail']),
      everyone: app['everyone'] === true,
      sharedAt: textOf(app['sharedAt']),
      yourCopy: copySlug ? { projectId: textOf(copy['projectId']), slug: copySlug } : null,
    }
  })

/**
 * An empty address becomes null, so that "no address" has one form.
 */
export const normalizeLiveAppShares = (answer: unknown): readonly LiveAppShare[] =>
  readShares(answer).map((share) => ({
    shareId: share.shareId,
    slug: textOf(share['slug']),
    email: textOf(share['email']) || null,
    everyone: share['everyone'] === true,
    sharedAt: textOf(share['sharedAt']),
  }))

/**
 * A missing or blank address gives the general words for another person.
 */
export const liveAppOwnerLabel = (email: unknown): string =>
  textOf(email).trim() || otherActorText()

export const sharedLiveAppLine = ({ ownerEmail, everyone }: SharedLiveApp): string =>
  texts()(`messages.liveAppSharing.${everyone ? 'fromForEveryone' : 'from'}`, {
    owner: liveAppOwnerLabel(ownerEmail),
  })

/**
 * A record without an address still tells that the app was duplicated, with the general words for
 * the owner. Null is for artifacts without such a record.
 */
export const duplicatedFromText = ({ receivedFrom }: ArtifactRecord): string | null =>
  isRecord(receivedFrom)
    ? texts()('messages.liveAppSharing.duplicatedFrom', {
        owner: liveAppOwnerLabel(receivedFrom['email']),
      })
    : null

/**
 * The mark for everyone wins over an address. With neither, the result is empty.
 */
export const liveAppShareWho = ({ everyone, email }: LiveAppShare): string =>
  everyone ? texts()('messages.liveAppSharing.everyoneLabel') : (email ?? '')

/**
 * `normalizeSharedLiveApps` already puts the slug where a name is missing, so the general words
 * serve an app with neither.
 */
export const duplicateTitle = ({ name, slug }: SharedLiveApp): string =>
  texts()('messages.liveAppSharing.duplicateTitle', {
    name: name || slug || texts()('messages.liveAppSharing.thisApp'),
  })

export const duplicateDisclaimer = ({ ownerEmail }: SharedLiveApp): string =>
  texts()('messages.liveAppSharing.duplicateDisclaimer', { owner: liveAppOwnerLabel(ownerEmail) })
