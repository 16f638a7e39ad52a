/** What an organisation lets a person share. */
import {
  isIdOrganizationName,
  organizationLabel,
  type QuorlOrg,
} from '../../../../shared/hosted/quorl-orgs'
import { sharedTranslator } from '../../../lib/i18n'
import type { ShareKind } from './audience'

export interface SharingCapabilities {
  readonly enabled: boolean
  readonly canShareSkillsOrg: boolean
  readonly canWriteSkillsOrg: boolean
  readonly canShareArtifactsOrg: boolean
  /** False where the hosted service did not answer when it was asked. */
  readonly permissionsKnown: boolean
  readonly teamsKnown: boolean
}

export const DEFAULT_SHARING_CAPABILITIES: SharingCapabilities = {
  enabled: false,
  canShareSkillsOrg: false,
  canWriteSkillsOrg: false,
  canShareArtifactsOrg: false,
  permissionsKnown: true,
  teamsKnown: true,
}

export const canShareWithOrg = (capabilities: SharingCapabilities, kind: ShareKind): boolean =>
  kind === 'artifact' ? capabilities.canShareArtifactsOrg : capabilities.canShareSkillsOrg

/** Why somebody cannot share with everyone. Null when they can. */
export function orgShareBlockedHint(
  capabilities: SharingCapabilities,
  kind: ShareKind,
): string | null {
  if (canShareWithOrg(capabilities, kind)) return null
  const t = sharedTranslator('projects')
  if (!capabilities.permissionsKnown) return t('messages.orgSharing.verdileUnreachableHint')
  return kind === 'artifact'
    ? t('messages.orgSharing.orgArtifactShareWithheldHint')
    : t('messages.orgSharing.orgAdminOnlyHint')
}

/**
 * The organisation's name in a sentence. Null where there is none that people know it by.
 * @param fallback what the access token says of it
 */
export function sharingOrgName(
  org: QuorlOrg | null | undefined,
  fallback?: { readonly org: string | null; readonly orgIsPersonal?: boolean } | null,
): string | null {
  if (org) return org.isPersonal ? null : organizationLabel(org, sharedTranslator('app'))
  if (!fallback || fallback.orgIsPersonal || isIdOrganizationName(fallback.org)) return null
  return fallback.org || null
}
