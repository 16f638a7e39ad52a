/*
 * Turns what a database holds into JSON text and back. pack walks a value and puts what JSON can't
 * express into a list that begins with a name from KINDS; unpack looks that name up and calls its
 * reader. Arrays are packed as well, under 'list', so an array in the text is a tagged one and
 * can't be mistaken. The readers and writers of nested kinds call unpack and pack again for what
 * they hold.
 */
import { asText } from '../../../../shared/json'

/**
 * One character for each byte, the form btoa takes; bytesOf goes the other way.
 */
const toBinary = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')
const bytesOf = (text: unknown) => Uint8Array.from(atob(asText(text)), (sign) => sign.charCodeAt(0))

/** At once: whoever waits for the content of a picture is too late for a page that is being left. */
function readNow(blob: Blob): string {
  const address = URL.createObjectURL(blob)
  const request = new XMLHttpRequest()
  request.open('GET', address, false)
  request.overrideMimeType('text/plain; charset=x-user-defined')
  request.send()
  URL.revokeObjectURL(address)
  // That charset keeps bytes below 128 and moves the others to U+F780 up to U+F7FF. Byte 200
  // arrives as U+F7C8, and & 255 makes it 200 again.
  const toByte = (sign: string) => String.fromCharCode(sign.charCodeAt(0) & 255)
  return btoa(request.responseText.replaceAll(/[^\0-\x7f]/g, toByte))
}

type Read = (...parts: readonly unknown[]) => unknown
/**
 * false means not of this kind. An empty list still counts as a hit, so undefined becomes
 * ["nothing"].
 */
type Write = (value: never) => readonly unknown[] | false

/** Each that JSON doesn't know, as a list that begins with its name. */
const KINDS: Readonly<Record<string, readonly [write: Write, read: Read]>> = {
  list: [(one: unknown) => Array.isArray(one) && one.map(pack), (...items) => items.map(unpack)],
  nothing: [(one: unknown) => one === undefined && [], () => undefined],
  number: [(one: unknown) => typeof one === 'number' && [String(one)], Number],
  bigint: [
    (one: unknown) => typeof one === 'bigint' && [String(one)],
    (text) => BigInt(asText(text)),
  ],
  date: [
    (one: unknown) => one instanceof Date && [String(one.getTime())],
    (time) => new Date(Number(time)),
  ],
  pattern: [
    (one: unknown) => one instanceof RegExp && [one.source, one.flags],
    (source, flags) => new RegExp(asText(source), asText(flags)),
  ],
  map: [
    (one: unknown) => one instanceof Map && [...one].map(pack),
    (...items) => new Map(items.map(unpack) as [unknown, unknown][]),
  ],
  set: [
    (one: unknown) => one instanceof Set && [...one].map(pack),
    (...items) => new Set(items.map(unpack)),
  ],
  bytes: [
    (one: unknown) => one instanceof ArrayBuffer && [btoa(toBinary(new Uint8Array(one)))],
    (text) => bytesOf(text).buffer,
  ],
  view: [
    (one: unknown) =>
      ArrayBuffer.isView(one) && [
        one.constructor.name,
        btoa(toBinary(new Uint8Array(one.buffer, one.byteOffset, one.byteLength))),
      ],
    (name, text) => {
      // Only the bytes the view covers were kept, so it starts at 0 of a buffer of its own: a
      // Uint16Array of two numbers comes back over 4 bytes.
      const View = Reflect.get(window, asText(name)) as new (buffer: ArrayBuffer) => unknown
      return new View(bytesOf(text).buffer)
    },
  ],
  file: [
    (one: unknown) => one instanceof File && [readNow(one), one.type, one.name, one.lastModified],
    (text, type, name, lastModified) =>
      new File([bytesOf(text)], asText(name), {
        type: asText(type),
        lastModified: Number(lastModified),
      }),
  ],
  blob: [
    (one: unknown) => one instanceof Blob && [readNow(one), one.type],
    (text, type) => new Blob([bytesOf(text)], { type: asText(type) }),
  ],
}

const isPlain = (value: object): boolean =>
  [Object.prototype, null].includes(Object.getPrototypeOf(value) as null)

const eachOf = (value: object, change: (one: unknown) => unknown) =>
  Object.fromEntries(Object.entries(value).map(([name, one]) => [name, change(one)]))

function pack(value: unknown): unknown {
  const isKnown = value === null || ['string', 'boolean'].includes(typeof value)
  // NaN and the infinities go on to KINDS, since JSON would write them as null.
  if (isKnown || Number.isFinite(value)) return value
  // The first hit wins, so file must stand before blob in KINDS: a File is a Blob too and would
  // lose its name.
  for (const [kind, [write]] of Object.entries(KINDS)) {
    const parts = write(value as never)
    if (parts) return [kind, ...parts]
  }
  if (typeof value === 'object' && value && isPlain(value)) return eachOf(value, pack)
  throw new DOMException('This cannot be kept.', 'DataCloneError')
}

function unpack(value: unknown): unknown {
  if (!Array.isArray(value)) {
    return typeof value === 'object' && value ? eachOf(value, unpack) : value
  }
  const [kind, ...parts] = value as readonly unknown[]
  return KINDS[asText(kind)]?.[1](...parts)
}

/** Whatever a database can hold, as a text. */
export const toText = (value: unknown): string => JSON.stringify(pack(value))
export const fromText = (text: string): unknown => unpack(JSON.parse(text))
