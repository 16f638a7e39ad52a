import { createHash } from 'node:crypto'
import { strFromU8, unzipSync } from 'fflate'

interface IndexDocument {
  readonly info: { readonly version: string }
  readonly releases: Readonly<
    Record<
      string,
      readonly [{ readonly url: string; readonly digests: { readonly sha256: string } }]
    >
  >
}

/** A wheel's files, and how the server in it wants to be started. */
export interface Wheel {
  readonly version: string
  readonly files: Readonly<Record<string, Uint8Array>>
  readonly flags: readonly string[]
}

/** Fetches a release from the package index, or its newest. Throws where there is none. */
export async function fetchWheel(index: string, wanted: string | null): Promise<Wheel> {
  const answer = await fetch(`${index}/pypi/brisel-server/json`)
  const { info, releases } = (await answer.json()) as IndexDocument
  const version = wanted ?? info.version
  const [release] = releases[version] ?? []
  if (!release) throw new Error(`there is no version of brisel-server==${version}`)
  const bytes = new Uint8Array(await (await fetch(release.url)).arrayBuffer())
  if (createHash('sha256').update(bytes).digest('hex') !== release.digests.sha256) {
    throw new Error('hash mismatch for brisel-server')
  }
  const files = unzipSync(bytes)
  const flags = JSON.parse(strFromU8(files['brisel_server/flags.json'] ?? new Uint8Array()))
  return { version, files, flags }
}
