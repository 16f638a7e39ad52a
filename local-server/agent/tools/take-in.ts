import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { asText } from '../../../shared/json'
import { contentFor } from '../../office/from-text'
import type { Artifact } from '../../store/artifacts'
import { findArtifact } from './find-artifact'
import { fileInFolders } from './folders'
import { attachedFile } from './named-files'
import type { Workplace } from './tool'

/** Finds what a model of one turn wants to change: rather what came with the message than what it made of that before. */
export function openFilesToChange(place: Workplace) {
  const taken = new Set<string>()
  return async (named: string): Promise<Artifact | null> => {
    const isNew = place.task.attachments.some(({ name }) => name === named) && !taken.has(named)
    taken.add(named)
    const copy = isNew ? await takeIn(place, named) : null
    return copy ?? (await findArtifact(place, named)) ?? takeIn(place, named)
  }
}

/**
 * A copy of a file that the person attached, or keeps in a folder here. It can be changed, and keeps the look that
 * they gave it; theirs stays as it is. Null where there is none, or none that a model can write.
 */
export async function takeIn(place: Workplace, named: string): Promise<Artifact | null> {
  const path = attachedFile(place.task, named)?.path ?? (await fileInFolders(place, named))
  const file = basename(named)
  if (path === null || !contentFor(file, '').ok) return null
  // Folders hold what was made as well, which is changed where it lies.
  const made = place.stores.artifacts.all().find((one) => join(one.folder, one.file) === path)
  if (made) return made
  const type = /\.html?$/i.test(file) ? 'html-app' : 'document'
  const content = await readFile(path)
  const record = await place.stage.createArtifact({ title: file, file, content, type })
  place.wholeFiles.noteOwn(record)
  return place.stores.artifacts.find(asText(record['id'])) ?? null
}
