/** The examples that the hosted console shows: what the agent made of one message. */
import {
  asList,
  asRecord,
  asText,
  isRecord,
  isText,
  type JsonRecord,
  parseJson,
  recordsOf,
  textOf,
} from '../../../../shared/json'
import { serverUiLocale } from '../../../lib/i18n'
import { findSampleBySlug } from '../task-modes/samples'
import type { TaskMode, TaskSample } from '../task-modes/task-modes'

export type AnswerBlock =
  | { readonly type: 'heading' | 'paragraph'; readonly text: string }
  | { readonly type: 'list'; readonly ordered: boolean; readonly items: readonly string[] }
  | {
      readonly type: 'table'
      readonly columns: readonly string[]
      readonly rows: readonly (readonly string[])[]
    }

/**
 * Has at least one block or a draft; `readAnswer` gives null otherwise.
 */
export interface ExampleAnswer {
  readonly blocks: readonly AnswerBlock[]
  readonly draft: { readonly label: string; readonly text: string } | null
}

/**
 * `href` is absolute and on the console's own origin; a file without such an address is left out.
 */
export interface ExampleFile {
  readonly label: string
  readonly name: string
  readonly what: string
  readonly href: string
}

export interface GalleryEntry {
  readonly id: string
  readonly mode: TaskMode
  /** Its prompt begins the task. */
  readonly sample: TaskSample
  readonly title: string
  readonly description: string
  readonly badge: string
  readonly category: string
  readonly needs: string
  /** Sent at once, or only put into the composer. */
  readonly start: 'send' | 'fill' | null
  readonly thumbnail: string
  /** Where the result can be seen. */
  readonly address: string | null
  readonly answer: ExampleAnswer | null
  readonly files: readonly ExampleFile[]
  readonly sampleInput: ExampleFile | null
  readonly model: string
  /** Null where nobody tells how long it took. */
  readonly minutes: number | null
}

/**
 * The ids name entries of the same manifest. One id may stand in several sections.
 */
export interface GallerySection {
  readonly category: string
  readonly ids: readonly string[]
}

export interface GalleryManifest {
  readonly entries: readonly GalleryEntry[]
  readonly sections: readonly GallerySection[]
  readonly startHere: readonly string[]
}

export type GallerySurface = 'web' | 'desktop'
export type GalleryFailure = 'network' | 'http' | 'invalid' | 'empty'
/**
 * `body` is the parsed JSON as it came, beside the manifest made from it.
 */
export type GalleryAnswer =
  | { readonly manifest: GalleryManifest; readonly body: unknown }
  | { readonly failure: GalleryFailure }

const VERSION = 1
const MORE = 'More'

export const manifestUrl = (consoleUrl: string): string =>
  `${consoleUrl.replace(/\/+$/, '')}/gallery-examples/manifest.json`

/**
 * A failed request or an unreadable body comes back as a `failure` instead of a rejection, so
 * callers tell the cases apart by that key.
 */
export async function fetchGalleryManifest(
  consoleUrl: string,
  fetcher: typeof fetch,
  { surface }: { readonly surface: GallerySurface },
): Promise<GalleryAnswer> {
  const url = manifestUrl(consoleUrl)
  // Goes without cookies, and "no-cache" makes the browser ask the server whether a stored copy
  // still holds before it is used.
  const response = await fetcher(url, {
    credentials: 'omit',
    cache: 'no-cache',
    headers: { 'Accept-Language': serverUiLocale() },
  }).catch(() => null)
  if (!response) return { failure: 'network' }
  if (!response.ok) return { failure: 'http' }
  const body = parseJson(await response.text().catch(() => ''))
  if (!isRecord(body)) return { failure: 'invalid' }
  const manifest = parseGalleryManifest(body, url, surface)
  if (manifest) return { manifest, body }
  // The parser gives null both for a foreign version and for a list with nothing to show; the
  // version tells which it was.
  return { failure: body['version'] === VERSION ? 'empty' : 'invalid' }
}

/** Null where nothing of it can be shown. */
export function parseGalleryManifest(
  body: unknown,
  url: string,
  surface: GallerySurface,
): GalleryManifest | null {
  if (!isRecord(body) || body['version'] !== VERSION) return null
  // A Map keeps the order of the manifest, and the first record with an id wins over later ones.
  const entries = new Map<string, GalleryEntry>()
  for (const record of recordsOf(body['entries'])) {
    const entry = readEntry(record, url, surface)
    if (entry && !entries.has(entry.id)) entries.set(entry.id, entry)
  }
  if (entries.size === 0) return null
  return {
    entries: [...entries.values()],
    sections: sectionsOf(recordsOf(body['sections']), entries),
    startHere: asList(body['startHere'])
      .filter(isText)
      .filter((id) => entries.has(id)),
  }
}

/**
 * Null drops this record alone, so one bad example does not cost the others.
 */
function readEntry(record: JsonRecord, url: string, surface: GallerySurface): GalleryEntry | null {
  const { id, mode: modeId, surfaces, start } = record
  if (!isText(id) || !isText(modeId)) return null
  // Without a list of surfaces an example shows on both; an empty list shows it on neither.
  if (Array.isArray(surfaces) && !surfaces.includes(surface)) return null
  // The id and mode must lead to a sample the app has itself. Its `mode` and `sample` are spread
  // into the entry, so the prompt is not read from the manifest.
  const found = findSampleBySlug(modeId, id)
  const title = asText(record['title'])
  const thumbnail = ownAddress(record['thumbnail'], url)
  const example = asRecord(record['example'])
  // `viewUrl` may lead to another host but must be https. If it is missing or refused, `src` is
  // tried, which must stay within the console.
  const address = viewAddress(example['viewUrl']) ?? ownAddress(example['src'], url)
  const answer = readAnswer(record['answer'])
  // An answer can stand in for an address, but title and picture are required.
  if (!found || title === '' || !thumbnail || (!address && !answer)) return null
  const run = asRecord(record['run'])
  return {
    ...found,
    id,
    title,
    description: asText(record['description']),
    badge: asText(record['badge']),
    category: asText(record['category']),
    needs: asText(record['needs']),
    start: start === 'send' || start === 'fill' ? start : null,
    thumbnail,
    address,
    answer,
    files: recordsOf(record['files']).flatMap((file) => readFile(file, url) ?? []),
    sampleInput: isRecord(record['sampleInput']) ? readFile(record['sampleInput'], url) : null,
    model: asText(run['model']),
    minutes: minutesOf(run['seconds']),
  }
}

/** The address within the console that a text means. Nothing leads elsewhere. */
function ownAddress(value: unknown, base: string): string | null {
  if (!isText(value) || !URL.canParse(value, base)) return null
  // Resolving comes before the comparison because a text such as "//other.test/a.svg" looks
  // relative and yet leads to another origin.
  const address = new URL(value, base)
  return address.origin === new URL(base).origin ? address.href : null
}

/**
 * Parsed without a base, so a relative address is refused here.
 */
const viewAddress = (value: unknown): string | null =>
  isText(value) && URL.canParse(value) && new URL(value).protocol === 'https:' ? value : null

function readFile(file: JsonRecord, base: string): ExampleFile | null {
  const href = ownAddress(file['href'], base)
  if (!href) return null
  return {
    label: asText(file['label']),
    name: asText(file['name']),
    what: asText(file['what']),
    href,
  }
}

function minutesOf(seconds: unknown): number | null {
  // Whoever writes nothing where a number belongs means no time at all.
  const time = seconds === null || seconds === '' || seconds === false ? 0 : seconds
  // A number written as text is not converted: "90" gives null, as a missing value does.
  if (typeof time !== 'number' || !Number.isFinite(time) || time < 0) return null
  // 200 seconds are 3.33 minutes and give 3. Anything below a minute and a half gives 1, never 0.
  return Math.max(1, Math.round(time / 60))
}

/**
 * A draft counts only if it has text; a label alone is dropped.
 */
function readAnswer(value: unknown): ExampleAnswer | null {
  if (!isRecord(value)) return null
  const blocks = recordsOf(value['blocks']).flatMap((block) => readBlock(block) ?? [])
  const given = asRecord(value['draft'])
  const text = asText(given['text'])
  const draft = text === '' ? null : { label: asText(given['label']), text }
  return blocks.length > 0 || draft ? { blocks, draft } : null
}

/**
 * Null for an unknown type, which `readAnswer` skips while it keeps the blocks around it.
 */
function readBlock(block: JsonRecord): AnswerBlock | null {
  const { type } = block
  switch (type) {
    case 'heading':
    case 'paragraph':
      return { type, text: asText(block['text']) }
    case 'list':
      return {
        type,
        ordered: block['ordered'] === true,
        items: asList(block['items']).filter(isText),
      }
    case 'table':
      return { type, columns: cellsOf(block['columns']), rows: rowsOf(block['rows']) }
    default:
      return null
  }
}

/**
 * Cells are converted, not filtered: leaving one out would move those after it into the wrong
 * column.
 */
const cellsOf = (value: unknown): readonly string[] => asList(value).map(textOf)
const rowsOf = (value: unknown): readonly (readonly string[])[] =>
  Array.isArray(value) ? value.filter(Array.isArray).map(cellsOf) : []

/** What stands in no section joins the one of its category, or begins one. */
function sectionsOf(
  records: readonly JsonRecord[],
  entries: ReadonlyMap<string, GalleryEntry>,
): readonly GallerySection[] {
  // Keyed by category, so two records of the same category become one section at the place of the
  // first.
  const sections = new Map<string, string[]>()
  const add = (category: string, ids: readonly string[]) => {
    const known = sections.get(category)
    if (known) known.push(...ids)
    else sections.set(category, [...ids])
  }
  for (const record of records) {
    const category = asText(record['category'])
    const ids = asList(record['ids'])
      .filter(isText)
      .filter((id) => entries.has(id))
    // A section whose ids are all unknown is not begun at all.
    if (category !== '' && ids.length > 0) add(category, ids)
  }
  // Taken once the given sections are complete, so only entries that none of them names are added
  // below.
  const listed = new Set([...sections.values()].flat())
  for (const { id, category } of entries.values()) {
    // With a given section "Games", an unlisted entry of category "Games" goes to its end; one
    // without a category goes to "More".
    if (!listed.has(id)) add(category || MORE, [id])
  }
  return [...sections].map(([category, ids]) => ({ category, ids }))
}
