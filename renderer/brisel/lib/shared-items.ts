import { asRecord, isRecord, type JsonRecord, textOf } from '../../../shared/json'
import { sharedTranslator } from '../../lib/i18n'
import { host } from '../../platform/host'

/** Anything that members can share: a project, a skill, a memory, an artifact. */
type SharedItem = Readonly<{ capabilities?: unknown; attribution?: unknown }>

/** Where an item does not say, the desktop allows it: there everything is the person's own. */
export function hasCapability(
  item: SharedItem | null | undefined,
  name: string,
  isWeb = host.isWeb,
): boolean {
  const capabilities = item?.capabilities
  const told = isRecord(capabilities) ? capabilities[name] : undefined
  return typeof told === 'boolean' ? told : !isWeb
}

export function actorLabel(actor: unknown): string {
  if (!actor) return ''
  if (typeof actor === 'string') return actor
  const told = asRecord(actor)
  const isMember = Boolean(told['userId'] || told['user_id'])
  return textOf(told['email']) || (isMember ? otherActorText() : accessText('unknownActor'))
}

export interface Attribution {
  readonly createdBy: string
  readonly lastModifiedBy: string
  readonly lastModifiedAt: string | null
}

/** Who made an item and changed it last. Null where neither is known. */
export function attributionOf(item: SharedItem | null | undefined): Attribution | null {
  if (!isRecord(item?.attribution)) return null
  const told: JsonRecord = item.attribution
  const createdBy = actorLabel(told['createdBy'] ?? told['created_by'])
  const lastModifiedBy = actorLabel(told['lastModifiedBy'] ?? told['last_modified_by'])
  if (!createdBy && !lastModifiedBy) return null
  const lastModifiedAt = textOf(told['lastModifiedAt'] ?? told['last_modified_at']) || null
  return { createdBy, lastModifiedBy, lastModifiedAt }
}

/** Names a member without a known address in a sentence. */
export const otherActorText = (): string => accessText('otherActor')

const accessText = (key: 'otherActor' | 'unknownActor'): string =>
  sharedTranslator('projects')(`messages.sharedResourceAccess.${key}`)
