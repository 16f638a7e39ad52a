import type { JsonRecord } from '../../../shared/json'
import { identified, type Identified } from '../lib/records'
import { apiJson, apiRecord, hostedRecord, route, sending, whenRefused, withQuery } from './core'

/** Null where the server compares no models. */
export async function fetchComparisons({ offset = 0 } = {}): Promise<{
  readonly comparisons: readonly Identified[]
  readonly hasMore: boolean
} | null> {
  const path = withQuery('/comparisons/', { offset: offset || undefined })
  const answer = await whenRefused([404, 405], null, apiRecord(path))
  return (
    answer && {
      comparisons: identified(answer['comparisons']),
      hasMore: answer['hasMore'] === true,
    }
  )
}

export const fetchComparison = (id: string): Promise<JsonRecord> =>
  apiRecord(route`/comparisons/${id}`)

/** What each side has cost. Null where that cannot be told. */
export const fetchComparisonUsage = (id: string): Promise<JsonRecord | null> =>
  hostedRecord(route`/comparisons/${id}/usage`, {}).then(
    (usage) => (usage['sides'] ? usage : null),
    () => null,
  )

export interface ComparisonSide {
  readonly model: string
  readonly reasoningEffort?: string | null
}

export const createComparison = ({
  title,
  sides,
  sourceProjectId,
}: {
  readonly title?: string | null
  readonly sides: readonly ComparisonSide[]
  readonly sourceProjectId?: string | null
}): Promise<JsonRecord> => {
  const body = {
    title: title ?? '',
    sides: sides.map(({ model, reasoningEffort }) => ({
      model,
      reasoningEffort: reasoningEffort || undefined,
    })),
    sourceProjectId: sourceProjectId || undefined,
  }
  return apiRecord('/comparisons/', sending('POST', body))
}

export const deleteComparison = (id: string): Promise<unknown> =>
  apiJson(route`/comparisons/${id}`, { method: 'DELETE' })

/** @param winner of one turn */
export const recordComparisonVerdict = (
  id: string,
  turnIndex: number,
  winner: string | null,
): Promise<JsonRecord> =>
  apiRecord(route`/comparisons/${id}/verdicts/${String(turnIndex)}`, sending('PUT', { winner }))

/** Makes a task of one side. */
export const continueComparisonSide = (
  id: string,
  side: string,
  projectId: string | null,
  modelLabel?: string,
): Promise<JsonRecord> => {
  const body = { projectId, modelLabel: modelLabel || undefined }
  return apiRecord(route`/comparisons/${id}/sides/${side}/continue`, sending('POST', body))
}
