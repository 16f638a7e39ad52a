import { inlineHtml, inlineText, type ChipText } from '../../../../shared/documents/inline/render'
import { sharedTranslator } from '../../../lib/i18n'
import { formatDocDate } from '../model/format-date'

export const chipText: ChipText = (kind, value) => {
  if (kind === 'date') return formatDocDate(value)
  return kind === 'user' && value === 'me' ? sharedTranslator('docs')('chip.me') : value
}

/** What an editable text shows for its source. */
export const renderInline = (source: string): string => inlineHtml(source, chipText)

/** The text as a person reads it. */
export const inlinePlainText = (source: string): string => inlineText(source, chipText)
