/*
 * Lays the person's pin choices over the tasks from the server until the two agree. A toggle
 * records the choice, sends it, and takes it back on failure; a new sessions array clears the
 * choices it confirms.
 */
import { useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import type { CodeTask } from '../../lib/code-tasks/status'
import type { CodeTaskActions } from './use-code-task-menu'

type Pins = ReadonlyMap<string, boolean>

const without = (pins: Pins, id: string): Pins => new Map([...pins].filter(([one]) => one !== id))

/** A pin shows at once, and goes back where the server refuses it. */
export function useQuickPins(
  sessions: readonly CodeTask[],
  onSetPinned: CodeTaskActions['onSetPinned'],
  onError: (error: string | null) => void,
) {
  const [chosen, setChosen] = useState<Pins>(new Map())
  const [underWay, setUnderWay] = useState<ReadonlySet<string>>(new Set())
  const [known, setKnown] = useState(sessions)
  // Runs during rendering, so that outdated choices are gone before anything is drawn. setKnown
  // makes the condition false on the next pass, which prevents a loop.
  if (known !== sessions) {
    setKnown(sessions)
    // A choice stays while the server's value is its opposite: chosen true against pinned false is
    // open, against pinned true it is settled. Choices for tasks no longer listed go too.
    const isOpen = ({ id, pinned = false }: CodeTask) => chosen.get(id) === !pinned
    const open = new Set(sessions.filter(isOpen).map(({ id }) => id))
    if (open.size < chosen.size) setChosen(new Map([...chosen].filter(([id]) => open.has(id))))
  }
  const togglePinned = async (task: CodeTask) => {
    // One request per task at a time, so that two answers cannot cross.
    if (underWay.has(task.id)) return
    const pinned = !task.pinned
    onError(null)
    setChosen((pins) => new Map(pins).set(task.id, pinned))
    setUnderWay((ids) => new Set(ids).add(task.id))
    try {
      await onSetPinned(task.id, pinned)
    } catch {
      setChosen((pins) => without(pins, task.id))
      onError(sharedTranslator('code')(`sidebarSessions.errors.${pinned ? 'pin' : 'unpin'}`))
    } finally {
      setUnderWay((ids) => new Set([...ids].filter((id) => id !== task.id)))
    }
  }
  return {
    tasks: sessions.map((task) => {
      const pinned = chosen.get(task.id)
      return pinned === undefined ? task : { ...task, pinned }
    }),
    isPinning: (id: string) => underWay.has(id),
    togglePinned: (task: CodeTask) => void togglePinned(task),
  }
}
