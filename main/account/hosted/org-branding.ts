import { createHash } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { trustedAuthImageUrl } from '../../../shared/hosted/brand-image-url'
import type { BrandImages } from '../../../shared/ipc-records'
import { asRecord } from '../../../shared/json'
import { briselHome } from '../../home/brisel-home'
import { makePrivateFolder } from '../../home/claims'
import { QUORL_AUTH_HOST } from '../../home/quorl-urls'
import { systemFetch } from '../../../node/system-fetch'

/**
 * An organisation's icon and logos. The page may load nothing from elsewhere, so it gets them as
 * data, from a cache that holds one image for each address.
 */
const MAX_IMAGE_BYTES = 1_000_000
const REQUEST_TIMEOUT_MS = 10_000
const MAX_ICONS = 100

export interface ImageSource {
  readonly authHost: string
  readonly cacheRoot: string
  readonly download: (url: string, request: RequestInit) => Promise<Response>
}

const realSource = (): ImageSource => ({
  authHost: URL.parse(QUORL_AUTH_HOST)?.host ?? '',
  cacheRoot: join(briselHome(), 'org-branding'),
  download: systemFetch,
})

let generation = 0

/**
 * Null also for a call that a newer one overtook.
 * @param showIcon makes the organisation's icon that of the app; null brings the app's own back
 */
export async function loadDesktopBrandImages(
  addresses: BrandImages | null,
  showIcon: (icon: string | null) => void,
  source = realSource(),
): Promise<BrandImages | null> {
  generation += 1
  const mine = generation
  if (!addresses) {
    showIcon(null)
    keepAppIcon(null, source)
    return null
  }
  const [iconUrl, logoUrl, logoDarkUrl] = await Promise.all(
    [addresses.iconUrl, addresses.logoUrl, addresses.logoDarkUrl].map((url) => load(url, source)),
  )
  if (mine !== generation) return null
  showIcon(iconUrl ?? null)
  keepAppIcon(iconUrl ? addresses.iconUrl : null, source)
  return { iconUrl: iconUrl ?? null, logoUrl: logoUrl ?? null, logoDarkUrl: logoDarkUrl ?? null }
}

/** At the next start the app has its icon from the first moment, and not only once the page asks. */
export async function restoreAppIcon(
  showIcon: (icon: string) => void,
  source = realSource(),
): Promise<void> {
  const address = await readFile(appIconFile(source), 'utf8').catch(() => null)
  const icon = address && (await load(address, source))
  if (icon && generation === 0) showIcon(icon)
}

const appIconFile = ({ cacheRoot }: ImageSource) => join(cacheRoot, 'app-icon.src')

/** At once, so that no sign-out is overtaken by what it ends. */
function keepAppIcon(address: string | null, source: ImageSource): void {
  try {
    if (address) writeFileSync(appIconFile(source), address)
    else rmSync(appIconFile(source), { force: true })
  } catch {
    // The next start begins with the app's own icon.
  }
}

/** Icons by organisation id, without those that could not be loaded. */
export async function loadOrgIconDataUris(
  addresses: unknown,
  source = realSource(),
): Promise<Readonly<Record<string, string>>> {
  const wanted = Object.entries(asRecord(addresses)).slice(0, MAX_ICONS)
  const loaded = await Promise.all(
    wanted.map(async ([id, url]) => [id, await load(url, source)] as const),
  )
  return Object.fromEntries(
    loaded.filter((entry): entry is readonly [string, string] => entry[1] !== null),
  )
}

async function load(address: unknown, source: ImageSource): Promise<string | null> {
  const url = trustedAuthImageUrl(address, source.authHost)
  if (!url) return null
  // A new upload changes only the query, and takes the old one's place.
  const key = createHash('sha256').update(withoutQuery(url)).digest('hex').slice(0, 32)
  const entry = join(source.cacheRoot, key)
  try {
    return (await fromCache(entry, url)) ?? (await fromService(entry, url, source))
  } catch {
    return null
  }
}

const withoutQuery = (url: string) => url.replace(/\?.*$/, '')

async function fromCache(entry: string, url: string): Promise<string | null> {
  const known = await readFile(`${entry}.src`, 'utf8').catch(() => null)
  return known === url ? dataUri(await readFile(`${entry}.img`).catch(() => Buffer.of())) : null
}

async function fromService(
  entry: string,
  url: string,
  { cacheRoot, download }: ImageSource,
): Promise<string | null> {
  const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
  const response = await download(url, { redirect: 'error', signal })
  const bytes = response.ok ? await readLimited(response) : null
  const uri = bytes && dataUri(bytes)
  if (!uri || !bytes) return null
  try {
    makePrivateFolder(cacheRoot)
    await writeFile(`${entry}.img`, bytes)
    await writeFile(`${entry}.src`, url)
  } catch {
    // It is downloaded again next time.
  }
  return uri
}

/** Stops at the limit: an endless answer must not fill the memory. */
async function readLimited(response: Response): Promise<Buffer | null> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of response.body ?? []) {
    size += chunk.length
    if (size > MAX_IMAGE_BYTES) return null
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** Judged by the bytes: an answer may call itself anything. */
function dataUri(bytes: Buffer): string | null {
  const type = bytes.length <= MAX_IMAGE_BYTES ? imageType(bytes) : null
  return type ? `data:${type};base64,${bytes.toString('base64')}` : null
}

function imageType(bytes: Buffer): string | null {
  const begins = (text: string, at = 0) => bytes.toString('latin1', at, at + text.length) === text
  if (bytes.length >= 8 && begins('\x89PNG')) return 'image/png'
  if (begins('\xff\xd8\xff')) return 'image/jpeg'
  return begins('RIFF') && begins('WEBP', 8) ? 'image/webp' : null
}
