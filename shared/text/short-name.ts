/** File systems take 255, and a number may follow. */
const MOST_BYTES = 240

/** A file's name, cut to what fits. A number can stand between its parts. */
export function shortNameParts(
  name: string,
  mostBytes = MOST_BYTES,
): readonly [stem: string, ending: string] {
  const dot = name.lastIndexOf('.')
  const given = dot > 0 ? name.slice(dot) : ''
  const ending = startWithin(given, mostBytes / 2) === given ? given : ''
  const room = mostBytes - new TextEncoder().encode(ending).length
  return [startWithin(name.slice(0, name.length - ending.length), room), ending]
}

/** As one part of a stream, a character that was cut apart is left out. */
const startWithin = (text: string, bytes: number): string =>
  new TextDecoder().decode(new TextEncoder().encode(text).subarray(0, bytes), { stream: true })
