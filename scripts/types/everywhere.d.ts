/**
 * What Node and browsers have in common, for the modules that run in both. Only the shared
 * compilation reads this file: there, a use of anything else fails to compile.
 */
declare class URLSearchParams {
  constructor(init?: string | Record<string, string>)
  get(name: string): string | null
  set(name: string, value: string): void
  append(name: string, value: string): void
  has(name: string): boolean
  delete(name: string): void
  toString(): string
}
declare class URL {
  constructor(url: string, base?: string | URL)
  static canParse(url: string, base?: string): boolean
  href: string
  readonly origin: string
  protocol: string
  username: string
  password: string
  host: string
  hostname: string
  port: string
  pathname: string
  search: string
  hash: string
  readonly searchParams: URLSearchParams
  toString(): string
}
declare class TextEncoder {
  encode(text: string): Uint8Array
}
declare class TextDecoder {
  readonly encoding: string
  constructor(label?: string, options?: { fatal?: boolean })
  decode(bytes?: Uint8Array, options?: { stream?: boolean }): string
}
declare const console: Record<
  'debug' | 'log' | 'info' | 'warn' | 'error',
  (...args: unknown[]) => void
>
declare function atob(text: string): string
declare function btoa(text: string): string
declare function setTimeout(run: () => void, ms?: number): unknown
declare function clearTimeout(timer: unknown): void
declare function queueMicrotask(run: () => void): void
declare const crypto: { getRandomValues(bytes: Uint8Array): Uint8Array }
