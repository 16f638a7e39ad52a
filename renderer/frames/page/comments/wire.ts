/** What the page's comment layer and whoever shows the page say to each other. */
import { isRecord, type JsonRecord } from '../../../../shared/json'

const SOURCE = 'vekko-comments'

export interface Said {
  readonly id: string
  readonly author: string
  readonly author_user_id: string | null
  readonly text: string
}

export interface Comment extends Said {
  readonly selector: string | null
  readonly status: string
  readonly replies: readonly Said[]
}

export const tell = (type: string, fields: object = {}): void =>
  parent.postMessage({ ...fields, source: SOURCE, type }, '*')

/** Only whoever shows the page is heard. */
export function hear(handler: (type: string, message: JsonRecord) => void): void {
  addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
    if (source !== parent || !isRecord(data) || data['source'] !== SOURCE) return
    if (typeof data['type'] === 'string') handler(data['type'], data)
  })
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

const readSaid = (said: JsonRecord): Said => ({
  id: textOf(said['id']),
  author: textOf(said['author']),
  author_user_id: textOf(said['author_user_id']) || null,
  text: textOf(said['text']),
})

const records = (value: unknown): readonly JsonRecord[] =>
  Array.isArray(value) ? value.filter(isRecord) : []

export const readComments = (value: unknown): readonly Comment[] =>
  records(value).map((comment) => ({
    ...readSaid(comment),
    selector: textOf(comment['selector']) || null,
    status: textOf(comment['status']),
    replies: records(comment['replies']).map(readSaid),
  }))
