import { organizationRecord, type LastingRecord } from '../organization/organization-storage'

/**
 * What each page of the app keeps of its own. It holds a lock for as long as it lives: what belongs to a free
 * one was left behind, and one other page takes it over.
 */
export interface PageRecords {
  readonly own: LastingRecord
  readonly holdLock: () => void
  /** Hands over what was left behind, and forgets it then. */
  readonly takeOver: (
    take: (left: LastingRecord) => unknown,
    /** Whether to wait for the end of pages that are still there, too. */
    waits?: boolean,
  ) => Promise<void>
}

/**
 * @param base what the names of all such records begin with
 * @param recordOf for what outlasts a change of organisation
 */
export function pageRecords(
  base: string,
  page: string,
  recordOf: (name: string) => LastingRecord = organizationRecord,
): PageRecords {
  return {
    own: recordOf(base + page),
    holdLock: () => void navigator.locks?.request(base + page, () => new Promise(() => undefined)),
    async takeOver(take, waits = false) {
      const takeFrom = async (other: string) => {
        const left = recordOf(base + other)
        await take(left)
        left.remove()
      }
      const others = pagesWithRecords(base).filter((other) => other !== page)
      await Promise.all(
        others.map((other) =>
          navigator.locks
            ? navigator.locks.request(base + other, { ifAvailable: !waits }, (lock) =>
                lock ? takeFrom(other) : undefined,
              )
            : takeFrom(other),
        ),
      )
    },
  }
}

function pagesWithRecords(base: string): readonly string[] {
  try {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(base))
    return [...new Set(keys.map((key) => key.slice(base.length).split(':', 1)[0] ?? ''))]
  } catch {
    return []
  }
}
