/** The skills catalogue: loaded once for all that show it, and again after each change. */
import { endAll } from '../../../lib/end-all'
import { useSyncExternalStore } from 'react'
import type { JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { changerOf, createStore } from '../../../lib/store'
import * as api from '../../api/skills'
import type { SkillRecord } from '../../api/skills'
import { onServerBack } from '../store/server'

export type CatalogueStatus = 'idle' | 'loading' | 'loaded' | 'error'

interface Catalogue {
  /**
   * Null until a load has ended; a first load that fails leaves an empty list.
   */
  readonly skills: readonly SkillRecord[] | null
  readonly labels: ReadonlySet<string>
  readonly status: CatalogueStatus
  readonly canShare: boolean
}

/**
 * A failure still carries the skills known before it, or none.
 */
export type CatalogueLoad =
  | { readonly ok: true; readonly skills: readonly SkillRecord[] }
  | { readonly ok: false; readonly skills: readonly SkillRecord[]; readonly error: unknown }

const catalogue = createStore<Catalogue>({
  skills: null,
  labels: new Set(),
  status: 'idle',
  canShare: false,
})
/**
 * Set by `loadSkillCatalogue` and cleared by `load` itself, whichever way it ends.
 */
let inFlight: Promise<CatalogueLoad> | null = null

const change = changerOf(catalogue)

function keep(skills: readonly SkillRecord[], more: Partial<Catalogue> = {}): void {
  const labels = new Set(skills.map(({ label }) => label).filter((label) => label !== ''))
  const { labels: before } = catalogue.get()
  // The same labels stay the same set, so that no answer is read again for nothing.
  const isSame = labels.size === before.size && [...labels].every((label) => before.has(label))
  change({ skills, labels: isSame ? before : labels, ...more })
}

/**
 * Turns a failure into a result with `ok: false`, so those who wait for it need not catch.
 */
async function load(): Promise<CatalogueLoad> {
  change({ status: 'loading' })
  try {
    const { skills, canShare } = await api.fetchSkills()
    // An answer without a list counts as a failure, so it cannot wipe out the skills already
    // known.
    if (!skills) {
      throw new Error(sharedTranslator('projects')('messages.skillsStore.catalogueInvalid'))
    }
    keep(skills, { status: 'loaded', canShare })
    return { ok: true, skills }
  } catch (error) {
    const skills = catalogue.get().skills ?? []
    change({ skills, status: 'error' })
    return { ok: false, skills, error }
  } finally {
    inFlight = null
  }
}

/** Joins a load under way; `afterCurrent` waits for it and starts another, after a change. */
export async function loadSkillCatalogue({
  afterCurrent = false,
}: { readonly afterCurrent?: boolean } = {}): Promise<CatalogueLoad> {
  if (inFlight && !afterCurrent) return inFlight
  // A loop, since several changes may wait for the same load. When it ends, the first waiter
  // starts another, and the second finds that one under way and waits again. So loads do not
  // overlap, and each change gets one that began after it.
  while (inFlight) await inFlight
  inFlight = load()
  return inFlight
}

/**
 * A failed load counts as missing, so the next one to look, or the server's return, tries again. A
 * loaded catalogue is left alone.
 */
const isMissing = (): boolean =>
  inFlight === null && ['idle', 'error'].includes(catalogue.get().status)

/** Whoever looks at the catalogue first has it loaded. */
function subscribe(changed: () => void): () => void {
  const loadMissing = () => {
    if (isMissing()) void loadSkillCatalogue()
  }
  // Put off until the subscription below stands, as a load changes the store at once. Of several
  // subscribers that mount together, the first starts the load and the others find it in flight.
  queueMicrotask(loadMissing)
  return endAll([catalogue.subscribe(changed), onServerBack(loadMissing)])
}

/**
 * One shared list, so that its identity does not change from render to render while nothing is
 * loaded.
 */
const NO_SKILLS: readonly SkillRecord[] = []
const reload = (): Promise<CatalogueLoad> => loadSkillCatalogue()

export function useSkillCatalogue() {
  const { skills, status, canShare } = useSyncExternalStore(subscribe, catalogue.get)
  return { skills: skills ?? NO_SKILLS, catalogueStatus: status, reload, canShare }
}

/**
 * Since `keep` holds on to an equal set, this renders again only when the labels differ.
 */
export const useSkillLabels = (): ReadonlySet<string> =>
  useSyncExternalStore(subscribe, () => catalogue.get().labels)

/**
 * Does nothing before there is a list. It goes through `keep`, so the labels follow a patched one.
 */
function patchSkills(matches: (skill: SkillRecord) => boolean, part: Partial<SkillRecord>): void {
  const { skills } = catalogue.get()
  if (skills) keep(skills.map((skill) => (matches(skill) ? { ...skill, ...part } : skill)))
}

const isKnownAs =
  (name: string) =>
  ({ label, slug, id }: SkillRecord): boolean =>
    [label, slug, id].includes(name)

/** The change stands even where the list cannot be read again: it shows at the next load. */
const reloadAfterChange = (): Promise<CatalogueLoad> => loadSkillCatalogue({ afterCurrent: true })

/**
 * If saving fails, the error goes to the caller and nothing is reloaded. A reload that fails does
 * not hide that the skill was saved.
 */
export async function saveSkillAndRefresh(
  skill: JsonRecord,
  existing = false,
): Promise<SkillRecord> {
  const saved = await api.saveSkill(skill, existing)
  await reloadAfterChange()
  return saved
}

export async function deleteSkillAndRefresh(name: string): Promise<unknown> {
  const answer = await api.deleteSkill(name)
  await reloadAfterChange()
  return answer
}

export async function shareSkillAndRefresh(name: string, shared: boolean): Promise<unknown> {
  const answer = await api.setSkillSharing(name, shared)
  const { ok } = await reloadAfterChange()
  // A list that was read again already has the change; only without one is it entered by hand.
  if (!ok) patchSkills(({ label }) => label === name, { shared })
  return answer
}

export async function setSkillAccessAndRefresh(name: string, access: JsonRecord) {
  const answer = await api.setSkillAccess(name, access)
  // Patched before the reload, so it shows at once and outlasts a reload that fails. Fields that
  // the answer lacks stay as they were.
  patchSkills(isKnownAs(name), {
    ...(answer.access && { access: answer.access }),
    ...(typeof answer.section === 'string' && { section: answer.section }),
  })
  await reloadAfterChange()
  return answer
}

let lastChange = 0
/** The latest change of each skill that took effect: an older answer must not undo it. */
const applied = new Map<string, number>()

export async function enableSkillForMeAndRefresh(name: string, enabled: boolean): Promise<unknown> {
  // Numbered before the request goes out, so the order is that of asking, not of answering.
  lastChange += 1
  const change = lastChange
  const answer = await api.setSkillEnabledForMe(name, enabled)
  // Say change 1 switches a skill on and change 2 switches it off, and 2 is answered first:
  // `applied` then holds 2, and the late answer to 1 is not entered. A change that fails never
  // gets here, so it does not block an older one.
  if (change > (applied.get(name) ?? 0)) {
    applied.set(name, change)
    // What the server says it has set goes before what was asked for.
    const told = (answer as { readonly enabledForMe?: unknown } | null)?.enabledForMe
    patchSkills(isKnownAs(name), { enabledForMe: typeof told === 'boolean' ? told : enabled })
  }
  await reloadAfterChange()
  return answer
}
