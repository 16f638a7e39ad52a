const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
])

export const decodeEntities = (text: string) =>
  text.replaceAll(/&(#x?[\da-f]+|\w+);/gi, (whole, name: string) => {
    if (!name.startsWith('#')) return ENTITIES.get(name) ?? whole
    const code = Number(name.replace('#x', '0x').replace('#', ''))
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

interface Element {
  readonly content: string
  readonly attribute: (key: string) => string
}

/** Elements of one name with their attributes and content. None of them may hold another of its name. */
export function elements(xml: string, name: string): readonly Element[] {
  const found: Element[] = []
  let open: { readonly attributes: string; readonly from: number } | null = null
  for (const { index, 0: tag, 1: isEnd, 2: attributes = '' } of xml.matchAll(tagsOf(name))) {
    if (isEnd) {
      if (open) found.push(element(open.attributes, xml.slice(open.from, index)))
      open = null
    } else if (attributes.endsWith('/')) found.push(element(attributes, ''))
    else open ??= { attributes, from: index + tag.length }
  }
  return found
}

const element = (attributes: string, content: string): Element => ({
  content,
  attribute: attributesIn(attributes),
})

const attributesIn = (attributes: string) => (key: string) =>
  decodeEntities(new RegExp(`\\s${key}="([^"]*)"`).exec(attributes)?.[1] ?? '')

export interface Tag {
  readonly name: string
  /** Of an element that holds nothing, there is only this one. */
  readonly kind: 'start' | 'end' | 'whole'
  readonly attribute: (key: string) => string
  /** What follows it, up to the next tag. */
  readonly text: string
  readonly from: number
  readonly to: number
}

const TAG = /<(\/)?(?:\w+:)?([\w-]+)(?=[\s/>])((?:[^<>"]|"[^"<]*")*)>([^<]*)/g

/** All tags in their order, for what stands in one another. */
export function* tagsIn(xml: string): Generator<Tag> {
  for (const found of xml.matchAll(TAG)) {
    const [whole, isEnd, name = '', attributes = '', text = ''] = found
    const kind = isEnd ? 'end' : attributes.endsWith('/') ? 'whole' : 'start'
    const to = found.index + whole.length - text.length
    yield { name, kind, attribute: attributesIn(attributes), text, from: found.index, to }
  }
}

/** What stands right within the first element of a name, piece by piece, each as it is written. */
export function piecesIn(xml: string, name: string): readonly string[] {
  const pieces: string[] = []
  let depth = -1
  let from = 0
  for (const tag of tagsIn(xml)) {
    if (depth < 0) {
      if (tag.name === name && tag.kind === 'start') depth = 0
      continue
    }
    if (depth === 0 && tag.kind === 'end') break
    if (depth === 0) ({ from } = tag)
    if (tag.kind === 'start') depth += 1
    if (tag.kind === 'end') depth -= 1
    if (depth === 0) pieces.push(xml.slice(from, tag.to))
  }
  return pieces
}

/** What stands outside all elements of a name. */
export function without(xml: string, name: string): string {
  let isInside = false
  let from = 0
  let kept = ''
  for (const { index, 0: tag, 1: isEnd, 2: attributes = '' } of xml.matchAll(tagsOf(name))) {
    if (!isInside) kept += xml.slice(from, index)
    isInside = !isEnd && !attributes.endsWith('/')
    from = index + tag.length
  }
  return isInside ? kept : kept + xml.slice(from)
}

/** A tag ends before the next one begins, so that each character is read once or twice and no more. */
const tagsOf = (name: string) =>
  new RegExp(`<(/)?(?:\\w+:)?${name}([\\s/](?:[^<>"]|"[^"<]*")*)?>`, 'g')
