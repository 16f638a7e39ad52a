// What a power cut leaves of a folder. Each file and folder has a note of what it held when it was last
// flushed, which goes by a name that it keeps wherever it is moved.
import fs from 'node:fs'
import { join } from 'node:path'

const { lstatSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } = fs

/**
 * The number of a deleted file is given to the next one, so it takes the time as well.
 * @param {fs.BigIntStats} info
 */
const nameOf = ({ ino, birthtimeNs }) => `${ino}-${birthtimeNs}`

/**
 * Notes what a file or folder holds now.
 * @param {string} notes
 * @param {string} path
 */
export function flush(notes, path) {
  const info = fs.statSync(path, { bigint: true })
  const to = join(notes, nameOf(info))
  // Whoever ends the program in the middle of this finds the former note.
  writeFileSync(
    `${to}.new`,
    info.isDirectory() ? JSON.stringify(entriesOf(path)) : readFileSync(path),
  )
  renameSync(`${to}.new`, to)
}

/**
 * @param {string} notes
 * @param {string} path
 */
export function flushAll(notes, path) {
  const info = lstatSync(path)
  if (info.isDirectory()) for (const name of readdirSync(path)) flushAll(notes, join(path, name))
  if (info.isDirectory() || info.isFile()) flush(notes, path)
}

/**
 * @param {string} folder
 * @returns {[name: string, note: string, isFolder: boolean][]}
 */
const entriesOf = (folder) =>
  readdirSync(folder).flatMap((name) => {
    const info = lstatSync(join(folder, name), { bigint: true, throwIfNoEntry: false })
    return info ? [[name, nameOf(info), info.isDirectory()]] : []
  })

/**
 * Builds a folder as the disk may hold it after a power cut. Nothing has the content that wasn't flushed.
 * New names, and old ones that are gone, may have reached the disk early or not at all.
 *
 * @param {{ notes: string, areNamesEarly: boolean, isOthers: (path: string) => boolean }} how
 *   `isOthers` tells what other programs write, which is left as it is
 * @param {string} from
 * @param {string} to
 */
export function cutPower(how, from, to) {
  const root = nameOf(lstatSync(from, { bigint: true }))
  build(how, from, to, root)
}

/**
 * @param {Parameters<typeof cutPower>[0]} how
 * @param {string} from
 * @param {string} to
 * @param {string} note
 */
function build(how, from, to, note) {
  mkdirSync(to)
  /** @type {ReturnType<typeof entriesOf>} */
  const entries = how.areNamesEarly
    ? entriesOf(from)
    : JSON.parse(noted(how.notes, note)?.toString() ?? '[]')
  for (const [name, entry, isFolder] of entries) {
    const [old, place] = [join(from, name), join(to, name)]
    if (how.isOthers(old) && fs.existsSync(old))
      fs.cpSync(old, place, { recursive: true, verbatimSymlinks: true })
    else if (isFolder) build(how, old, place, entry)
    else writeFileSync(place, noted(how.notes, entry) ?? '', { mode: 0o600 })
  }
}

/**
 * @param {string} notes
 * @param {string} name
 */
const noted = (notes, name) =>
  fs.existsSync(join(notes, name)) ? readFileSync(join(notes, name)) : undefined
