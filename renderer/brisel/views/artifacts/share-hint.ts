/*
 * Puts the sharing of an artifact into an icon, a short label and a sentence. Icon and label go by
 * the audience alone. The sentence is found by narrowing down the record: whether it is published,
 * then its access, then its mode, and at last whether its audience is known well enough to speak
 * of.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import type { IconName } from '../../../ui'
import { isPublishableFile } from '../../lib/artifacts/artifact-kinds'
import { ownerOnlyAudience, type ShareAudience } from '../../lib/sharing/audience'
import { accessModeOf } from '../../lib/sharing/share-audience'
import { everyoneAtText } from '../../lib/sharing/sharing-texts'
import type { ListedArtifact } from './artifact-list'

export const AUDIENCE_ICONS: Readonly<Record<ShareAudience, IconName>> = {
  private: 'person',
  specific: 'people',
  org: 'building',
  password: 'lock',
  public: 'globe',
  website: 'globe',
}

/**
 * Has no entry for 'org', whose label needs the organisation's name: `audienceLabel` takes that
 * case out before it looks here.
 */
const LABELS = {
  private: 'status.badge.onlyYou',
  specific: 'status.badge.restricted',
  password: 'status.badge.publicPassword',
  public: 'status.badge.public',
  website: 'status.badge.website',
} as const

export const audienceLabel = (audience: ShareAudience, orgName: string | null): string =>
  audience === 'org' ? everyoneAtText(orgName) : sharedTranslator('artifacts')(LABELS[audience])

/** Who can open it, in a sentence. Empty where the label says it all. */
export function shareHint(
  { artifact, access }: Pick<ListedArtifact, 'artifact' | 'access'>,
  isOrganization: boolean,
): string {
  const t = sharedTranslator('artifacts')
  if (!artifact.publishedUrl) {
    if (!host.offers.account) return ''
    return t(isPublishableFile(artifact) ? 'status.hint.notSharedYet' : 'status.hint.notShareable')
  }
  if (access === 'org') return sharedTranslator('projects')('messages.orgSharing.everyoneAtDesc')
  const mode = accessModeOf(artifact)
  if (mode === 'public' || mode === 'website') return ''
  if (mode === 'password') return t('status.hint.password')
  if (mode !== 'restricted') return t('status.hint.unknown')
  const isOwnerOnly = ownerOnlyAudience(artifact)
  // In an organisation a restricted artifact gets the general sentence until its audience has been
  // read, since what the record holds before that may not tell of everybody.
  const isTold = !isOrganization || artifact['audienceRead'] === true
  if (isOwnerOnly === null || !isTold) return t('status.hint.orgRestricted')
  return t(isOwnerOnly ? 'status.hint.ownerOnly' : 'status.hint.chosenPeople')
}
