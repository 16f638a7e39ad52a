import { parse, stringify } from 'devalue'

/** At once: whoever waits for the content of a picture is too late for a page that is being left. */
function readNow(blob: Blob): string {
  const address = URL.createObjectURL(blob)
  const request = new XMLHttpRequest()
  request.open('GET', address, false)
  request.overrideMimeType('text/plain; charset=x-user-defined')
  request.send()
  URL.revokeObjectURL(address)
  const toByte = (sign: string) => String.fromCharCode(sign.charCodeAt(0) & 255)
  return btoa(request.responseText.replaceAll(/[^\0-\x7f]/g, toByte))
}

const bytesOf = (text: string) => Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0))

/** Whatever a database can hold, as a text. */
export const toText = (value: unknown): string =>
  stringify(value, {
    File: (one) => one instanceof File && [readNow(one), one.type, one.name, one.lastModified],
    Blob: (one) => one instanceof Blob && [readNow(one), one.type],
  })

export const fromText = (text: string): unknown =>
  parse(text, {
    File: ([bytes, type, name, lastModified]: [string, string, string, number]) =>
      new File([bytesOf(bytes)], name, { type, lastModified }),
    Blob: ([bytes, type]: [string, string]) => new Blob([bytesOf(bytes)], { type }),
  })
