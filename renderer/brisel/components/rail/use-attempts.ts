import { useAct } from '../../../lib/use-act'

/** Changes a list on the server. What went wrong stands above the list, which is read again either way. */
export function useAttempts(reload: () => Promise<void>) {
  const { error: actionError, setError: setActionError, run } = useAct()
  const attempt = async (act: () => Promise<unknown>, failure: string): Promise<void> => {
    await run(act, failure)
    await reload()
  }
  return { actionError, setActionError, attempt }
}
