import { apiJson, sending, withQuery } from '../core'

/** Where what a form holds is tried and saved. */
export const SUBMISSIONS = '/connectors/submissions'

/** Apart from all else that a form can do: a start needs no more. */
export const cancelConnectorTest = ({
  approvalId,
  confirmId,
  reason,
}: {
  readonly approvalId?: string | null
  readonly confirmId?: string | null
  readonly reason?: string
}): Promise<unknown> => {
  const body = approvalId ? { approval_id: approvalId } : { confirm_id: confirmId }
  const path = withQuery(`${SUBMISSIONS}/cancel`, { reason: reason || undefined })
  return apiJson(path, sending('POST', body))
}
