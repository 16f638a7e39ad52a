/** The gallery of examples beside the home screen: what it holds, and when it opens by itself. */
import { BUILD_HOSTED_DOMAIN } from '../../../shared/build-channel.gen'
import { isRecord } from '../../../shared/json'
import { CONSOLE_URL, HOSTED_API_URL } from '../../lib/hosted/hosted-links'
import { hasComposerDrafts } from '../../lib/drafts/composer-drafts'
import { endAll } from '../../lib/end-all'
import { readStored, readStoredJson, writeStored } from '../../lib/storage'
import { changerOf, createStore } from '../../lib/store'
import { getConsoleOrigin, host } from '../../platform/host'
import {
  trackHomeGalleryClosed,
  trackHomeGalleryExampleStarted,
  trackHomeGalleryShown,
  trackHomeGalleryUnavailable,
} from '../lib/analytics/tasks'
import {
  fetchGalleryManifest,
  manifestUrl,
  parseGalleryManifest,
  type GalleryEntry,
  type GalleryFailure,
  type GalleryManifest,
} from '../lib/gallery/manifest'
import { FIRST_PLACE, type GalleryPlace } from '../lib/gallery/search'
import { homeRequest } from './home-request'
import { tasks, tasksStatus } from './store/tasks'

const SETTLED_KEY = 'vekko.gallery.settled'
const KEPT_KEY = 'vekko.gallery.manifest'
const PREVIEW_KEY = 'vekko.gallery.firstRunPreview'

interface Gallery {
  readonly isOpen: boolean
  /** It opened by itself, for somebody new. */
  readonly isWelcome: boolean
  /** The last one that could be had. */
  readonly manifest: GalleryManifest | null
  readonly failure: GalleryFailure | null
  readonly isLoading: boolean
  /** Grows with each wish to search. */
  readonly searches: number
}

const surface = host.isWeb ? 'web' : 'desktop'
export const isGalleryOffered = !host.isMobileShell && host.offers.account

const consoleUrl = (): string => getConsoleOrigin() ?? CONSOLE_URL

/** Without a network there is still what was there the last time. */
function keptManifest(): GalleryManifest | null {
  const kept = readStoredJson(KEPT_KEY)
  const url = manifestUrl(consoleUrl())
  return isRecord(kept) && kept['url'] === url
    ? parseGalleryManifest(kept['body'], url, surface)
    : null
}

export const gallery = createStore<Gallery>({
  isOpen: false,
  isWelcome: false,
  manifest: null,
  failure: null,
  isLoading: false,
  searches: 0,
})
export const galleryPlace = createStore<GalleryPlace>(FIRST_PLACE)

const change = changerOf(gallery)

let isWanted = false

export async function loadGallery(): Promise<void> {
  if (gallery.get().isLoading) return
  change({ isLoading: true, failure: null, manifest: gallery.get().manifest ?? keptManifest() })
  const url = consoleUrl()
  const answer = await fetchGalleryManifest(url, fetch, { surface })
  if ('failure' in answer) {
    if (isWanted) trackHomeGalleryUnavailable(answer.failure)
    return change({ isLoading: false, failure: answer.failure })
  }
  writeStored(KEPT_KEY, JSON.stringify({ url: manifestUrl(url), body: answer.body }))
  change({ isLoading: false, manifest: answer.manifest })
}

export function showGallery(how: 'button' | 'checklist'): void {
  const { isOpen, failure, searches } = gallery.get()
  change({ searches: searches + 1 })
  if (isOpen) return
  isWanted = true
  change({ isOpen: true, isWelcome: false })
  trackHomeGalleryShown(how)
  if (failure) void loadGallery()
}

type Closing = 'escape' | 'button' | 'started' | 'own_work' | 'own_task'

export function hideGallery(how: Closing): void {
  if (!gallery.get().isOpen) return
  change({ isOpen: false, isWelcome: false })
  writeStored(SETTLED_KEY, '1')
  trackHomeGalleryClosed(how)
}

/** Begins a task with an example's message. */
export function startExample({ id, title, mode, sample }: GalleryEntry, send: boolean): void {
  trackHomeGalleryExampleStarted(id, send)
  homeRequest.set({ kind: 'example', id, title, mode, sample, send })
  hideGallery('started')
}

export function startOwnWork(): void {
  hideGallery('own_work')
  homeRequest.set({ kind: 'own-work' })
}

// --- Opening by itself ----------------------------------------------------------------------

/** People who look after the first run can see it again, outside production. */
function takePreview(): boolean {
  const isProduction = HOSTED_API_URL === `https://api.${BUILD_HOSTED_DOMAIN}`
  const isAsked = new URLSearchParams(globalThis.location.search).get('gallery') === 'first-run'
  if (isAsked && !isProduction) writeStored(PREVIEW_KEY, '1', 'sessionStorage')
  return (isAsked && !isProduction) || readStored(PREVIEW_KEY, 'sessionStorage') === '1'
}

let isDecided = false

/** Whoever is new here sees what others began with, unless they are already writing. */
function decide(): void {
  const { manifest, failure, isLoading } = gallery.get()
  if (isDecided || isLoading || (!manifest && !failure) || tasksStatus.get() !== 'ready') return
  isDecided = true
  const isPreview = takePreview()
  const isNew = tasks.get().length === 0 && readStored(SETTLED_KEY) !== '1'
  if (!manifest || !(isPreview || (isNew && !hasComposerDrafts()))) return
  writeStored(PREVIEW_KEY, '', 'sessionStorage')
  change({ isOpen: true, isWelcome: true })
  trackHomeGalleryShown(isPreview ? 'preview' : 'auto')
}

/** Begins when the home screen is shown. Gives back how to end it. */
export function watchGallery(): () => void {
  if (!isGalleryOffered) return () => undefined
  isWanted ||= tasks.get().length === 0 && readStored(SETTLED_KEY) !== '1'
  if (!gallery.get().manifest && !gallery.get().failure) void loadGallery()
  let count = tasks.get().length
  const onTasks = () => {
    const before = count
    count = tasks.get().length
    // A task that was begun elsewhere: the person has found their way.
    if (count > before && isDecided) hideGallery('own_task')
    decide()
  }
  const endings = [
    gallery.subscribe(decide),
    tasksStatus.subscribe(decide),
    tasks.subscribe(onTasks),
  ]
  decide()
  return endAll(endings)
}
