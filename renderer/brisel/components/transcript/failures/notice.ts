import { sharedTranslator } from '../../../../lib/i18n'
import type { PaidTier } from '../../../../lib/hosted/plan-tiers'
import type { ModelCatalog } from '../../../lib/models/model-catalog'
import type { DisplayMessage } from '../../../lib/turn/types'
import type { UsageRecord } from '../../../lib/usage/usage-record'

/** What a notice offers to do. The first that is marked is the way on. */
export type NoticeAction = { readonly primary?: boolean; readonly label?: string } & (
  | { readonly to: 'retry' | 'switchToRuv' | 'openSettings' }
  /** A page of the hosted service. */
  | { readonly to: 'console'; readonly url: string; readonly label: string }
  | { readonly to: 'upgrade'; readonly tier: PaidTier; readonly placement: string }
)

/** What went wrong, what is safe, and the way on. */
export interface Notice {
  readonly kind: string
  readonly title: string
  readonly body?: string | null
  readonly actions?: readonly NoticeAction[]
}

export interface NoticeFacts {
  readonly message: DisplayMessage
  /** The last message can be sent again, and sent again on the house's model. */
  readonly canRetry: boolean
  readonly canSwitchToRuv: boolean
  readonly model: string | null
  readonly modelLabels?: ModelCatalog['modelLabels']
  readonly productName: string
  readonly usage: UsageRecord | null
  readonly canOffer: (tier: unknown) => tier is PaidTier
}

/** An id in one word reads better with a capital. */
export function failedModelName({ message: { failedModel }, modelLabels }: NoticeFacts): string {
  const label = failedModel ? (modelLabels?.[failedModel] ?? failedModel) : ''
  const name = label || sharedTranslator('chat')('chatView.model.thisModel')
  return /\s/.test(name) ? name : name.charAt(0).toUpperCase() + name.slice(1)
}
