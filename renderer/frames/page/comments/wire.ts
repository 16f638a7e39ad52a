/** What the page's comment layer and whoever shows the page say to each other. */
import { asText, isRecord, type JsonRecord, recordsOf } from '../../../../shared/json'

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

/**
 * The fields come first, so that none of them can replace source or type.
 */
export const tell = (type: string, fields: object = {}): void =>
  parent.postMessage({ ...fields, source: SOURCE, type }, '*')

/** Only whoever shows the page is heard. */
export function hear(handler: (type: string, message: JsonRecord) => void): void {
  addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
    // Other frames can post to this window too, so both the sender and the mark must fit; anything
    // else is dropped without an answer.
    if (source !== parent || !isRecord(data) || data['source'] !== SOURCE) return
    if (typeof data['type'] === 'string') handler(data['type'], data)
  })
}

const readSaid = (said: JsonRecord): Said => ({
  id: asText(said['id']),
  author: asText(said['author']),
  author_user_id: asText(said['author_user_id']) || null,
  text: asText(said['text']),
})

/**
 * Builds each comment field by field, so a field not named here gets no further. An empty selector
 * becomes null, which pinnedIn takes as a comment without a place and gives no pin.
 */
export const readComments = (value: unknown): readonly Comment[] =>
  recordsOf(value).map((comment) => ({
    ...readSaid(comment),
    selector: asText(comment['selector']) || null,
    status: asText(comment['status']),
    replies: recordsOf(comment['replies']).map(readSaid),
  }))
