import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'

export interface ServerRelease {
  readonly version: string
  /** How the installed server fails: it never answers, or it knows no key. */
  readonly flaw?: 'silent' | 'unauthorized'
}

/** Python's package tools install it as they install any other, given Node and the built stand-in. */
function makeWheel({ version, flaw }: ServerRelease, program: string): Buffer {
  const flags = [`--release=${version}`, ...(flaw ? [`--${flaw}`] : [])]
  const info = `brisel_server-${version}.dist-info`
  const command = JSON.stringify(['node', program, ...flags])
  const files = {
    'brisel_server/__init__.py': '',
    'brisel_server/__main__.py': `import os, sys\n\ndef main():\n    os.execvp("node", ${command} + sys.argv[1:])\n`,
    'brisel_server/flags.json': JSON.stringify(flags),
    [`${info}/METADATA`]: `Metadata-Version: 2.1\nName: brisel-server\nVersion: ${version}\n`,
    [`${info}/WHEEL`]: 'Wheel-Version: 1.0\nRoot-Is-Purelib: true\nTag: py3-none-any\n',
    [`${info}/entry_points.txt`]:
      '[console_scripts]\nbrisel-server = brisel_server.__main__:main\n',
  }
  const record = Object.entries(files).map(([path, text]) => {
    const digest = createHash('sha256').update(text).digest('base64url')
    return `${path},sha256=${digest},${Buffer.byteLength(text)}\n`
  })
  const all = { ...files, [`${info}/RECORD`]: `${record.join('')}${info}/RECORD,,\n` }
  const entries = Object.entries(all).map(([path, text]) => [path, strToU8(text)] as const)
  return Buffer.from(zipSync(Object.fromEntries(entries)))
}

/**
 * Writes what a package index says of the local server, for the release host to serve. The last release is
 * the newest.
 * @param program the stand-in's script, which the wheels run
 */
export function publishServer(
  folder: string,
  host: string,
  releases: readonly ServerRelease[],
  program: string,
): void {
  mkdirSync(join(folder, 'packages'), { recursive: true })
  const listed = releases.map((release) => {
    const wheel = makeWheel(release, program)
    const path = `packages/brisel_server-${release.version}-py3-none-any.whl`
    writeFileSync(join(folder, path), wheel)
    const sha256 = createHash('sha256').update(wheel).digest('hex')
    return [release.version, [{ url: `${host}/${path}`, digests: { sha256 } }]] as const
  })
  const links = listed.map(([, [{ url, digests }]]) => {
    const name = url.slice(url.lastIndexOf('/') + 1)
    return `<a href="${url}#sha256=${digests.sha256}">${name}</a><br>\n`
  })
  const forTools = join(folder, 'simple/brisel-server')
  mkdirSync(forTools, { recursive: true })
  writeFileSync(join(forTools, 'index.html'), `<!doctype html>\n${links.join('')}`)
  const document = {
    info: { version: releases.at(-1)?.version },
    releases: Object.fromEntries(listed),
  }
  const index = join(folder, 'pypi/brisel-server')
  mkdirSync(index, { recursive: true })
  writeFileSync(join(index, 'json'), JSON.stringify(document))
}
