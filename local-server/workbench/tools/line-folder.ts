import { relative, resolve } from 'node:path'
import { leadsInside } from '../../../node/files'
import type { Session } from '../records'

const PLACE = String.raw`("[^"]*"|'[^']*'|[^\s;&|()]+)`
/** Only so does Windows' shell go to another drive. */
const TO_DRIVE = String.raw`(?:\s+/d)?`
const GOES_FIRST = new RegExp(String.raw`^\s*cd${TO_DRIVE}\s+${PLACE}\s*&&\s*`)
const GOES = new RegExp(String.raw`(?:^|[;&|(\n])\s*(?:cd|pushd)${TO_DRIVE}\s+${PLACE}`, 'g')

const bare = (word = '') => word.replaceAll(/^(["'])(.*)\1$/g, '$2')

const isBelow = (folder: string, place: string) => leadsInside(relative(folder, place))

/** A line with the folder that it goes to before anything else, and what it does there. */
export function splitFolder(line: string) {
  const [lead = '', place] = GOES_FIRST.exec(line) ?? []
  return { place: place === undefined ? null : bare(place), rest: line.slice(lead.length) }
}

/** Many models lead each line to where it begins anyway. */
export function withoutNeedlessFolder({ workspace_path: cwd }: Session, line: string): string {
  const { place, rest } = splitFolder(line)
  return place !== null && resolve(cwd, place) === resolve(cwd) ? rest : line
}

/** Why a task that works in a copy may not run a line: it would work in the person's own folder. */
export function leadsToPerson({ workspace_path: cwd, workspaces }: Session, line: string) {
  const copied = workspaces.filter((folder) => folder.workspace_kind === 'git_worktree')
  const places = [...line.matchAll(GOES)].map(([, place]) => resolve(cwd, bare(place)))
  const theirs = places.find(
    (place) =>
      copied.some((folder) => isBelow(folder.repository_root ?? folder.source_path, place)) &&
      !copied.some((folder) => isBelow(folder.workspace_path, place)),
  )
  if (theirs === undefined) return null
  return `Nothing was done: ${theirs} is the person’s own. You have a copy of it, ${cwd}, and each command begins there.`
}
