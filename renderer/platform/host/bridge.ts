import type { Refusal } from '../../../shared/ipc-records'
import type { VekkotronBridge } from '../../../shared/vekkotron'

/**
 * The page can be newer than the shell around it, and the same page also runs in a plain browser:
 * any member of the bridge can be missing, and none is called before a look.
 */
type Bridge = Partial<VekkotronBridge>

declare global {
  interface Window {
    readonly vekkotron?: Bridge
  }
}

const found = typeof window === 'undefined' ? undefined : window.vekkotron

export const isDesktop = typeof found === 'object' && found !== null
export const isWeb = !isDesktop

export const bridge: Bridge = isDesktop && found ? found : {}

type AnyFunction = (...args: never[]) => unknown

/** The members that ask the main process something. */
type Question = {
  [Name in keyof VekkotronBridge]-?: VekkotronBridge[Name] extends (
    ...args: never[]
  ) => Promise<unknown>
    ? Name
    : never
}[keyof VekkotronBridge]

/** The members that take a callback and give back how to end the subscription. */
type Subscription = {
  [Name in keyof VekkotronBridge]-?: VekkotronBridge[Name] extends (listener: never) => () => void
    ? Name
    : never
}[keyof VekkotronBridge]

type Asked<Name extends Question> = Parameters<VekkotronBridge[Name]>
type Answer<Name extends Question> = Awaited<ReturnType<VekkotronBridge[Name]>>

/** A member of the bridge, or nothing where this shell or a plain page does not offer it. */
export function member<Name extends keyof VekkotronBridge>(
  name: Name,
): (VekkotronBridge[Name] & AnyFunction) | undefined {
  const value = bridge[name]
  return typeof value === 'function' ? (value as VekkotronBridge[Name] & AnyFunction) : undefined
}

/** An operation that passes a question on as it is, and has an answer of its own without the member. */
export function ask<Name extends Question, Fallback>(
  name: Name,
  fallback: (...args: Asked<Name>) => Fallback | Promise<Fallback>,
): (...args: Asked<Name>) => Promise<Answer<Name> | Fallback> {
  return (...args) => {
    const call = member(name) as ((...given: Asked<Name>) => Promise<Answer<Name>>) | undefined
    return call?.(...args) ?? Promise.resolve(fallback(...args))
  }
}

/** An operation whose answer nobody needs. It ends when the main process is done. */
export function tell<Name extends Question>(name: Name): (...args: Asked<Name>) => Promise<void> {
  const asked = ask(name, () => undefined)
  return async (...args) => {
    await asked(...args)
  }
}

/** An operation that is not waited for, such as what a person types into a terminal. */
export function send<Name extends Question>(name: Name): (...args: Asked<Name>) => void {
  const asked = ask(name, () => undefined)
  return (...args) => {
    asked(...args).catch(() => undefined)
  }
}

export const nothing = (): void => undefined

/** A subscription. Without the member it never calls back. */
export function listen<Name extends Subscription>(
  name: Name,
): (...args: Parameters<VekkotronBridge[Name]>) => () => void {
  return (...args) => {
    const subscribe = member(name) as
      | ((...given: Parameters<VekkotronBridge[Name]>) => () => void)
      | undefined
    return subscribe?.(...args) ?? nothing
  }
}

/** The refusal of what only the desktop can do. Callers decide by `ok`, never by the words. */
export const unsupported = (): Refusal => ({ ok: false, reason: 'unsupported' })

export const desktopOnly = (reason: string) => (): Refusal => ({ ok: false, reason })
