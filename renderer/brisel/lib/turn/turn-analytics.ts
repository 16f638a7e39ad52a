import { asRecord, textOf } from '../../../../shared/json'
import { trackArtifactBuilt, trackTokenCapHit } from '../analytics'
import { artifactUuid } from '../artifacts/artifact-keys'
import type { TurnActivity, TurnStreamEvent } from './types'

/** How a turn fails whose account may spend no more on the model. */
export const USAGE_CAP_CODES = [
  'token_limit',
  'included_allowance_exhausted',
  'model_access_denied',
  'window_allowance_exhausted',
  'model_not_in_tier',
] as const

/** After a reload the running turn's events come once more. The page before has told of them. */
const isFromBefore = ({ at_ms: at }: TurnStreamEvent): boolean =>
  typeof at === 'number' && at < performance.timeOrigin

/**
 * Tells what a live event means for the product's figures. The reducer itself stays free of it, so
 * that a turn can be rebuilt from its stored events without being counted again.
 */
export function trackTurnEvent(
  before: TurnActivity,
  after: TurnActivity,
  event: TurnStreamEvent,
): void {
  if (isFromBefore(event)) return
  if (event.type === 'response.artifact_created' && after.steps.length > before.steps.length) {
    const artifact = asRecord(event.artifact)
    trackArtifactBuilt(textOf(artifact.type), artifactUuid(artifact) || textOf(artifact.id))
  }
  if (event.type === 'response.failed' && USAGE_CAP_CODES.some((code) => code === event.code)) {
    trackTokenCapHit(textOf(event.code))
  }
}
