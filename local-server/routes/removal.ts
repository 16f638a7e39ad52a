import { textsOf } from '../../shared/json'
import { removeFolders } from '../../node/files'
import type { Reply } from '../../node/http/replies'
import { closeTaskBrowser } from '../agent/browser/task-browser'
import type { Turns } from '../agent/turns'
import type { Documents } from '../documents/documents'
import type { Asking } from '../publishing/hosted-pages'
import { type Sharing, takeDownFirst } from '../publishing/take-down'
import type { Artifact } from '../store/artifacts'
import { isOwn, isSwitchedOn, switchForMe } from '../store/skills'
import type { Stores } from '../stores'

/** Deletes for good what people delete, with all that is kept about it. */
export interface Removal {
  /** Answers why it stays, or null. */
  readonly artifact: (call: Asking, artifact: Artifact) => Promise<Reply | null>
  /** The same for whole projects: either all of them go, or none. */
  readonly projects: (call: Asking, ids: readonly string[]) => Promise<Reply | null>
}

/** Deletes a task with what was attached to it. What it made stays in its project. */
export async function removeTask(stores: Stores, turns: Turns, id: string): Promise<boolean> {
  const isRemoved = await stores.conversations.remove(id, async () => {
    await turns.stop(id)
    // Where a program has one of them open, this can fail, and is to be tried again.
    await stores.attachments.removeAll(id)
  })
  if (!isRemoved) return false
  await stores.pins.remove((pin) => pin.item_id === id)
  void closeTaskBrowser(stores.browserBridge, id)
  return true
}

/** They keep the projects' names: a skill without any counts for all. */
async function switchOffSkillsOf({ skills, projects }: Stores, ids: readonly string[]) {
  const areGone = new Map(projects.all().map(({ id, name }) => [name, ids.includes(id)]))
  for (const skill of skills.all().filter((one) => isOwn(one) && isSwitchedOn(one))) {
    const fates = textsOf(skill.projects).map((name) => areGone.get(name))
    if (fates.includes(true) && !fates.includes(false)) await switchForMe(skills, skill, false)
  }
}

export function openRemoval(sharing: Sharing, turns: Turns, documents: Documents): Removal {
  const { stores, comments, hosted } = sharing
  const { artifacts, conversations, projects, schedules } = stores

  const takeAllDown = async (call: Asking, gone: readonly Artifact[]) => {
    for (const artifact of gone) {
      const refusal = await takeDownFirst(sharing, call, artifact)
      if (refusal) return refusal
    }
    return null
  }

  /** What was said about them, asked for beside them, and written in them earlier. */
  const forget = async (gone: readonly Artifact[]) => {
    const ids = new Set(gone.map(({ id }) => id))
    for (const artifact of gone) {
      await documents.forget(artifact)
      // Somebody may be writing a comment.
      await hosted.inTurn(artifact.id, () => comments.forget(artifact))
    }
    await stores.quickEdits.remove(({ artifactId }) => ids.has(artifactId))
    await stores.repairs.remove(({ artifactId }) => ids.has(artifactId))
    await stores.liveAppShares.remove(({ app }) => ids.has(app))
    await stores.sharedPages.remove(({ id }) => ids.has(id))
  }

  return {
    artifact: (call, artifact) =>
      artifacts.remove([artifact], async (gone) => {
        const refusal = await takeAllDown(call, gone)
        if (refusal) return refusal
        await removeFolders(gone.map(({ folder }) => folder))
        await forget(gone)
        return null
      }),
    async projects(call, ids) {
      const isInside = ({ projectId }: { readonly projectId?: string | null }) =>
        ids.includes(projectId ?? '')
      const made = () => artifacts.all().filter(isInside)
      const tasks = () => conversations.list().filter(isInside)
      const removeAllFolders = () =>
        projects.removeFolders(projects.all().filter(({ id }) => ids.includes(id)))
      const refusal = await artifacts.remove(made(), async (gone) => {
        const stays = await takeAllDown(call, gone)
        if (stays) return stays
        for (const { id } of tasks()) await turns.stop(id)
        // They go before any record: a full disk takes no change of a list.
        await removeAllFolders()
        const active = schedules.all().filter((one) => isInside(one) && one.state === 'active')
        await schedules.putAll(active.map((one) => ({ ...one, state: 'paused' })))
        for (const { id } of tasks()) await removeTask(stores, turns, id)
        await forget(gone)
        return null
      })
      if (refusal) return refusal
      // What the agent made until it had stopped.
      await artifacts.remove(made(), async (late) => {
        await removeAllFolders()
        await forget(late)
        return null
      })
      await stores.memory.remove(({ project_id: id }) => ids.includes(String(id)))
      await switchOffSkillsOf(stores, ids)
      await projects.remove(ids)
      return null
    },
  }
}
