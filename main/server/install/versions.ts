/** The versions of the local server: how they follow on each other, and which are meant. */

const RC_SEGMENT = /^(\d+)rc(\d+)$/
const PLAIN_SEGMENT = /^\d*$/

type Segment = { readonly base: number; readonly rc: number | null }

function readSegment(text: string | undefined): Segment {
  const segment = text ?? '0'
  const candidate = RC_SEGMENT.exec(segment)
  if (candidate) return { base: Number(candidate[1]), rc: Number(candidate[2]) }
  return { base: PLAIN_SEGMENT.test(segment) ? Number(segment) : Number.NaN, rc: null }
}

/**
 * Orders server versions as the package index does: negative, zero or positive. A segment that is
 * neither a number nor a release candidate gives NaN, so that every test on the result is false.
 */
export function compareVersions(a: string, b: string): number {
  const left = a.split('.')
  const right = b.split('.')
  for (let i = 0; i < Math.max(left.length, right.length); i += 1) {
    const one = readSegment(left[i])
    const other = readSegment(right[i])
    const difference = one.base - other.base
    if (difference !== 0) return difference
    // A release candidate comes before the release it leads to.
    const candidates = (one.rc ?? Infinity) - (other.rc ?? Infinity)
    if (one.rc !== other.rc) return candidates
  }
  return 0
}

export const meetsMinVersion = (installed: string, min: string): boolean =>
  compareVersions(installed, min) >= 0

/** What the package index tells of a release's file. */
export type ReleaseFile = { readonly yanked?: boolean } | null

/** The newest version that can be installed. Without pre-releases the index's own answer holds. */
export function selectLatestPypiVersion(index: {
  readonly infoVersion: string | null
  readonly releases: Readonly<Record<string, readonly ReleaseFile[] | null>> | null
  readonly includePrereleases: boolean
}): string | null {
  const stable = index.infoVersion || null
  if (!index.includePrereleases) return stable
  let best: string | null = null
  for (const [version, files] of Object.entries(index.releases ?? {})) {
    if (!/^\d+(\.\d+)*(rc\d+)?$/.test(version)) continue
    if (!Array.isArray(files) || !files.some((file) => file?.yanked !== true)) continue
    if (best === null || compareVersions(version, best) > 0) best = version
  }
  return best ?? stable
}

/** Reads the installed server's version out of `uv tool list`, coloured or not. */
export function parseInstalledVersion(listing: string): string | null {
  // oxlint-disable-next-line no-control-regex -- terminal colours begin with an escape character
  const plain = listing.replace(/\u001b\[[\d;]*m/g, '')
  for (const line of plain.split('\n')) {
    const version = /^brisel-server\s+v?(\d+(?:\.\d+)*(?:rc\d+)?)/.exec(line)?.[1]
    if (version) return version
  }
  return null
}
