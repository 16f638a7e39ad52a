import type { Translate } from '../../../lib/i18n'

const NAMED = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'fast', 'slow'] as const

export function effortLabel(t: Translate<'models'>, level: string): string {
  const named = NAMED.find((known) => known === level)
  return named ? t(`effort.levels.${named}`) : level.charAt(0).toUpperCase() + level.slice(1)
}
