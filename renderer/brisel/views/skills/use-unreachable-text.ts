import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { orgSharing } from '../../state/data/org-sharing'

/** What the hosted service could not tell, and what is missing for it. */
export function useUnreachableText(): string | null {
  const t = useTexts('projects')
  const { status, capabilities } = useStore(orgSharing)
  if (status !== 'ready' || !capabilities.enabled) return null
  if (!capabilities.teamsKnown) return t('messages.orgSharing.verdileUnreachableTeams')
  if (!capabilities.permissionsKnown) return t('messages.orgSharing.verdileUnreachablePermissions')
  return null
}
