import type { Session } from '../records'
import { changesOf } from './changes'

/** Longer ones are for the review, which reads them anew. */
const LONGEST_PATCH = 200_000

/** @returns what has changed since, as patches of the files concerned */
export async function watchChanges(session: () => Session): Promise<() => Promise<string>> {
  const before = new Set(await patchesOf(session()))
  return async () => (await patchesOf(session())).filter((patch) => !before.has(patch)).join('')
}

async function patchesOf({ workspaces }: Session) {
  // A folder can be gone, or no repository any more. The work itself does not depend on this.
  const lists = await Promise.all(workspaces.map((folder) => changesOf(folder).catch(() => [])))
  return lists.flat().flatMap(({ patch }) => (patch.length > LONGEST_PATCH ? [] : [patch]))
}
