import type { BuildKind } from '../../../shared/updates/channels'

/** Whether this build updates its shell by itself. The override can only switch that off. */
export function shellAutoUpdateEnabledFor(
  kind: BuildKind | null,
  override: string | undefined,
): boolean {
  if (kind !== 'stable' && kind !== 'prod') return false
  return ['', '1', 'true'].includes(override?.trim().toLowerCase() ?? '')
}
