import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/pipe'
import type { View } from '../types'
import type { Frames } from './frames'

/** In this world the app's own readers run: apart from the page, and from our scripts. */
const READER_WORLD = 'brisel-reader'
const captureMs = 5_000
const captureAgainMs = 200

type Node = Protocol.DOM.Node

/** The first frame among what a component hides. */
const frameIn = ({ frameId, children = [], shadowRoots = [] }: Node): string | undefined =>
  frameId ?? [...shadowRoots, ...children].map(frameIn).find((found) => found !== undefined)

/** Runs scripts in the view's page and takes pictures of it. */
export function createReader(
  session: Session,
  { mainFrameId, all }: Pick<Frames, 'mainFrameId' | 'all'>,
): Pick<View, 'evaluate' | 'frameOf' | 'capture'> {
  async function run(expression: string, world: 'page' | 'isolated', returnByValue: boolean) {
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
      returnByValue,
      contextId: reader?.executionContextId,
    })
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }
  const evaluate = async <T>(expression: string, world: 'page' | 'isolated' = 'page') =>
    (await run(expression, world, true)).value as T

  /** The whole of what the page shows, so many pixels wide. */
  const clipOf = async (width: number) => {
    const [x, y, shownWidth, height, density] = await evaluate<
      readonly [number, number, number, number, number]
    >('[scrollX, scrollY, innerWidth, innerHeight, devicePixelRatio]', 'isolated')
    return { x, y, width: shownWidth, height, scale: width / shownWidth / density }
  }

  return {
    evaluate,
    async frameOf(source) {
      const { objectId } = await run(source, 'isolated', false)
      if (objectId === undefined) return null
      const { node } = await session.send('DOM.describeNode', { objectId, depth: 0 })
      // The page's element would stay as long as its document.
      session.tell('Runtime.releaseObject', { objectId })
      const closed = node.shadowRoots?.find(({ shadowRootType }) => shadowRootType === 'closed')
      const hidden = closed && {
        backendNodeId: closed.backendNodeId,
        depth: -1,
        pierce: true,
      }
      const frameId = hidden
        ? frameIn((await session.send('DOM.describeNode', hidden)).node)
        : node.frameId
      return all().find((frame) => frame.frameId === frameId) ?? null
    },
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
