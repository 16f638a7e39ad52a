/** Where a task works: in the person's own folder, or in a copy beside it. */
import type { PlainTextKey } from '../../../../lib/i18n'
import { readStored, writeStored } from '../../../../lib/storage'
import type { WorkspaceModeOptions } from '../../../api/coding/records/computers'
import { workspaceModeReason } from '../../../api/coding/workspace-mode-reason'

/**
 * Shape each entry of the table must satisfy; the text keys are checked against the 'code' texts
 * at compile time.
 */
interface ModeTexts {
  readonly value: string
  readonly label: PlainTextKey<'code'>
  readonly title: PlainTextKey<'code'>
}

/**
 * The single source for the menu, the type and the guard below. 'as const' keeps the values
 * literal; without it WorkspaceMode would widen to string.
 */
export const WORKSPACE_MODES = [
  { value: 'in_place', label: 'workspaceMode.local.label', title: 'workspaceMode.local.title' },
  {
    value: 'worktree',
    label: 'workspaceMode.worktree.label',
    title: 'workspaceMode.worktree.title',
  },
] as const satisfies readonly ModeTexts[]

export type WorkspaceMode = (typeof WORKSPACE_MODES)[number]['value']

/**
 * Needed wherever a mode arrives as a plain string: from storage, a project's settings, the
 * options of a computer or a menu.
 */
export const isWorkspaceMode = (value: unknown): value is WorkspaceMode =>
  WORKSPACE_MODES.some((mode) => mode.value === value)

/** Until somebody knows better. */
export const FALLBACK_MODES: WorkspaceModeOptions = {
  supported: ['worktree'],
  default: 'worktree',
  can_initialize_git: false,
}

interface ModeWishes {
  /** What the person chose for this very place. */
  readonly explicit: WorkspaceMode | null
  readonly projectDefault: string | undefined
  /** What the person chose last, wherever that was. */
  readonly remembered: WorkspaceMode | null
}

/**
 * Takes the first wish that is supported, else the usual mode. A valid project default takes the
 * place of the remembered mode rather than standing before it: with 'in_place' as project default,
 * 'worktree' remembered and ['worktree'] supported, the wishes are [null, 'in_place'], none fits,
 * and the result comes from the usual mode.
 */
export function chooseWorkspaceMode(
  { supported, default: usual }: Pick<WorkspaceModeOptions, 'supported' | 'default'>,
  { explicit, projectDefault, remembered }: ModeWishes,
): WorkspaceMode {
  const wishes = [explicit, isWorkspaceMode(projectDefault) ? projectDefault : remembered]
  const possible = wishes.find((mode) => mode !== null && supported.includes(mode))
  return possible ?? (isWorkspaceMode(usual) ? usual : 'worktree')
}

export const worktreeReason = (options: WorkspaceModeOptions): string =>
  workspaceModeReason(
    options.worktree_unavailable_code,
    options.worktree_unavailable_folder,
    options.worktree_unavailable_reason ?? '',
  )

export const inPlaceReason = (options: WorkspaceModeOptions): string =>
  workspaceModeReason(
    options.in_place_unavailable_code,
    options.in_place_unavailable_folder,
    options.in_place_unavailable_reason ?? '',
  )

const REMEMBERED = 'verdile-code:workspace-mode'

/**
 * Stored text may be absent or name a mode that is no longer in the table; both give null, which
 * chooseWorkspaceMode reads as no wish.
 */
export function rememberedWorkspaceMode(): WorkspaceMode | null {
  const mode = readStored(REMEMBERED)
  return isWorkspaceMode(mode) ? mode : null
}

export const rememberWorkspaceMode = (mode: WorkspaceMode): boolean => writeStored(REMEMBERED, mode)
