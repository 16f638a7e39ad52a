// Loaded into a program before all else: notes what it flushes of the folder that this module's address
// names, which makes the disk itself do nothing.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { flush } from './disk.js'

const given = new URL(import.meta.url).searchParams
const disk = given.get('disk') ?? ''
const notes = given.get('notes') ?? ''

/** @param {number} file */
function flushOpen(file) {
  const path = `/proc/self/fd/${file}`
  if (fs.readlinkSync(path).startsWith(disk)) flush(notes, path)
}

const probe = await fs.promises.open(disk)
const handles = Object.getPrototypeOf(probe)
await probe.close()
/** @this {fs.promises.FileHandle} */
handles.sync = async function () {
  flushOpen(this.fd)
}
handles.datasync = handles.sync
fs.fsyncSync = flushOpen
fs.fdatasyncSync = flushOpen
syncBuiltinESMExports()
