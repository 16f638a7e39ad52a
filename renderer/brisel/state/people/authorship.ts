/*
 * Tells whose work an artifact is, from the capabilities it carries: an unknown owner goes first,
 * then the role of reviewer marks it as another's, and all else counts as the person's own. Only
 * another's owner id is looked up, and a general label stands in until a name or address is known.
 */
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { otherActorText } from '../../lib/shared-items'
import { usePeopleByIds } from './names'

export interface Authorship {
  readonly label: string
  readonly description: string
}

/** Of what somebody else made. Null for the person's own. */
export function useArtifactAuthorship({ capabilities = {} }: ArtifactRecord): Authorship | null {
  const isUnknown = capabilities['ownerUnknown'] === true
  const isOthers = !isUnknown && capabilities['role'] === 'reviewer'
  const id = isOthers ? textOf(capabilities['ownerUserId']) : ''
  // Called before any return, if need be with an empty list, since React needs the same hooks on
  // each render.
  const { people } = usePeopleByIds(id ? [id] : [])
  const t = sharedTranslator('projects')
  if (isUnknown) {
    return {
      label: t('messages.artifactAuthorship.unknownOwner'),
      description: t('messages.artifactAuthorship.unknownOwnerDescription'),
    }
  }
  if (!isOthers) return null
  const name = (people[0]?.name || people[0]?.email || '').trim()
  return name
    ? {
        label: name,
        description: t('messages.artifactAuthorship.namedOwnerDescription', { name }),
      }
    : {
        label: otherActorText(),
        description: t('messages.artifactAuthorship.otherMemberDescription'),
      }
}
