import type { PageWork } from './page-work.worker'

interface Waiting {
  readonly resolve: (result: never) => void
  readonly reject: (reason: Error) => void
}

const waiting = new Map<number, Waiting>()
let lastCall = 0
let worker: Worker | null = null

interface Answer {
  readonly id: number
  readonly result?: never
  readonly error?: string
}

function startWorker(): Worker {
  const started = new Worker(new URL('./page-work.worker.ts', import.meta.url), { type: 'module' })
  started.addEventListener('message', ({ data }: MessageEvent<Answer>) => {
    const call = waiting.get(data.id)
    waiting.delete(data.id)
    if (data.error === undefined) call?.resolve(data.result as never)
    else call?.reject(new Error(data.error))
  })
  started.addEventListener('error', () => {
    worker = null
    for (const { reject } of waiting.values()) reject(new Error('The pages could not be read'))
    waiting.clear()
  })
  return started
}

/** Has a page read or compared without holding up this one. */
export function pageWork<Name extends keyof PageWork>(
  name: Name,
  ...args: Parameters<PageWork[Name]>
): Promise<ReturnType<PageWork[Name]>> {
  worker ??= startWorker()
  lastCall += 1
  const id = lastCall
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject })
    worker?.postMessage({ id, name, args })
  })
}
