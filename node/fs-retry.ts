import { setTimeout as sleep } from 'node:timers/promises'

/** On Windows another process may hold a file for a moment: a child, a virus scan, a late delete. */
const TRANSIENT_CODES: readonly unknown[] = ['EPERM', 'EBUSY', 'EACCES', 'ENOTEMPTY']

export interface RetryOptions {
  readonly attempts?: number
  readonly baseDelayMs?: number
}

export function isTransientLockError(error: unknown): boolean {
  return TRANSIENT_CODES.includes(errorCode(error))
}

/** The system's name for a failure ("ENOENT"), where the failure has one. */
export function errorCode(error: unknown): string | null {
  const code = typeof error === 'object' && error !== null && 'code' in error ? error.code : null
  return typeof code === 'string' ? code : null
}

/** Whether something failed because there is nothing of that name. */
export const isMissing = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes(errorCode(error) ?? '')

export const isDiskFull = (error: unknown): boolean => errorCode(error) === 'ENOSPC'

/** For the person, wherever that ends something. */
export const NO_ROOM = 'There is no room left on this machine’s disk.'

/** Windows lets nobody replace or delete what Word has open, for one. */
export const isHeld = (error: unknown): boolean =>
  process.platform === 'win32' && isTransientLockError(error)

export const HELD =
  'Windows won’t let this file be changed. If it is open in another program, close it there and try again.'

/** Many systems protect a disk that has faults. Where a folder is to be made, the runtime says that it is missing. */
export const isWriteProtected = (error: unknown): boolean =>
  errorCode(error) === 'EROFS' ||
  (errorCode(error) === 'ENOENT' && (error as NodeJS.ErrnoException).syscall === 'mkdir')

/** Runs a step again while another process holds its file. */
export async function retryOnTransientLock<T>(
  step: () => T | Promise<T>,
  { attempts = 6, baseDelayMs = 60 }: RetryOptions = {},
): Promise<T> {
  for (let attempt = 1; attempt <= attempts; attempt += 1) {
    try {
      return await step()
    } catch (error) {
      if (attempt >= attempts || !isTransientLockError(error)) throw error
      await sleep(baseDelayMs * attempt)
    }
  }
  throw new Error('retryOnTransientLock: exhausted without returning')
}
