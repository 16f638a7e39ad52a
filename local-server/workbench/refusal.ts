import { isDiskFull, NO_ROOM } from '../../node/fs-retry'

/** Why something that was asked for cannot be done, in words for the person. */
export class Refusal extends Error {
  /**
   * @param code one that the page has words or a form of its own for
   * @param folder the folder that those words name
   */
  constructor(
    readonly status: number,
    message: string,
    readonly code?: string,
    readonly folder?: string,
  ) {
    super(message)
  }
}

/** What went wrong, in the words of whatever said so. */
export function reasonOf(error: unknown): string {
  if (isDiskFull(error)) return NO_ROOM
  return error instanceof Error ? error.message : String(error)
}
