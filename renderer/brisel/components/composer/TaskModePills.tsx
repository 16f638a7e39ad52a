/*
 * Draws a row of buttons, one for each task mode it is given, and hands the mode that was clicked
 * back through onPick. It keeps no state: which mode is chosen is the parent's to know.
 */
import { useTexts } from '../../../lib/i18n'
import type { TaskModeIcon } from '../../lib/task-modes/task-modes'
import { TaskModeGlyph } from './TaskModeGlyph'
import './task-mode-pills.css'

interface Pill {
  readonly id: string
  readonly icon: TaskModeIcon
  readonly pillLabel: string
  readonly hint?: string
}

/**
 * Generic, so that onPick receives the caller's own full mode type and not just the four fields of
 * Pill.
 */
interface TaskModePillsProps<Mode extends Pill> {
  readonly modes: readonly Mode[]
  readonly onPick: (mode: Mode) => void
  readonly label?: string
}

/** Kinds of work to begin with. */
export function TaskModePills<Mode extends Pill>(props: TaskModePillsProps<Mode>) {
  const { modes, onPick, label } = props
  const t = useTexts('chat')
  return (
    <fieldset className="modes" aria-label={label ?? t('taskModes.pillsAriaLabel')}>
      {modes.map((mode, index) => (
        <button
          key={mode.id}
          type="button"
          className="mode comes-in"
          title={mode.hint}
          style={{ animationDelay: `${index * 20}ms` }}
          onClick={() => onPick(mode)}
        >
          <TaskModeGlyph of={mode.icon} />
          <span className="cut">{mode.pillLabel}</span>
        </button>
      ))}
    </fieldset>
  )
}
