/*
 * The whole chip is one button, so a click on its glyph, its cross or its text calls onClear
 * alike.
 */
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import type { TaskMode } from '../../lib/task-modes/task-modes'
import { TaskModeGlyph } from './TaskModeGlyph'
import './composer.css'

interface TaskModeChipProps {
  readonly mode: TaskMode
  readonly onClear?: () => void
}

/** Says what kind of task the next message asks for, and takes that back. */
export function TaskModeChip({ mode, onClear }: TaskModeChipProps) {
  // The spoken name takes chipNoun where the mode has one and otherwise chipLabel, while the
  // visible text stays chipLabel in both cases.
  const t = useTexts('chat')
  return (
    <button
      type="button"
      className="composer-chip task-mode-chip"
      aria-label={t('composer.removeMode', { mode: mode.chipNoun ?? mode.chipLabel })}
      onClick={onClear}
    >
      <TaskModeGlyph of={mode.icon} className="mode-icon" />
      <Icon of="close" size={14} className="mode-close" />
      <span className="cut">{mode.chipLabel}</span>
    </button>
  )
}
