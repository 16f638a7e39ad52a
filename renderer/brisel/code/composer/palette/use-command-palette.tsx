import { type KeyboardEvent, type ReactNode, useState } from 'react'
import type { AgentCommand } from '../../../api/coding/records/computers'
import type { SkillLibraryItem } from '../../../api/coding/records/skills'
import type { TextMenu } from '../../../components/composer/text/TextField'
import { slashQueryOf } from '../composer-state'
import { CommandPalette, PALETTE_ID } from './CommandPalette'
import { commandPaletteSkills, type PaletteItem } from './palette-items'
import { useCodeSkillLibrary } from './use-skill-library'

export interface CommandPaletteOptions {
  readonly text: string
  readonly projectId: string | null
  readonly agentLabel: string
  readonly commands: readonly AgentCommand[]
  readonly dropsDown?: boolean
  readonly setText: (text: string) => void
  /** Types another text in place of the one that is there, and goes on there. */
  readonly write: (text: string) => void
  readonly onChoose: (item: PaletteItem) => void
  readonly onView: (skill: SkillLibraryItem) => void
}

interface OpenPalette {
  readonly isOpen: boolean
  /** What a key does here, while the prompt has the focus. */
  readonly actOf: (event: Pick<KeyboardEvent, 'key' | 'shiftKey'>) => (() => void) | undefined
  readonly fieldProps: TextMenu['fieldProps']
  readonly element: ReactNode
}

/** The skills and commands that fit what stands after the slash of a prompt. */
export function useCommandPalette(options: CommandPaletteOptions): OpenPalette {
  const { text, projectId, commands, write, onChoose } = options
  const slash = slashQueryOf(text)
  const { page } = useCodeSkillLibrary(projectId)
  const items = commandPaletteSkills(commands, slash, page.items)
  const [picked, setPicked] = useState({ slash, index: 0 })
  const index = picked.slash === slash ? Math.min(picked.index, items.length - 1) : 0
  const pick = (next: number) => setPicked({ slash, index: (next + items.length) % items.length })
  const item = items[index]
  return {
    isOpen: slash !== null,
    actOf({ key, shiftKey }) {
      if (slash === null) return undefined
      if (key === 'Escape') return () => write('')
      if (!item) return undefined
      if (key === 'ArrowDown') return () => pick(index + 1)
      if (key === 'ArrowUp') return () => pick(index - 1)
      return !shiftKey && (key === 'Enter' || key === 'Tab') ? () => onChoose(item) : undefined
    },
    fieldProps: item ? fieldPropsOf(PALETTE_ID, index) : {},
    element: slash !== null && (
      <CommandPalette
        dropsDown={options.dropsDown}
        items={items}
        query={slash}
        index={index}
        agentLabel={options.agentLabel}
        onQuery={(query) => options.setText(`/${query}`)}
        onIndex={pick}
        onChoose={onChoose}
        onView={options.onView}
        onDismiss={() => write('')}
      />
    ),
  }
}

/** Of a field that keeps the focus while a list below or above it has the keys. */
export const fieldPropsOf = (listId: string, index: number): TextMenu['fieldProps'] => ({
  'aria-autocomplete': 'list',
  'aria-controls': listId,
  'aria-activedescendant': `${listId}-${index}`,
})

/** A menu over a text whose keys are known by what they do. Those with a modifier are never for it. */
export const takingKeys =
  (actOf: (event: KeyboardEvent<HTMLTextAreaElement>) => (() => void) | undefined) =>
  (event: KeyboardEvent<HTMLTextAreaElement>): boolean => {
    const act = event.ctrlKey || event.metaKey || event.altKey ? undefined : actOf(event)
    if (!act) return false
    event.preventDefault()
    act()
    return true
  }
