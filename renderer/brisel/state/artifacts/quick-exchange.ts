/** One request for a change with the server: what it is told, and what it tells until the end. */
import { asText, isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { readSseEvents } from '../../lib/turn/sse-frames'
import type { MessageAttachment } from '../../lib/turn/types'
import { runPageCheck } from '../data/page-checks'
import type { QuickEditPlace, QuickExchange, QuickReply, QuickRequest } from './quick-requests'

const HISTORY_LENGTH = 12

const historyOf = (exchanges: readonly QuickExchange[]): readonly JsonRecord[] =>
  exchanges
    .flatMap(({ text, reply }) => [
      { role: 'user', text },
      ...(reply.summary ? [{ role: 'assistant', text: reply.summary }] : []),
    ])
    .slice(-HISTORY_LENGTH)

async function encode({ name, pendingFile }: MessageAttachment): Promise<readonly JsonRecord[]> {
  if (!pendingFile) return []
  const address = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(asText(reader.result)))
    reader.addEventListener('error', () => reject(reader.error ?? new Error('unreadable')))
    reader.readAsDataURL(pendingFile)
  })
  return [{ name: name ?? null, data: address.slice(address.indexOf(',') + 1) }]
}

/** @param before what was asked for and said until then */
export async function quickEditBody(
  { text, images: attached }: QuickRequest,
  before: readonly QuickExchange[],
  place: QuickEditPlace,
  forceRoute: 'agent' | null,
): Promise<JsonRecord> {
  const images = (await Promise.all(attached.map(encode))).flat()
  return {
    message: text,
    ...(images.length > 0 && { images }),
    history: historyOf(before),
    conversationId: place.conversationId(),
    previewErrors: place.problems(),
    forceRoute,
    allowReply: true,
    ...place.picks(),
  }
}

/** Tells how it goes on, and answers how it ended. Null where the answer broke off or was given up. */
export async function followQuickEdit(
  response: Response,
  signal: AbortSignal,
  update: (change: Partial<QuickReply>) => void,
): Promise<JsonRecord | null> {
  const t = sharedTranslator('artifacts')
  let check: Promise<unknown> = Promise.resolve()
  for await (const event of readSseEvents(response)) {
    if (signal.aborted) return null
    if (!isRecord(event)) continue
    switch (event['type']) {
      case 'route': {
        const { route } = event
        update({ route: route === 'agent' || route === 'reply' ? route : 'edit' })
        break
      }
      case 'progress':
        update({ stage: textOf(event['stage']) })
        break
      case 'check_request':
        update({ stage: 'checking' })
        check = runPageCheck(event)
        break
      case 'error': {
        const error = readable(textOf(event['message']), t('quickEdit.errors.failed'))
        update({ state: 'error', error })
        return null
      }
      case 'done':
        await check
        return event
    }
  }
  if (!signal.aborted) update({ state: 'error', error: t('quickEdit.errors.stopped') })
  return null
}
