/** The small apps that the agent runs for this person, and those of others that they may duplicate. */
import { endAll } from '../../../lib/end-all'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore } from '../../../lib/store'
import { refusalStatus } from '../../api/core'
import { duplicateLiveApp, fetchMyLiveApps, fetchSharedLiveApps } from '../../api/live-apps'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import type { LiveAppStates, SharedLiveApp } from '../../lib/artifacts/live-apps'
import { artifacts, changeArtifacts } from './artifacts'

const LOOK_AGAIN_MS = 60_000

export const myLiveApps = createStore<LiveAppStates>(new Map())

interface SharedLiveApps {
  readonly apps: readonly SharedLiveApp[]
  /** Only while nothing is known. What was read once stays. */
  readonly isFailed: boolean
}
const NONE: SharedLiveApps = { apps: [], isFailed: false }
export const sharedLiveApps = createStore(NONE)

/** Answers whether it is worth to ask again. */
async function readShared(): Promise<boolean> {
  try {
    sharedLiveApps.set({ apps: await fetchSharedLiveApps(), isFailed: false })
    return true
  } catch (error) {
    const isNotOffered = [401, 404].includes(refusalStatus(error))
    if (isNotOffered) sharedLiveApps.set(NONE)
    else if (sharedLiveApps.get() === NONE) sharedLiveApps.set({ apps: [], isFailed: true })
    return !isNotOffered
  }
}

export const reloadLiveApps = async (): Promise<void> => myLiveApps.set(await fetchMyLiveApps())

/** Answers whether it is worth to ask again. */
async function readMine(): Promise<boolean> {
  try {
    await reloadLiveApps()
    return true
  } catch (error) {
    const status = refusalStatus(error)
    if (status === 404) myLiveApps.set(new Map())
    return status !== 401 && status !== 404
  }
}

/** Looks at them now, each minute and when artifacts change, until the returned function is called. */
export function watchLiveApps(): () => void {
  return endAll([
    repeat(readShared),
    repeat(readMine, (look) => artifacts.subscribe(() => void look())),
  ])
}

/** Asks until it is not worth it any more. */
function repeat(
  read: () => Promise<boolean>,
  alsoWhen: (look: () => Promise<void>) => () => void = () => () => {},
): () => void {
  const look = async () => {
    if (!(await read())) end()
  }
  const timer = setInterval(() => void look(), LOOK_AGAIN_MS)
  const endOther = alsoWhen(look)
  const end = () => {
    clearInterval(timer)
    endOther()
  }
  void look()
  return end
}

/** Call it only after the person read what the copy may do. */
export async function duplicateSharedApp(
  { shareId }: SharedLiveApp,
  projectId: string,
): Promise<ArtifactRecord> {
  try {
    const copy = await duplicateLiveApp(shareId, projectId)
    changeArtifacts((all) => [copy, ...all.filter(({ path }) => path !== copy.path)])
    return copy
  } catch (error) {
    // Without an answer there are no words but the browser's own.
    const said = refusalStatus(error) > 0 ? messageOf(error) : ''
    const message = said || sharedTranslator('shell')('rail.shared.duplicateFailed')
    throw new Error(message, { cause: error })
  } finally {
    await readShared()
  }
}
