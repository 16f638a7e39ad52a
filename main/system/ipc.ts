import type { PushChannel, Pushes, RequestChannel, Requests } from '../../shared/ipc-channels'
import type { FrameRef, Json, Off, View } from '../../shell/types'

/**
 * The main process's end of the channels. What answers is there before a page is connected, and each
 * page gets all of it.
 */
type Answer<Channel extends RequestChannel> = ReturnType<Requests[Channel]>
type Arguments<Channel extends RequestChannel> = Parameters<Requests[Channel]>
export type Handler<Channel extends RequestChannel> = (
  ...args: Arguments<Channel>
) => Answer<Channel> | Promise<Answer<Channel>>

const handlers = new Map<RequestChannel, (from: FrameRef, ...args: readonly Json[]) => unknown>()
let page: View | null = null

/** Answers a request that matters by whom it comes from. */
export function answerFrom<Channel extends RequestChannel>(
  channel: Channel,
  handler: (
    from: FrameRef,
    ...args: Arguments<Channel>
  ) => Answer<Channel> | Promise<Answer<Channel>>,
): Off {
  if (handlers.has(channel)) throw new Error(`${channel} is answered already`)
  // What a page sends is only claimed to fit: a handler checks what it relies on.
  handlers.set(channel, (from, ...args) => handler(from, ...(args as Arguments<Channel>)))
  return () => handlers.delete(channel)
}

export function answer<Channel extends RequestChannel>(
  channel: Channel,
  handler: Handler<Channel>,
): Off {
  return answerFrom(channel, (_from, ...args) => handler(...args))
}

/** Answers several requests, for a service that begins and ends with the window. */
export function answerAll(table: {
  readonly [Channel in RequestChannel]?: Handler<Channel>
}): Off {
  const ends = Object.entries(table).map(([channel, handler]) =>
    answer(channel as RequestChannel, handler as Handler<RequestChannel>),
  )
  return () => ends.forEach((end) => end())
}

/** Gives a window's page its answers, and makes it the one that pushes go to. */
export function connectPage(view: View): void {
  for (const [channel, handler] of handlers) view.handle(channel, handler)
  page = view
}

/** Tells the page something. Without a page nobody needs to know. */
export function push<Channel extends PushChannel>(
  channel: Channel,
  ...values: Pushes[Channel]
): void {
  page?.push(channel, ...values)
}

/** For a page whose account is another one now. */
export function reloadPage(): void {
  if (hasPage()) void page?.reload().catch(() => {})
}

/** Whether there is a page to ask or tell. */
export const hasPage = (): boolean => page !== null && !page.gone
