import { randomBytes } from 'node:crypto'
import type { Report } from '../host-page/calls'
import { isolatedHalf, pageHalf } from '../page-scripts'
import type { Session } from '../browser/pipe'
import type { FrameRef, Json, Off, Point, StartupScript } from '../types'
import { drop } from './drop'

/** The hidden world in which our own scripts run beside a page. */
export const HIDDEN_WORLD = 'brisel-shell'

type Message =
  | Report
  | { readonly kind: 'started' }
  | {
      readonly kind: 'request'
      readonly id: number
      readonly channel: string
      readonly args: readonly Json[]
    }
  | {
      readonly kind: 'files'
      readonly id: number
      readonly gesture: 'drop' | 'paste' | 'change'
      readonly at: Point | null
    }

type Handler = (from: FrameRef, ...args: readonly Json[]) => unknown

export interface Bridge {
  handle(channel: string, handler: Handler): Off
  push(channel: string, args: readonly unknown[]): void
}

export interface BridgeOptions {
  readonly session: Session
  readonly startup: StartupScript
  /** The name of the function through which the hidden world reaches this process. */
  readonly binding: string
  /** Where the hidden half asks for the start-up values, and with which words. */
  readonly values: { readonly url: string; readonly secret: string }
  readonly asker: () => FrameRef
  readonly onReport: (report: Report) => void
}

/**
 * Registers both halves of the start-up script and answers their calls. The hidden half goes first:
 * when the other runs, it takes over the wire between them.
 */
export async function installBridge(options: BridgeOptions): Promise<Bridge> {
  const { session, startup, binding, values } = options
  const receiver = secretName()
  const handover = secretName()
  const handlers = new Map<string, Handler>()
  let context: number | null = null

  const toPage = (message: object, contextId = context) => {
    if (contextId === null) return
    session.tell('Runtime.callFunctionOn', {
      functionDeclaration: `(text) => void globalThis.${receiver}.take(text)`,
      arguments: [{ value: JSON.stringify(message) }],
      executionContextId: contextId,
    })
  }
  const answer = async (message: Extract<Message, { kind: 'request' }>, contextId: number) => {
    const { id, channel, args } = message
    try {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler for '${channel}'`)
      toPage(
        { kind: 'answer', id, ok: true, value: await handler(options.asker(), ...args) },
        contextId,
      )
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error)
      toPage({ kind: 'answer', id, ok: false, error: text }, contextId)
    }
  }

  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== binding) return
    const message = JSON.parse(payload) as Message
    if (message.kind === 'started') context = executionContextId
    else if (message.kind === 'request') void answer(message, executionContextId)
    else if (message.kind === 'files')
      void findPaths(session, receiver, message, executionContextId).catch(() => undefined)
    else options.onReport(message)
  })
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    if (executionContextId === context) context = null
  })
  session.on('Runtime.executionContextsCleared', () => {
    context = null
  })

  const isolatedSettings = {
    binding,
    receiver,
    handover,
    valuesUrl: values.url,
    secret: values.secret,
  }
  const pageSettings = { handover, platform: process.platform }
  await Promise.all([
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: binding, executionContextName: HIDDEN_WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName: HIDDEN_WORLD,
      source: inScope([isolatedHalf], `startIsolatedHalf(${JSON.stringify(isolatedSettings)})`),
    }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: inScope(
        [pageHalf],
        `startPageHalf(${JSON.stringify(pageSettings)}, (bridge) => {\n${startup.source}\n})`,
      ),
    }),
  ])
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`'${channel}' has a handler already`)
      handlers.set(channel, handler)
      return () => {
        if (handlers.get(channel) === handler) handlers.delete(channel)
      }
    },
    push: (channel, args) => toPage({ kind: 'push', channel, args }),
  }
}

/** A name that no page can guess. */
export const secretName = () => `_${randomBytes(16).toString('hex')}`

/**
 * Makes one script, with names of its own, of modules and a call of what they hold. Scripts that run
 * ahead of a page can't import, so the modules stand one after the other.
 */
export const inScope = (modules: readonly string[], call: string) => {
  const bodies = modules.map((text) =>
    text.replaceAll(/^import [^']*'.*'$/gm, '').replaceAll(/^export /gm, ''),
  )
  return `(() => {\n'use strict'\n${bodies.join('\n')}\n${call}\n})()`
}

/**
 * Looks up where the files of a held gesture lie, lets the page's half know, and makes a drop or a
 * paste happen again, since the browser ends what belongs to such an event with the event.
 */
async function findPaths(
  session: Session,
  receiver: string,
  { id, gesture, at }: Extract<Message, { kind: 'files' }>,
  executionContextId: number,
): Promise<void> {
  const { result } = await session.send('Runtime.callFunctionOn', {
    functionDeclaration: `(id) => globalThis.${receiver}.filesOf(id)`,
    arguments: [{ value: id }],
    executionContextId,
  })
  const list = result.objectId
    ? await session.send('Runtime.getProperties', {
        objectId: result.objectId,
        ownProperties: true,
      })
    : { result: [] }
  const paths = await Promise.all(
    list.result
      .filter(({ name }) => /^\d+$/.test(name))
      .map(async ({ value }) => {
        if (!value?.objectId) return ''
        const found = session.send('DOM.getFileInfo', { objectId: value.objectId })
        return found.then(
          ({ path }) => path,
          () => '',
        )
      }),
  )
  const released = await session.send('Runtime.callFunctionOn', {
    functionDeclaration: `(id, paths) => globalThis.${receiver}.release(id, paths)`,
    arguments: [{ value: id }, { value: paths }],
    executionContextId,
    returnByValue: true,
  })
  if (released.result.value !== true) return
  if (gesture === 'paste') await pasteAgain(session)
  else if (at) await drop(session, { items: [], files: paths, dragOperationsMask: 1 }, at)
}

async function pasteAgain(session: Session): Promise<void> {
  const key = { key: 'v', code: 'KeyV', windowsVirtualKeyCode: 86 }
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: ['paste'] })
  await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
}
