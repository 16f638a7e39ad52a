import { createHash } from 'node:crypto'
import { strFromU8, unzipSync } from 'fflate'

/** A wheel's files, and how the server in it wants to be started. */
export interface Wheel {
  readonly version: string
  readonly files: Readonly<Record<string, Uint8Array>>
  readonly flags: readonly string[]
}

/** A line of an index for package tools: where a wheel lies, its digest and its version. */
const LISTED = /href="([^"#]+)#sha256=([0-9a-f]{64})">brisel_server-([^-<]+)-/g

/** Fetches a release from a package index, or its newest, which stands last. Throws where there is none. */
export async function fetchWheel(index: string, wanted: string | null): Promise<Wheel> {
  const answer = await fetch(`${index}/brisel-server/`)
  const releases = [...(answer.ok ? await answer.text() : '').matchAll(LISTED)]
  const release = releases.findLast(([, , , version]) => !wanted || version === wanted)
  if (!release) throw new Error(`there is no version of brisel-server==${wanted}`)
  const [, url = '', digest, version = ''] = release
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer())
  if (createHash('sha256').update(bytes).digest('hex') !== digest) {
    throw new Error('hash mismatch for brisel-server')
  }
  const files = unzipSync(bytes)
  const flags = JSON.parse(strFromU8(files['brisel_server/flags.json'] ?? new Uint8Array()))
  return { version, files, flags }
}
