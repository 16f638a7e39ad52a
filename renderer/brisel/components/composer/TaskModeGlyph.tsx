/*
 * Turns the icon name that a task mode carries into a drawing for Icon, at one fixed size.
 */
import { Telescope } from 'lucide-react'
import { Icon, type IconProps } from '../../../ui'
import type { TaskModeIcon } from '../../lib/task-modes/task-modes'

/**
 * Typed over TaskModeIcon, so a new icon name does not compile until it has its entry.
 */
const DRAWINGS: Readonly<Record<TaskModeIcon, IconProps['of']>> = {
  presentation: 'slides',
  appWindow: 'appWindow',
  phone: 'phone',
  table: 'table',
  chartColumn: 'chartColumn',
  telescope: Telescope,
  gamepad: 'gamepad',
  sparkle: 'spark',
  attach: 'paperclip',
  brain: 'brain',
  edit: 'edit',
}

interface TaskModeGlyphProps {
  readonly of: TaskModeIcon
  readonly className?: string
}

export const TaskModeGlyph = ({ of, className }: TaskModeGlyphProps) => (
  <Icon of={DRAWINGS[of]} size={14} className={className} />
)
