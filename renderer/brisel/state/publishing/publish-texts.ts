/** What a person has to know after a page was shared, or was to be taken back. */
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { brandProductName } from '../../../lib/product-name'
import { formatList, sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { ApiError, refusalStatus } from '../../api/core'

const texts = () => sharedTranslator('artifacts')

/** Connections by the names that people gave them. */
export const datasourceListText = (connections: readonly JsonRecord[]): string =>
  formatList(
    connections.map(
      ({ label, engine, name }) => textOf(label) || `${textOf(engine)}/${textOf(name)}`,
    ),
  )

export function publishNotices({
  replacedLink,
  unapprovedDatasources,
}: JsonRecord): readonly string[] {
  const t = texts()
  const link = textOf(replacedLink)
  const list = datasourceListText(recordsOf(unapprovedDatasources))
  return [
    link && t('publish.linkLeftLive.replaced', { link, product: brandProductName() }),
    list && t('publish.datasources.unapproved', { list }),
  ].filter(Boolean)
}

/** A page that can still be opened. Empty where it is gone. */
export function linkLeftLiveNotice({ takenDown, liveLink, reason }: JsonRecord): string {
  const link = textOf(liveLink)
  if (takenDown !== false || !link) return ''
  return reason === 'other_artifact'
    ? texts()('publish.linkLeftLive.otherArtifact', { link })
    : texts()('publish.linkLeftLive.notTakenDown', { link, product: brandProductName() })
}

export const codeOf = (error: unknown): string => (isRecord(error) ? textOf(error['code']) : '')

const REASONS = new Map([
  ['share_org_required', 'share_org_not_allowed'],
  ['artifact_owned_by_other_user', 'owned_by_other'],
])
/** Why a change of access was refused, as the figures on sharing call it. */
export const refusalReason = (error: unknown): string => REASONS.get(codeOf(error)) ?? 'error'

/** For failures that have words of their own. */
export function publishFailureText(error: unknown): string {
  const t = texts()
  switch (codeOf(error)) {
    case 'artifact_owned_by_other_user':
      return t('publish.ownedByOther')
    case 'share_org_required':
      return messageOf(error)
    case 'datasource_approval_required':
      return t('publish.datasources.review')
    case 'publish_shell_too_old':
      return t('publish.datasources.updateApp')
    default:
      return ''
  }
}

export function publishErrorText(error: unknown): string {
  const known = publishFailureText(error)
  if (known) return known
  const message = messageOf(error) || String(error)
  return /quorl[_ ]?api[_ ]?key/i.test(message)
    ? texts()('publish.errors.quorlApiKey')
    : texts()('publish.errors.sharingFailed', { message })
}

/** The connections that a refusal asks about. */
export function pendingIn(error: unknown): readonly JsonRecord[] {
  const detail = error instanceof ApiError ? error.body?.['detail'] : null
  return isRecord(detail) ? recordsOf(detail['pending']) : []
}

/** What the server gave as the reason, or its bare status. */
export const said = (error: unknown): string => messageOf(error) || `HTTP ${refusalStatus(error)}`
