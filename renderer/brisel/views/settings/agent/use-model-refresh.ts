import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useState } from 'react'
import { canRefreshScope } from '../../../lib/models/catalog-refresh'
import { refreshModels } from '../../../state/data/settings'

/** Reads the models anew when a menu of them opens: of the hosted service alone, where that will do. */
export function useModelRefresh(provider: string) {
  const [isRefreshing, setIsRefreshing] = useState(false)
  const onOpenChange = (isOpen: boolean) => {
    if (!isOpen || isRefreshing) return
    setIsRefreshing(true)
    const isHosted = provider === HOSTED_PROVIDER && canRefreshScope('quorl')
    void refreshModels(isHosted ? 'quorl' : 'all').finally(() => setIsRefreshing(false))
  }
  return { loading: isRefreshing, onOpenChange }
}
