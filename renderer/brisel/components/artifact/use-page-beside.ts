import { useEffect, useEffectEvent, useState } from 'react'
import { textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { previewLoadErrorText } from '../../lib/artifacts/load-errors'
import { openServerFile } from '../../state/actions/files'
import { fileNameFromPath } from '../../state/auth-files'
import { notify } from '../../state/store/toasts'
import { type HostedPageSource, pageBeside } from './hosted-page-source'
import type { PagePort } from './page-port'

interface ShownPage {
  readonly url: string
  readonly document?: string
  readonly port: PagePort
  readonly isLeaving?: boolean
}

/** What a page leads to that lies beside it, where its frame has no address and can fetch nothing. */
export function usePageBeside({ url, document, port, isLeaving }: ShownPage) {
  const [shown, setShown] = useState<HostedPageSource & { readonly from: string }>()
  const show = useEffectEvent(async (address: string) => {
    if (document === undefined || isLeaving) return
    try {
      const beside = await pageBeside(url, address)
      if (beside.document !== undefined) setShown({ ...beside, from: url })
      else await openServerFile(beside.url, fileNameFromPath(new URL(beside.url).pathname))
    } catch (error) {
      const fallback = sharedTranslator('artifacts')('viewer.loadDraftFailed')
      notify({ type: 'danger', title: previewLoadErrorText(error, fallback) })
    }
  })
  useEffect(
    () => port.listen(({ type, address }) => type === 'beside' && void show(textOf(address))),
    [port],
  )
  return shown?.from === url ? { url: shown.url, document: shown.document } : undefined
}
