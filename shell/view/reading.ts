import { setTimeout as sleep } from 'node:timers/promises'
import type { Session } from '../browser/pipe'
import type { View } from '../types'

/** In this world the app's own readers run: apart from the page, and from our scripts. */
const READER_WORLD = 'brisel-reader'
const captureMs = 5_000
const captureAgainMs = 200

/** Runs scripts in the view's page and takes pictures of it. */
export function createReader(
  session: Session,
  mainFrameId: string,
): Pick<View, 'evaluate' | 'capture'> {
  async function evaluate<T>(expression: string, world: 'page' | 'isolated' = 'page') {
    const reader =
      world === 'page'
        ? null
        : await session.send('Page.createIsolatedWorld', {
            frameId: mainFrameId,
            worldName: READER_WORLD,
          })
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      contextId: reader?.executionContextId,
    })
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as T
  }

  /** The whole of what the page shows, so many pixels wide. */
  const clipOf = async (width: number) => {
    const [x, y, shownWidth, height, density] = await evaluate<
      readonly [number, number, number, number, number]
    >('[scrollX, scrollY, innerWidth, innerHeight, devicePixelRatio]', 'isolated')
    return { x, y, width: shownWidth, height, scale: width / shownWidth / density }
  }

  return {
    evaluate,
    /**
     * A minimised window draws nothing until it is asked twice, so the question is repeated. A page that
     * hangs never answers, hence the limit.
     */
    async capture({ jpeg, width, timeoutMs = captureMs } = {}) {
      const clip = width === undefined ? undefined : await clipOf(width)
      const ask = () =>
        session.send('Page.captureScreenshot', {
          ...(jpeg === undefined ? { format: 'png' } : { format: 'jpeg', quality: jpeg }),
          clip,
        })
      const asked = [ask()]
      for (const until = Date.now() + timeoutMs; Date.now() < until; asked.push(ask())) {
        const shot = await Promise.race([...asked, sleep(captureAgainMs, null)])
        if (shot) return Buffer.from(shot.data, 'base64')
      }
      throw new Error(`The page was not drawn within ${timeoutMs} ms`)
    },
  }
}
