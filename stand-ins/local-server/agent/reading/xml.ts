const ENTITIES: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
}

export const decodeEntities = (text: string) =>
  text.replaceAll(/&(#x?[\da-f]+|\w+);/gi, (whole, name: string) => {
    if (!name.startsWith('#')) return ENTITIES[name] ?? whole
    const code = Number(name.replace('#x', '0x').replace('#', ''))
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

/** Elements of one name with their attributes and content. None of them may hold another of its name. */
export const elements = (xml: string, name: string) =>
  [
    ...xml.matchAll(
      new RegExp(`<(?:\\w+:)?${name}(\\s[^>]*?)?(?:/>|>(.*?)</(?:\\w+:)?${name}>)`, 'gs'),
    ),
  ].map(([, attributes = '', content = '']) => ({
    content,
    attribute: (key: string) =>
      decodeEntities(new RegExp(`\\s${key}="([^"]*)"`).exec(attributes)?.[1] ?? ''),
  }))
