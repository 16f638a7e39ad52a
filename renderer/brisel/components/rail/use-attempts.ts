import { useState } from 'react'
import { messageOf } from '../../../lib/message-of'

/** Changes a list on the server. What went wrong stands above the list, which is read again either way. */
export function useAttempts(reload: () => Promise<void>) {
  const [actionError, setActionError] = useState('')
  const attempt = async (act: () => Promise<unknown>, failure: string): Promise<void> => {
    setActionError('')
    try {
      await act()
    } catch (thrown) {
      setActionError(messageOf(thrown) || failure)
    }
    await reload()
  }
  return { actionError, setActionError, attempt }
}
