import { shownDay } from '../../../../shared/documents/shown-day'
import { currentUiLocale } from '../../../lib/i18n'

/** A day as people write it. Anything else stays as it is. */
export const formatDocDate = (value: string): string => shownDay(value, currentUiLocale())
