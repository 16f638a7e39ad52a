import { ofEachProvider } from '../../../../shared/model-providers'
import type { ModelCatalog } from './model-catalog'

/**
 * Good choices of the providers whose key a person may bring, for as long as there is no server to
 * tell which ones there are. The first of each is the one to begin with.
 */
export const KNOWN_MODELS: ModelCatalog['recommendedModels'] = ofEachProvider(
  ({ models }) => models,
)
