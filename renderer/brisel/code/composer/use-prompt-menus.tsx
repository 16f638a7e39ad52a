import { type KeyboardEvent, useState } from 'react'
import type { AgentCommand } from '../../api/coding/records/computers'
import type { CodingSession, PromptReference } from '../../api/coding/records/session'
import type { SkillLibraryItem } from '../../api/coding/records/skills'
import type { TextMenu } from '../../components/composer/text/TextField'
import { mentionQueryOf, slashQueryOf } from './composer-state'
import { MENTIONS_ID, MentionMenu } from './MentionMenu'
import { CommandPalette, PALETTE_ID } from './palette/CommandPalette'
import { commandPaletteSkills, type PaletteItem } from './palette/palette-items'
import { useCodeSkillLibrary } from './palette/use-skill-library'
import { useMentions } from './use-mentions'
import { usePromptHistory } from './use-prompt-history'

interface PromptMenusOptions {
  readonly session: CodingSession
  readonly text: string
  readonly commands: readonly AgentCommand[]
  readonly history: readonly string[]
  readonly setText: (text: string) => void
  /** Types another text in place of the one that is there, and goes on there. */
  readonly write: (text: string) => void
  readonly onMention: (file: PromptReference) => void
  readonly onChoose: (item: PaletteItem) => void
  readonly onView: (skill: SkillLibraryItem) => void
}

const agentLabelOf = ({ engine_id: id }: CodingSession): string => (id === 'codex' ? 'Codex' : id)

const isOnFirstLine = ({ value, selectionStart }: HTMLTextAreaElement): boolean =>
  !value.slice(0, selectionStart).includes('\n')

/**
 * What opens over the prompt of a code task, and who gets its keys: the files that are mentioned come
 * before skills and commands, and those before earlier prompts.
 */
export function usePromptMenus(options: PromptMenusOptions): TextMenu {
  const { session, text, commands, write, onMention, onChoose } = options
  const slash = slashQueryOf(text)
  const mention = slash === null ? mentionQueryOf(text) : null
  const mentions = useMentions(session.id, mention)
  const { page } = useCodeSkillLibrary(session.project_id ?? null)
  const items = commandPaletteSkills(commands, slash, page.items)
  const [picked, setPicked] = useState({ slash, index: 0 })
  const index = picked.slash === slash ? Math.min(picked.index, items.length - 1) : 0
  const pick = (next: number) => setPicked({ slash, index: (next + items.length) % items.length })
  const history = usePromptHistory(options.history, text, write)

  const file = mentions.results[mentions.index]
  const item = items[index]
  const actOf = (event: KeyboardEvent<HTMLTextAreaElement>): (() => void) | undefined => {
    const { key, shiftKey } = event
    if (mention !== null && file) {
      if (key === 'ArrowDown') return () => mentions.move(1)
      if (key === 'ArrowUp') return () => mentions.move(-1)
      if (key === 'Escape') return mentions.close
      if (!shiftKey && (key === 'Enter' || key === 'Tab')) return () => onMention(file)
    }
    if (slash !== null) {
      if (key === 'Escape') return () => write('')
      if (!item) return undefined
      if (key === 'ArrowDown') return () => pick(index + 1)
      if (key === 'ArrowUp') return () => pick(index - 1)
      if (!shiftKey && (key === 'Enter' || key === 'Tab')) return () => onChoose(item)
      return undefined
    }
    if (mention !== null || shiftKey) return undefined
    // Within a long prompt the arrow keys move the caret.
    const leadsBack = history.isBrowsing || isOnFirstLine(event.currentTarget)
    if (key === 'ArrowUp' && leadsBack && options.history.length > 0) return history.older
    return key === 'ArrowDown' && history.isBrowsing ? history.newer : undefined
  }

  return {
    takesKey(event) {
      const act = event.ctrlKey || event.metaKey || event.altKey ? undefined : actOf(event)
      if (!act) return false
      event.preventDefault()
      act()
      return true
    },
    fieldProps:
      mention !== null && file
        ? fieldPropsOf(MENTIONS_ID, mentions.index)
        : item
          ? fieldPropsOf(PALETTE_ID, index)
          : {},
    element:
      slash === null ? (
        mention !== null && (
          <MentionMenu results={mentions.results} index={mentions.index} onChoose={onMention} />
        )
      ) : (
        <CommandPalette
          items={items}
          query={slash}
          index={index}
          agentLabel={agentLabelOf(session)}
          onQuery={(query) => options.setText(`/${query}`)}
          onIndex={pick}
          onChoose={onChoose}
          onView={options.onView}
          onDismiss={() => write('')}
        />
      ),
  }
}

const fieldPropsOf = (id: string, index: number): TextMenu['fieldProps'] => ({
  'aria-autocomplete': 'list',
  'aria-controls': id,
  'aria-activedescendant': `${id}-${index}`,
})
