import type { KeyboardEvent } from 'react'
import type { CodingSession, PromptReference } from '../../api/coding/records/session'
import type { TextMenu } from '../../components/composer/text/TextField'
import { isOneLine } from '../../components/composer/text/visual-line'
import { useAgentLabel } from '../../state/data/agent-catalog'
import { mentionQueryOf } from './composer-state'
import { MENTIONS_ID, MentionMenu } from './MentionMenu'
import {
  type CommandPaletteOptions,
  fieldPropsOf,
  takingKeys,
  useCommandPalette,
} from './palette/use-command-palette'
import { useMentions } from './use-mentions'
import { usePromptHistory } from './use-prompt-history'

interface PromptMenusOptions extends Omit<CommandPaletteOptions, 'projectId' | 'agentLabel'> {
  readonly session: CodingSession
  readonly history: readonly string[]
  readonly onMention: (file: PromptReference) => void
}

const isOnFirstLine = (field: HTMLTextAreaElement): boolean =>
  !field.value.slice(0, field.selectionStart).includes('\n') &&
  isOneLine(field, 0, field.selectionStart)

/**
 * What opens over the prompt of a code task, and who gets its keys: the files that are mentioned come
 * before skills and commands, and those before earlier prompts.
 */
export function usePromptMenus(options: PromptMenusOptions): TextMenu {
  const { session, text, write, onMention } = options
  const palette = useCommandPalette({
    ...options,
    projectId: session.project_id ?? null,
    agentLabel: useAgentLabel(session.engine_id),
  })
  const mention = palette.isOpen ? null : mentionQueryOf(text)
  const mentions = useMentions(session.id, mention)
  const history = usePromptHistory(options.history, text, write)

  const file = mentions.results[mentions.index]
  const actOf = (event: KeyboardEvent<HTMLTextAreaElement>): (() => void) | undefined => {
    const { key, shiftKey } = event
    // A command that was sent before opens the palette, which nobody asked for.
    if (history.isBrowsing && !shiftKey) {
      if (key === 'ArrowUp') return history.older
      if (key === 'ArrowDown') return history.newer
    }
    const chooses = !shiftKey && (key === 'Enter' || key === 'Tab')
    if (mention !== null && file) {
      if (key === 'ArrowDown') return () => mentions.move(1)
      if (key === 'ArrowUp') return () => mentions.move(-1)
      if (key === 'Escape') return mentions.close
      if (chooses) return () => onMention(file)
    }
    // It is meant for a file that is still looked for, and must not send half a message.
    if (mention && mentions.isSearching && chooses) return () => {}
    if (palette.isOpen) return palette.actOf(event)
    if (mention !== null || shiftKey || key !== 'ArrowUp') return undefined
    // Within a long prompt the arrow keys move the caret.
    const leadsBack = options.history.length > 0 && isOnFirstLine(event.currentTarget)
    return leadsBack ? history.older : undefined
  }

  return {
    takesKey: takingKeys(actOf),
    fieldProps:
      mention !== null && file ? fieldPropsOf(MENTIONS_ID, mentions.index) : palette.fieldProps,
    element:
      mention === null ? (
        palette.element
      ) : (
        <MentionMenu results={mentions.results} index={mentions.index} onChoose={onMention} />
      ),
  }
}
