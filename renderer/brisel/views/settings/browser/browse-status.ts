import { useEffect, useState } from 'react'
import { endAll } from '../../../../lib/end-all'
import { onEvent } from '../../../../lib/page/on-event'
import type { JsonRecord } from '../../../../../shared/json'
import { host } from '../../../../platform/host'
import { fetchBrowseStatus } from '../../../api/browse'
import { ApiError } from '../../../api/core'

const ANSWERS_WITHIN_MS = 20_000
/** What a server says that knows no browser. */
const UNAVAILABLE = { enabled: true, available: false, status: 'unavailable' }

async function loadBrowseStatus(): Promise<JsonRecord> {
  try {
    return await fetchBrowseStatus({ timeoutMs: ANSWERS_WITHIN_MS })
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return UNAVAILABLE
    throw error
  }
}

interface BrowseAnswer {
  /** The last that was told. */
  readonly record: JsonRecord | null
  readonly hasFailed: boolean
}

/** Whether there is a browser for this person. Asked again whenever they come back to the window. */
export function useBrowseStatus(): BrowseAnswer & { readonly ask: () => void } {
  const [answer, setAnswer] = useState<BrowseAnswer>({ record: null, hasFailed: false })
  const [reader] = useState(() => {
    let latest = 0
    let isReading = false
    const read = async () => {
      latest += 1
      const own = latest
      isReading = true
      const record = await loadBrowseStatus().catch(() => null)
      if (own !== latest) return
      isReading = false
      setAnswer((before) =>
        record ? { record, hasFailed: false } : { record: before.record, hasFailed: true },
      )
    }
    return { ask: () => void read(), isIdle: () => !isReading && !document.hidden }
  })
  useEffect(() => {
    const { ask, isIdle } = reader
    const askWhenIdle = () => {
      if (isIdle()) ask()
    }
    ask()
    // The server can offer the browser only once it has heard of it.
    const endRegistered = host.onInAppBrowserRegistered(ask)
    return endAll([
      endRegistered,
      onEvent(window, 'focus', askWhenIdle),
      onEvent(document, 'visibilitychange', askWhenIdle),
    ])
  }, [reader])
  return { ...answer, ask: reader.ask }
}
