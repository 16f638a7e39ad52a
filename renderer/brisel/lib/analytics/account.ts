/** Money, plans and organisations. */
import { startSurfaceValue } from '../../../lib/hosted/hosted-links'
import { armBillingReturnWatch } from '../../../lib/hosted/plan-signals'
import { send } from './capture'

type Text = string | null | undefined

export const trackTokenCapHit = (reason?: Text): void =>
  send('token_cap_hit', { reason: reason || 'token_limit' })

/** @param trigger the place, or the refusal, that led there */
export function trackBillingOpened(trigger?: Text, workspaceMode?: Text, kind?: Text): void {
  armBillingReturnWatch()
  send('billing_opened', {
    trigger: trigger || 'unknown',
    ...(workspaceMode && { workspace_mode: workspaceMode }),
    ...(kind && { kind }),
  })
}

export function trackUpgradeClicked(placement?: Text, tier?: Text, fromTier?: Text): void {
  armBillingReturnWatch()
  send('upgrade_clicked', {
    placement: placement || 'unknown',
    start_surface: startSurfaceValue(placement),
    ...(tier && { tier }),
    ...(fromTier && { from_tier: fromTier }),
  })
}

export const trackKeyProvisioningRefused = (outcome?: Text): void =>
  send('key_provisioning_refused', { outcome: outcome || 'unknown' })

export const trackOrganizationChanged = ({
  fromKind,
  toKind,
  cause,
}: {
  readonly fromKind?: Text
  readonly toKind?: Text
  readonly cause?: Text
}): void =>
  send('organization_changed', {
    from_kind: fromKind,
    to_kind: toKind,
    cause: cause || 'outside_app',
  })

export const trackMenuApiKeysClicked = (): void => send('menu_api_keys_clicked')
export const trackMenuApiDocsClicked = (): void => send('menu_api_docs_clicked')
