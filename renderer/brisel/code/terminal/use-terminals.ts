import { useEffect, useRef, useState } from 'react'
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { onAnswer } from '../../../lib/on-answer'
import { readStored, removeStored, writeStored } from '../../../lib/storage'
import { codingApi } from '../../api/coding/client'
import { whenRefused } from '../../api/core'
import type { TerminalSnapshot } from '../../api/coding/records/events'
import type { CodeTerminal } from '../../api/coding/records/review'
import type { OpenPanel } from '../places/open-panels'
import { readTerminalShellPreference } from '../../lib/settings/code-mode-preference'
import { endedIfGone } from './connection'

export const MAX_CODE_TERMINALS = 12

const RESTART = { cols: 100, rows: 30 }
/** The stream of a terminal ends a little after the terminal. */
const LAST_WORDS_MS = 1000

const loads = new Map<string, Promise<readonly CodeTerminal[]>>()

/** The terminals of a task, or a first one. Two who ask at once get the same. */
function loadTerminals(sessionId: string): Promise<readonly CodeTerminal[]> {
  const load = async () => {
    const all = await codingApi.terminals(sessionId)
    return all.length > 0 ? all : [await codingApi.createTerminal(sessionId)]
  }
  const known = loads.get(sessionId)
  if (known) return known
  const loading = load().finally(() => loads.delete(sessionId))
  loads.set(sessionId, loading)
  return loading
}

const keyOf = (sessionId: string): string => `verdile-code-terminal:${sessionId}`

function remember(sessionId: string, id: string | null): void {
  if (id === null) removeStored(keyOf(sessionId))
  else writeStored(keyOf(sessionId), id)
}

const unlessGone = <Answer>(work: Promise<Answer>): Promise<Answer | null> =>
  whenRefused([404], null, work)

const without = (all: readonly CodeTerminal[], id: string): readonly CodeTerminal[] =>
  all.filter((one) => one.id !== id)

/**
 * The terminals of one task and what a person does with them. Draw its component anew for each task.
 * @param opened names the terminal in which somebody has just started a program, each time anew
 */
export function useTerminals(sessionId: string, opened: OpenPanel | null) {
  const [terminals, setTerminals] = useState<readonly CodeTerminal[]>([])
  const [activeId, setActiveId] = useState<string | null>(null)
  const [isLoaded, setIsLoaded] = useState(false)
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  const [restarts, setRestarts] = useState(0)
  const ending = useRef(new Set<string>())
  const active = terminals.find(({ id }) => id === activeId)

  const show = (id: string | null): void => {
    setActiveId(id)
    remember(sessionId, id)
  }
  const fail = (failure: unknown, otherwise: PlainTextKey<'code'>): void =>
    setError(messageOf(failure, sharedTranslator('code')(otherwise)))

  useEffect(() => {
    const take = (all: readonly CodeTerminal[]) => {
      const last = readStored(keyOf(sessionId))
      setTerminals(all)
      setActiveId((all.find(({ id }) => id === last) ?? all[0])?.id ?? null)
      setIsLoaded(true)
    }
    return onAnswer(loadTerminals(sessionId), take, (failure) => {
      setIsLoaded(true)
      fail(failure, 'terminal.errors.open')
    })
  }, [sessionId])

  // This panel may not know the terminal yet. If it does, what it shows there is an earlier program.
  useEffect(() => {
    const at = opened?.at
    if (!at || !isLoaded) return undefined
    const find = (all: readonly CodeTerminal[]) => {
      setTerminals(all)
      if (!all.some(({ id }) => id === at)) return fail(null, 'terminal.errors.actionTerminal')
      setActiveId(at)
      remember(sessionId, at)
      setRestarts((count) => count + 1)
    }
    return onAnswer(codingApi.terminals(sessionId), find, (failure) =>
      fail(failure, 'terminal.errors.refresh'),
    )
  }, [sessionId, opened, isLoaded])

  const update = (id: string, changed: Partial<CodeTerminal>): void =>
    setTerminals((all) => all.map((one) => (one.id === id ? { ...one, ...changed } : one)))
  const takeState = (id: string, { status, exit_code: code }: TerminalSnapshot): void =>
    update(id, { status, exit_code: code ?? undefined })

  const act = async (work: () => Promise<void>, otherwise: PlainTextKey<'code'>): Promise<void> => {
    if (isBusy) return
    setIsBusy(true)
    setError('')
    try {
      await work()
    } catch (failure) {
      fail(failure, otherwise)
    } finally {
      setIsBusy(false)
    }
  }
  const endingIt = async <Answer>(id: string, end: Promise<Answer>): Promise<Answer> => {
    ending.current.add(id)
    try {
      return await end
    } finally {
      setTimeout(() => ending.current.delete(id), LAST_WORDS_MS)
    }
  }

  return {
    terminals,
    active,
    isLoaded,
    isBusy,
    error,
    restarts,
    setError,
    show,
    takeState,
    isDisconnectExpected: (id: string) => ending.current.has(id),
    create: () =>
      act(async () => {
        const made = await codingApi.createTerminal(sessionId)
        setTerminals((all) => [...all, made])
        show(made.id)
      }, 'terminal.errors.create'),
    close: (id: string) =>
      act(async () => {
        await endingIt(id, unlessGone(codingApi.deleteTerminal(sessionId, id)))
        const left = without(terminals, id)
        const at = terminals.findIndex((one) => one.id === id)
        setTerminals((all) => without(all, id))
        if (id === activeId) show((left[at] ?? left.at(-1))?.id ?? null)
      }, 'terminal.errors.close'),
    stop: (id: string) =>
      act(async () => {
        const state = await endingIt(id, endedIfGone(codingApi.stopTerminal(sessionId, id)))
        if (state.status !== 'running') takeState(id, state)
      }, 'terminal.errors.stop'),
    restart: (id: string) =>
      act(async () => {
        const { cols, rows } = RESTART
        const shell = readTerminalShellPreference()
        const start = codingApi.startTerminal(sessionId, id, cols, rows, shell)
        const state = await unlessGone(start)
        if (state) takeState(id, state)
        else {
          const made = await codingApi.createTerminal(sessionId)
          setTerminals((all) => all.map((one) => (one.id === id ? made : one)))
          show(made.id)
        }
        setRestarts((count) => count + 1)
      }, 'terminal.errors.restart'),
    async rename(id: string, label: string): Promise<void> {
      setError('')
      try {
        update(id, await codingApi.renameTerminal(sessionId, id, label))
      } catch (failure) {
        fail(failure, 'terminal.errors.rename')
      }
    },
  }
}
