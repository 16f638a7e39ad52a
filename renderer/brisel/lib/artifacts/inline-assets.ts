/**
 * Makes a page and what lies beside it into one document, for a frame that fetches nothing by itself.
 * Whatever does not fit or does not come stays as it was written.
 */
import { baseElement } from './page-blocks'

const MIB = 1024 * 1024
const MOST_OF_ONE = 5 * MIB
const MOST_CHARACTERS = 50 * MIB
const AT_ONCE = 6
const PATIENCE_MS = 30_000

export type FetchAsset = (path: string, signal: AbortSignal) => Promise<Response>

export interface InlineOptions {
  /** The page's own address. */
  readonly baseUrl?: string
  readonly maxInlineChars?: number
  /** Files of one conversation may not reach into another's. */
  readonly chatWorkspaces?: boolean
}

const SPENT = 'Inline budget spent'
const RELATIVE = /^(?!\s*$|[a-z][a-z\d+.-]*:|[/#?])/i
const CSS_ADDRESS = /(@import\s+)?url\(\s*(["']?)((?<=["'])[^"']+|[^\s"'()]+)\2\s*\)/gi
const ROOT = 'http://root.invalid/__inline_root__/'

function decodePart(part: string): string {
  const escaped = part.replaceAll(/%(?![\da-f]{2})/gi, '%25')
  try {
    return decodeURIComponent(escaped)
  } catch {
    return part
  }
}

/** Where a reference of a file leads, below the folder that all of them lie in. */
export function resolvePreviewPath(reference: string, filePath: string): string {
  const base = new URL(filePath.split('/').map(encodeURIComponent).join('/'), ROOT)
  const { href, pathname } = new URL(reference, base)
  const { pathname: root } = new URL(ROOT)
  if (!href.startsWith(ROOT)) throw new Error(`${reference} climbs above the preview's root`)
  return pathname.slice(root.length).split('/').map(decodePart).join('/')
}

const conversationOf = (path: string): string =>
  path.startsWith('conversations/') ? (path.split('/')[1] ?? '') : ''

function mayFetch(path: string, filePath: string, chatWorkspaces: boolean): boolean {
  const folder = filePath.slice(0, filePath.lastIndexOf('/') + 1)
  const isPlain = path.split('/').every((part) => part !== '' && part !== '.' && part !== '..')
  const isElsewhere =
    chatWorkspaces &&
    path.startsWith('conversations/') &&
    conversationOf(path) !== conversationOf(filePath)
  return path.startsWith(folder) && isPlain && !isElsewhere
}

/** A whole file at once is too much for one call. */
const BYTES_A_CALL = 0x8000

async function asDataAddress(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  let text = ''
  for (let at = 0; at < bytes.length; at += BYTES_A_CALL) {
    text += String.fromCharCode(...bytes.subarray(at, at + BYTES_A_CALL))
  }
  return `data:${blob.type};base64,${btoa(text)}`
}

/** Fetches what a page refers to, each file once and few at a time, as long as there is room. */
class Assets {
  readonly #filePath: string
  readonly #fetch: FetchAsset
  readonly #options: InlineOptions
  readonly #bodies = new Map<string, Promise<Blob>>()
  readonly #addresses = new Map<string, Promise<string>>()
  readonly #waiting: (() => void)[] = []
  #running = 0
  #remaining: number

  constructor(filePath: string, fetchAsset: FetchAsset, options: InlineOptions) {
    this.#filePath = filePath
    this.#fetch = fetchAsset
    this.#options = options
    this.#remaining = options.maxInlineChars ?? MOST_CHARACTERS
  }

  charge(text: string): string {
    if (text.length > this.#remaining) throw new Error(SPENT)
    this.#remaining -= text.length
    return text
  }

  async text(path: string): Promise<string> {
    return (await this.#body(path)).text()
  }

  address(path: string): Promise<string> {
    const known = this.#addresses.get(path) ?? this.#body(path).then(asDataAddress)
    this.#addresses.set(path, known)
    return known
  }

  #body(path: string): Promise<Blob> {
    const known = this.#bodies.get(path) ?? this.#load(path)
    this.#bodies.set(path, known)
    return known
  }

  async #load(path: string): Promise<Blob> {
    const { chatWorkspaces = true } = this.#options
    if (!mayFetch(path, this.#filePath, chatWorkspaces)) {
      throw new Error(`${path} is outside the preview's folder`)
    }
    if (this.#running >= AT_ONCE) await new Promise<void>((go) => this.#waiting.push(go))
    this.#running += 1
    try {
      if (this.#remaining <= 0) throw new Error(SPENT)
      const response = await this.#fetch(path, AbortSignal.timeout(PATIENCE_MS))
      const length = Number(response.headers.get('Content-Length'))
      const tooLarge = new Error(`${path} is too large to inline`)
      if (length > Math.min(MOST_OF_ONE, this.#remaining)) {
        await response.body?.cancel()
        throw tooLarge
      }
      const body = await response.blob()
      if (body.size > MOST_OF_ONE) throw tooLarge
      return body
    } finally {
      this.#running -= 1
      this.#waiting.shift()?.()
    }
  }
}

/** Pictures and fonts that a style sheet names come along as far as there is room. */
async function inlineStyles(css: string, path: string, assets: Assets): Promise<string> {
  const found = Array.from(css.matchAll(CSS_ADDRESS))
  const written = await Promise.all(
    found.map(async ([whole, isImport, quote, reference = '']) => {
      if (isImport || !RELATIVE.test(reference)) return whole
      try {
        return `url(${quote}${await assets.address(resolvePreviewPath(reference, path))}${quote})`
      } catch {
        return whole
      }
    }),
  )
  return css.replaceAll(CSS_ADDRESS, () => written.shift() ?? '')
}

/** Leads to places within the page, which a base address would lead away from. */
const ANCHOR_SCRIPT = `addEventListener('click', (event) => {
  const link = event.target instanceof Element ? event.target.closest('a[href]') : null
  const href = link?.getAttribute('href') ?? ''
  if (!href.startsWith('#')) return
  event.preventDefault()
  if (href === '#') return scrollTo(0, 0)
  let name = href.slice(1)
  try { name = decodeURIComponent(name) } catch {}
  const target = document.getElementById(name) ?? document.getElementsByName(name)[0]
  target?.scrollIntoView()
})`

const folderOf = (url: string): string =>
  URL.canParse(url) ? new URL('.', url.replace(/[?#].*$/s, '')).href : ''

const write = (page: Document): string => {
  const { doctype, documentElement } = page
  return (doctype ? new XMLSerializer().serializeToString(doctype) : '') + documentElement.outerHTML
}

/**
 * @param filePath of the page, below the folder that its files lie in
 * @param fetchAsset gets a file by such a path
 */
export async function inlinePreviewAssets(
  html: string,
  filePath: string,
  fetchAsset: FetchAsset,
  options: InlineOptions = {},
): Promise<string> {
  const page = new DOMParser().parseFromString(html, 'text/html')
  const assets = new Assets(filePath, fetchAsset, options)
  let hasChanged = false
  const each = async <Found extends Element>(
    selector: string,
    attribute: string,
    inline: (element: Found, path: string) => Promise<void>,
  ): Promise<void> => {
    const relative = [...page.querySelectorAll<Found>(selector)].flatMap((element) => {
      const reference = element.getAttribute(attribute) ?? ''
      return RELATIVE.test(reference) ? [{ element, reference }] : []
    })
    const work = relative.map(async ({ element, reference }) => {
      await inline(element, resolvePreviewPath(reference, filePath))
      hasChanged = true
    })
    await Promise.allSettled(work)
  }

  for (const without of page.querySelectorAll('noscript')) without.remove()
  for (const script of page.querySelectorAll('script[src][defer]:not([type=module])')) {
    script.removeAttribute('defer')
    page.body.append(script)
  }
  await Promise.all([
    each<HTMLLinkElement>(
      'link[rel~=stylesheet i]:not([rel~=alternate i])',
      'href',
      async (link, path) => {
        const css = await assets.text(path)
        const whole = await inlineStyles(css, path, assets)
        const style = page.createElement('style')
        const media = link.getAttribute('media')
        if (media !== null) style.setAttribute('media', media)
        style.textContent = chargedOr(assets, whole, css).replaceAll(
          /<\/style/gi,
          String.raw`<\/style`,
        )
        link.replaceWith(style)
      },
    ),
    each<HTMLScriptElement>('script[src]', 'src', async (script, path) => {
      const code = assets.charge(await assets.text(path))
      script.removeAttribute('src')
      script.textContent = code
        .replaceAll(/<\/script/gi, String.raw`<\/script`)
        .replaceAll('<!--', String.raw`<\x21--`)
    }),
  ])
  await each<HTMLImageElement>('img[src]', 'src', async (image, path) => {
    image.setAttribute('src', assets.charge(await assets.address(path)))
    image.removeAttribute('srcset')
    for (const source of image.closest('picture')?.querySelectorAll('source') ?? []) source.remove()
  })

  const base = folderOf(options.baseUrl ?? '')
  if (base && !page.querySelector('base[href]')) {
    const anchors = page.createElement('script')
    anchors.textContent = ANCHOR_SCRIPT
    page.head.prepend(anchors)
    page.head.insertAdjacentHTML('afterbegin', baseElement(base))
    hasChanged = true
  }
  return hasChanged ? write(page) : html
}

function chargedOr(assets: Assets, whole: string, plain: string): string {
  try {
    return assets.charge(whole)
  } catch {
    return assets.charge(plain)
  }
}
