import { useBriefly } from '../../../lib/use-briefly'
import { copyTextToClipboard } from './clipboard'

export type CopyState = 'idle' | 'copied' | 'failed'

/**
 * Copies a text, and tells for a while what came of it.
 * @param failedMs without it, a failure stays until it is forgotten
 */
export function useCopy(copiedMs: number, failedMs?: number) {
  const [state, show] = useBriefly<CopyState>('idle')
  const copy = async (text: string): Promise<boolean> => {
    const isCopied = await copyTextToClipboard(text)
    if (isCopied) show('copied', copiedMs)
    else show('failed', failedMs)
    return isCopied
  }
  return { state, copy, forget: () => show('idle') }
}
