/** What the three kinds of office files have in common. */
export const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
export const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const FORMATS = 'application/vnd.openxmlformats-officedocument'

/** One sign that such a file can't hold, as word processors leave them in copied text, breaks all of it. */
const NOT_IN_XML = /(?![\t\n\r])\p{Cc}|[\p{Cs}\uFFFE\uFFFF]/gu

export const escape = (text: string) =>
  text
    .replaceAll(NOT_IN_XML, ' ')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('"', '&quot;')

/** Says of every part what it is: the path, and the end of its type's name. */
export const contentTypes = (parts: Readonly<Record<string, string>>) =>
  `${HEAD}<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="png" ContentType="image/png"/><Default Extension="jpeg" ContentType="image/jpeg"/><Default Extension="xml" ContentType="application/xml"/>${Object.entries(
    parts,
  )
    .map(([path, type]) => `<Override PartName="/${path}" ContentType="${FORMATS}.${type}+xml"/>`)
    .join('')}</Types>`

/**
 * Links of a part to others, numbered rId1, rId2, ... in their order.
 * @param outside addresses that its words lead to, by their ids
 */
export const relations = (
  links: readonly (readonly [type: string, target: string])[],
  outside: ReadonlyMap<string, string> = new Map(),
) =>
  `${HEAD}<Relationships xmlns="${PACKAGE}/relationships">${links
    .map(
      ([type, target], index) =>
        `<Relationship Id="rId${index + 1}" Type="${OFFICE}/relationships/${type}" Target="${target}"/>`,
    )
    .join('')}${outsideLinks(outside)}</Relationships>`

export const outsideLinks = (addresses: ReadonlyMap<string, string>) =>
  [...addresses]
    .map(
      ([id, address]) =>
        `<Relationship Id="${id}" Type="${OFFICE}/relationships/hyperlink" Target="${escape(address)}" TargetMode="External"/>`,
    )
    .join('')

const APP = 'docProps/app.xml'

/** By this part, what changes an office file knows that it has a look of its own to keep. */
export const LAID_OUT = {
  type: { [APP]: 'extended-properties' },
  link: ['extended-properties', APP],
  part: { [APP]: `${HEAD}<Properties xmlns="${OFFICE}/extended-properties"/>` },
} as const
