import { useMemo, type ReactNode } from 'react'
import { useOrgSharing } from '../../../state/people/org-sharing'
import { SkillSharingContext } from './skill-sharing'

/** Reads what the organisation lets people share, for all that stands inside. */
export function SkillSharingProvider({ children }: { readonly children: ReactNode }) {
  const { capabilities, teams, orgName } = useOrgSharing(true)
  const settings = useMemo(() => ({ capabilities, teams, orgName }), [capabilities, teams, orgName])
  return <SkillSharingContext value={settings}>{children}</SkillSharingContext>
}
