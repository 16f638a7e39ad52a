/*
 * Maps the key of a usage action to the hosted page that serves it. Tier and organization context
 * shape the upgrade link alone; the other pages are fixed, and being a billing owner decides which
 * of them opens.
 */
import {
  BILLING_AUTO_TOP_UP_URL,
  BILLING_EXHAUSTED_URL,
  BILLING_URL,
  type OrganizationContext,
  upgradeUrl,
} from '../../../lib/hosted/hosted-links'
import type { UsageAction } from './usage-texts'

interface UsageActionPlace extends OrganizationContext {
  readonly isBillingOwner?: boolean
}

/** The page of the hosted service where an action is done. Only owners can add money. */
export function usageActionUrl(
  { key, tier }: Pick<UsageAction, 'key' | 'tier'>,
  { isBillingOwner = false, ...context }: UsageActionPlace = {},
): string {
  // There is no default, so a new key without a case fails the type check.
  switch (key) {
    case 'upgrade':
      return upgradeUrl(tier, context)
    case 'addFunds':
      return isBillingOwner ? BILLING_EXHAUSTED_URL : BILLING_URL
    case 'setUpAutoTopUp':
    case 'manageAutoTopUp':
      return isBillingOwner ? BILLING_AUTO_TOP_UP_URL : BILLING_URL
    case 'viewUsage':
    case 'updatePaymentMethod':
      return BILLING_URL
  }
}
