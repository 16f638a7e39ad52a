import { addedServers } from './added-servers'
import { changeFile } from './change-file'
import { createFile } from './create-file'
import { draftSkill } from './draft-skill'
import { launchApp } from './launch-app'
import { readFiles } from './read-files'
import { remember } from './remember'
import { useBrowser } from './use-browser'
import { writeDocs } from './write-docs'
import type { Tool, Toolkit, Workplace } from './tool'

/** All that a model can use. A further toolkit is a file and a line. */
const TOOLKITS: readonly Toolkit[] = [
  createFile,
  readFiles,
  changeFile,
  writeDocs,
  draftSkill,
  launchApp,
  remember,
  useBrowser,
  addedServers,
]

/** One that cannot say what it offers, such as a connection that is down, takes nothing from the others. */
export async function toolsFor(place: Workplace): Promise<readonly Tool[]> {
  const kits = await Promise.allSettled(TOOLKITS.map(async (toolkit) => toolkit(place)))
  return kits.flatMap((kit) => {
    if (kit.status === 'fulfilled') return kit.value
    console.error('Tools are missing in this turn:', kit.reason)
    return []
  })
}
