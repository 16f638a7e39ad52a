/*
 * Offers skills and commands while the text of a new task is a slash query. The text alone decides
 * whether the palette is open, so closing it means writing other text. The hook returns what the
 * text field needs: a key handler to ask first, accessibility attributes and the palette itself.
 * Keys and pointer share pick and choose, so both act alike.
 */
import { type KeyboardEvent, useState } from 'react'
import type { AgentCommand } from '../../api/coding/records/computers'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import type { TextMenu } from '../../components/composer/text/TextField'
import { slashQueryOf } from '../composer/composer-state'
import { CommandPalette, PALETTE_ID } from '../composer/palette/CommandPalette'
import { commandPaletteSkills, type PaletteItem } from '../composer/palette/palette-items'
import { useCodeSkillLibrary } from '../composer/palette/use-skill-library'

interface TaskPaletteOptions {
  readonly text: string
  readonly projectId: string | null
  readonly agentLabel: string
  readonly commands: readonly AgentCommand[]
  readonly setText: (text: string) => void
  /** Types another text in place of the one that is there, and goes on there. */
  readonly write: (text: string) => void
  readonly onTogglePlan: () => void
  readonly onView: (skill: SkillLibraryItem) => void
}

/** The skills and commands that a new task can begin with, below the line that is being written. */
export function useTaskPalette(options: TaskPaletteOptions): TextMenu {
  const { text, projectId, commands, write } = options
  const slash = slashQueryOf(text)
  const { page } = useCodeSkillLibrary(projectId)
  const items = commandPaletteSkills(commands, slash, page.items)
  // The slash query is stored beside the index, so a pick made for '/a' does not carry over to
  // '/ab'; a changed query starts at the first item.
  const [picked, setPicked] = useState({ slash, index: 0 })
  // The list can shrink under the same query when the skills or commands change: a picked index of
  // 4 with 3 items left becomes 2.
  const index = picked.slash === slash ? Math.min(picked.index, items.length - 1) : 0
  // Adding the length before the remainder wraps both ways. Of 3 items, up from 0 gives (-1 + 3) %
  // 3 = 2, and down from 2 gives 0.
  const pick = (next: number) => setPicked({ slash, index: (next + items.length) % items.length })

  // A trailing space is written where more text is expected: after a skill, or a command with an
  // argument hint. A client command leaves no text, as it takes effect here at once.
  const choose = (item: PaletteItem) => {
    if (item.kind === 'skill') write(`${item.invocation} `)
    else if (item.command.action === 'client') {
      options.onTogglePlan()
      write('')
    } else write(item.argumentHint ? `${item.invocation} ` : item.invocation)
  }
  const item = items[index]
  // Returns the action instead of running it, so takesKey can tell whether the key is taken before
  // anything happens. Shift with Enter or Tab yields none and stays with the field.
  const actOf = ({ key, shiftKey }: KeyboardEvent): (() => void) | undefined => {
    // With no matching item even Escape and Enter are left to the field.
    if (slash === null || !item) return undefined
    if (key === 'Escape') return () => write('')
    if (key === 'ArrowDown') return () => pick(index + 1)
    if (key === 'ArrowUp') return () => pick(index - 1)
    return !shiftKey && (key === 'Enter' || key === 'Tab') ? () => choose(item) : undefined
  }
  return {
    takesKey(event) {
      // Combinations with Ctrl, Meta or Alt are not the palette's, so they pass through untouched.
      const act = event.ctrlKey || event.metaKey || event.altKey ? undefined : actOf(event)
      if (act) event.preventDefault()
      act?.()
      return act !== undefined
    },
    fieldProps: item
      ? {
          'aria-autocomplete': 'list',
          'aria-controls': PALETTE_ID,
          'aria-activedescendant': `${PALETTE_ID}-${index}`,
        }
      : {},
    element: slash !== null && (
      <CommandPalette
        dropsDown
        items={items}
        query={slash}
        index={index}
        agentLabel={options.agentLabel}
        onQuery={(query) => options.setText(`/${query}`)}
        onIndex={pick}
        onChoose={choose}
        onView={options.onView}
        onDismiss={() => write('')}
      />
    ),
  }
}
