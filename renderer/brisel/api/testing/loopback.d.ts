export interface Asked {
  readonly method: string
  readonly path: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: string
}

export interface Answering {
  readonly writeHead: (status: number, headers?: Readonly<Record<string, string>>) => Answering
  readonly write: (piece: string | Uint8Array) => void
  readonly end: (piece?: string | Uint8Array) => void
  /** Breaks the connection off. */
  readonly destroy: () => void
}

export type Answer = (asked: Asked, response: Answering) => unknown

/** A real server on a port of its own, for tests of what the page asks for. */
export function listenOnLoopback(
  answer: Answer,
): Promise<{ readonly port: number; readonly close: () => void }>
