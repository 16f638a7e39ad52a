import { useMemo } from 'react'
import { useStore } from '../../../lib/store'
import { buildModelPickerOptions } from './model-picker-options'
import { withCurrentModel } from '../../lib/models/model-choice'
import type { ModelOption } from '../../lib/models/model-options'
import { modelLabel } from '../../lib/models/model-names'
import { settings } from '../../state/data/settings'

/** The models of an agent, to choose from, and the one that is chosen, even where the agent has lost it. */
export function useModelOptions(ids: readonly string[], chosen: string): readonly ModelOption[] {
  const known = useStore(settings)
  return useMemo(() => {
    const nameOf = (id: string) => modelLabel(id, known.modelLabels)
    const offered = ids.map((id) => ({ id, name: nameOf(id) }))
    return buildModelPickerOptions(withCurrentModel(offered, chosen, nameOf(chosen)), known)
  }, [ids, chosen, known])
}
