import { useEffect, useEffectEvent, useState } from 'react'
import {
  orgDisplayName,
  organizationLabel,
  type QuorlOrg,
} from '../../../../../shared/hosted/quorl-orgs'
import { sharedTranslator, useTexts } from '../../../../lib/i18n'
import { readable } from '../../../../lib/message-of'
import { orgIconOverrides } from '../../../../lib/look/org-icons'
import { useStore } from '../../../../lib/store'
import { hasUserTyped } from '../../../../lib/page/user-typed'
import { host } from '../../../../platform/host'
import { Icon, Spinner, type MenuEntry } from '../../../../ui'
import { useOrganizations, type SwitchOutcome } from '../../../state/account/use-organizations'
import {
  claimLandingAttempt,
  detectOrganizationChange,
  landingTarget,
  readLastOrganization,
  recordOrgSwitchIntent,
  rememberLastOrganization,
  type SwitchCause,
} from '../../../lib/account/organization-visits'
import { countRunningWork } from '../../../state/account/running-work'
import { confirm } from '../../../state/dialogs'
import type { CurrentUser } from '../../../lib/account/user'
import { trackOrganizationChanged } from '../../../lib/analytics'
import { notify } from '../../../state/store/toasts'
import { OrgIcon } from './pictures'

/** Covers the page, which is about to load anew. */
async function showChangingOrganizationDialog(
  to: string,
  change: (to: string) => Promise<SwitchOutcome>,
): Promise<void> {
  const dialog = document.createElement('dialog')
  dialog.className = 'changing-organization'
  dialog.textContent = sharedTranslator('shell')('userMenu.changingOrg')
  dialog.setAttribute('closedby', 'none')
  document.body.append(dialog)
  dialog.showModal()
  const { reloadRequired, reloadQueued } = await change(to)
  if (!reloadRequired || reloadQueued === false) dialog.remove()
}

/** On the desktop one server works for all organisations, and begins anew with each change. */
async function mayStopTasks(): Promise<boolean> {
  const count = await countRunningWork()
  if (count === 0) return true
  const t = sharedTranslator('shell')
  return confirm({
    title: t('userMenu.stopTasks.title', { count }),
    message: t('userMenu.stopTasks.message'),
    confirmLabel: t('userMenu.stopTasks.confirm'),
    destructive: true,
  })
}

/** The person's organisations, and how they go from one to another. */
function usePickedOrganization(subject: string | null) {
  const t = useTexts('shell')
  const { orgs, activeOrg, switching, switchOrg } = useOrganizations(subject)
  const [awaited, setAwaited] = useState<string | null>(null)

  const change = async (to: string, cause: SwitchCause): Promise<SwitchOutcome> => {
    const withdraw = subject ? recordOrgSwitchIntent(subject, to, cause) : null
    const outcome = await switchOrg(to)
    if (!outcome.ok && !outcome.reloadRequired) withdraw?.()
    return outcome
  }
  useVisits(subject, orgs, activeOrg, (to) => change(to, 'landing'))

  const pick = async (to: string): Promise<void> => {
    if (host.isDesktop && !(await mayStopTasks())) return
    setAwaited(to)
    const outcome = await change(to, 'menu')
    setAwaited(null)
    if (outcome.ok || outcome.reloadRequired) {
      if (subject) rememberLastOrganization(subject, to)
      return
    }
    const reason = 'error' in outcome ? outcome.error : undefined
    notify({ type: 'danger', title: readable(reason) || t('userMenu.switchOrgFailed') })
  }
  return { orgs, activeOrg, switching, awaited, pick }
}

/** The organisations of the signed-in person, as the rows of their menu. */
export function useOrganizationMenu(user: CurrentUser) {
  const t = useTexts('shell')
  const appTexts = useTexts('app')
  const icons = useStore(orgIconOverrides)
  const { orgs, activeOrg, switching, awaited, pick } = usePickedOrganization(user.sub)
  const label = organizationLabel(activeOrg, appTexts) ?? orgDisplayName(user.org, appTexts)
  const iconOf = ({ id, iconUrl }: QuorlOrg): string | undefined => icons[id] ?? iconUrl
  const check = <Icon of="check" size={14} />
  const rows: readonly MenuEntry[] = orgs.map((org) => {
    const name = organizationLabel(org, appTexts) ?? org.id
    const isActive = org === activeOrg
    return {
      id: `organization-${org.id}`,
      label: name,
      title: name,
      icon: <OrgIcon iconUrl={iconOf(org)} label={name} size={14} />,
      hint:
        org.id === awaited ? (
          <output aria-label={t('userMenu.changingOrg')}>
            <Spinner />
          </output>
        ) : (
          isActive && check
        ),
      disabled: isActive || switching,
      aria: { 'aria-current': isActive },
      keepOpen: true,
      onClick: () => void pick(org.id),
    }
  })
  // What the sign-in told stands until the list is there.
  const known: MenuEntry = label !== null && {
    id: 'organization-active',
    label,
    icon: <OrgIcon iconUrl={null} label={label} size={14} />,
    hint: check,
    disabled: true,
    aria: { 'aria-current': true },
  }
  return {
    label,
    iconUrl: activeOrg && iconOf(activeOrg),
    organizationId: activeOrg?.id ?? user.orgId,
    rows: rows.length > 0 || !known ? rows : [known],
  }
}

/** Notes where the person works, and brings them back there when they begin elsewhere. */
function useVisits(
  subject: string | null,
  orgs: readonly QuorlOrg[],
  active: QuorlOrg | null,
  land: (to: string) => Promise<SwitchOutcome>,
): void {
  const begin = useEffectEvent((person: string) => {
    // The desktop has chosen one that can pay when the person signed in.
    if (host.isDesktop || hasUserTyped()) return
    const target = landingTarget(orgs, active?.id ?? null, readLastOrganization(person))
    if (target && claimLandingAttempt(person)) void showChangingOrganizationDialog(target, land)
  })
  useEffect(() => {
    if (!subject) return
    const seen = active && detectOrganizationChange(subject, active)
    if (seen) trackOrganizationChanged(seen)
    if (active && !active.isPersonal) rememberLastOrganization(subject, active.id)
    else begin(subject)
  }, [subject, orgs, active])
}
