import { useOfferedModels } from '../../state/data/models'

/** Answers how a model is called, or its id where the list leaves it out. */
export function useModelName(): (id: string) => string {
  const offered = useOfferedModels()
  return (id) => offered.find((model) => model.id === id)?.name ?? id
}
