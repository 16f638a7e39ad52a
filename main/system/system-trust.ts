import { statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import tls from 'node:tls'
import { writeWhole } from '../../node/files'
import { diagnostic } from '../../shared/diagnostics'
import { folderPath } from '../../shell/application'
import type { OsServices } from '../../shell/types'

/**
 * Lets this process trust the authorities that the system trusts, a company's own among them, as the
 * pages do. Never in the way of a start: without them the built-in ones stay in force.
 *
 * @param file where they are written down for the local server
 */
export async function trustSystemCertificates(
  os: Pick<OsServices, 'rootCertificates'>,
  file?: string,
): Promise<void> {
  try {
    const builtIn = new Set(tls.rootCertificates.map(withoutBlanks))
    const kept = await textOf(file)
    const listed = await os.rootCertificates()
    // Each system trusts somebody: a list without anybody could not be read, and the last one stays in force.
    const system = listed.length > 0 ? listed : authoritiesIn(kept)
    const roots = new Set([...system, ...(await namedAuthorities())])
    const added = [...roots].filter((root) => !builtIn.has(withoutBlanks(root)))
    if (added.length > 0) trustEverywhere(added)
    const text = added.join('\n')
    if (file && kept !== text) await writeWhole(file, text)
  } catch (error) {
    diagnostic('main.system-trust', 'WARNING', 'system_trust_store_not_added', error)
  }
}

export const authoritiesFile = () => join(folderPath('userData'), 'authorities.pem')

/**
 * The local server learns of them by its environment. Its first start may come before they are known, and what the
 * person named there counts more.
 */
export function environmentOfTrust(file = authoritiesFile()): Readonly<Record<string, string>> {
  const isNeeded =
    !process.env.NODE_EXTRA_CA_CERTS && Boolean(statSync(file, { throwIfNoEntry: false })?.size)
  return isNeeded ? { NODE_EXTRA_CA_CERTS: file } : {}
}

/** The runtime knows these by itself, but forgets them with the first that is added. */
async function namedAuthorities(): Promise<readonly string[]> {
  return authoritiesIn(await textOf(process.env.NODE_EXTRA_CA_CERTS))
}

const textOf = async (file?: string): Promise<string> =>
  file ? readFile(file, 'utf8').catch(() => '') : ''

const authoritiesIn = (text: string): readonly string[] =>
  text.match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? []

const withoutBlanks = (pem: string) => pem.replaceAll(/\s/g, '')

/**
 * The runtime has no list of default authorities that can be set. Naming them all at each connection
 * would cost a tenth of a second every time, so only the few new ones are added to its own.
 */
function trustEverywhere(roots: readonly string[]): void {
  const create = tls.createSecureContext
  tls.createSecureContext = (options) => {
    const made = create(options)
    // Who names authorities wants no others.
    if (!options?.ca) for (const root of roots) made.context.addCACert(root)
    return made
  }
}
