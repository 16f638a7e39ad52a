/** How much the agent of a code task may do without asking. */
import type { Translate } from '../../../../lib/i18n'

/** From the least to the most, each with the name of its texts. */
export const PERMISSION_LEVELS = [
  { value: 'read_only', text: 'readOnly' },
  { value: 'supervised', text: 'supervised' },
  { value: 'workspace', text: 'workspace' },
  { value: 'full_access', text: 'fullAccess' },
] as const

export type PermissionLevel = (typeof PERMISSION_LEVELS)[number]['value']

export const isPermissionLevel = (value: unknown): value is PermissionLevel =>
  PERMISSION_LEVELS.some((level) => level.value === value)

/** Nobody can go back to reading alone: it is offered only where it is in force. */
export const permissionOptions = (current: string, t: Translate<'code'>) =>
  PERMISSION_LEVELS.filter(({ value }) => value !== 'read_only' || value === current).map(
    ({ value, text }) => ({
      value,
      label: t(`permissions.${text}.label`),
      description: t(`permissions.${text}.title`),
    }),
  )
