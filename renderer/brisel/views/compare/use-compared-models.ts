/*
 * Builds the list of models to compare: the offered ones first, then the recommended models of the
 * providers that are set up. The hosted provider adds none of its own while hostedStandIn is set.
 * Ids already offered are left out.
 */
import { useMemo } from 'react'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { useStore } from '../../../lib/store'
import { modelLabel } from '../../lib/models/model-names'
import { useOfferedModels, type OfferedModel } from '../../state/data/models'
import { settings } from '../../state/data/settings'

/** The models of all providers that are set up, not only of the usual one. */
export function useComparedModels(): readonly OfferedModel[] {
  const offered = useOfferedModels()
  const known = useStore(settings)
  return useMemo(() => {
    const ids = new Set(offered.map(({ id }) => id))
    const others = (known.providers ?? [])
      .filter(({ type }) => type !== HOSTED_PROVIDER || !known.hostedStandIn)
      .flatMap(({ type }) => known.recommendedModels?.[type] ?? [])
      .filter((id) => !ids.has(id))
    // The Set drops an id that two providers recommend, which would otherwise appear twice.
    return [
      ...offered,
      ...[...new Set(others)].map((id) => ({ id, name: modelLabel(id, known.modelLabels) })),
    ]
  }, [offered, known])
}
