import type { JsonRecord } from '../json'
import type { SettingRow } from '../settings'
import type { ChangedFile, Delivery } from './coding/review'
import type { CodingEvent, TerminalAnswer, TerminalSnapshot } from './coding/events'
import type { Inspection } from './coding/computers'
import type { LibraryDocument } from './coding/skills'
import type { TaskAnswer } from './coding/session'

/**
 * What the local server answers, by its routes. Its handlers and the page's requests take their types
 * from here, so that a changed answer fails to compile on both sides. A route that is not listed yet
 * moves in when its subject is next worked on.
 */
export interface ServerAnswers {
  'GET /settings/': readonly SettingRow[]
  'PUT /settings/': { readonly updated: readonly string[] }
  'PUT /settings/{key}': { readonly updated: readonly string[] }
  'POST /settings/validate': {
    readonly status: 'ok' | 'error'
    readonly configReady: boolean
    readonly configError: string
    /** Whose model answers. */
    readonly provider: string
  }
  'POST /settings/test-providers': ProviderTests
  'GET /settings/reveal-key/{name}': { readonly value: string }

  'GET /coding/workspace/inspect': Inspection
  'GET /coding/projects/{id}/repositories/{resource}/diff': Changes
  'GET /coding/skills/library/content': LibraryDocument
  'GET /coding/sessions': Items<TaskAnswer>
  'POST /coding/sessions': TaskAnswer
  'GET /coding/sessions/{id}': TaskAnswer
  'PATCH /coding/sessions/{id}': TaskAnswer
  'POST /coding/sessions/{id}/rename': TaskAnswer
  'POST /coding/sessions/{id}/pin': TaskAnswer
  'POST /coding/sessions/{id}/unpin': TaskAnswer
  'POST /coding/sessions/{id}/archive': TaskAnswer
  'POST /coding/sessions/{id}/unarchive': TaskAnswer
  'POST /coding/sessions/{id}/fork': TaskAnswer
  'POST /coding/sessions/{id}/recover': TaskAnswer
  'POST /coding/sessions/{id}/turns': TaskAnswer
  'POST /coding/sessions/{id}/mode-turns': TaskAnswer
  'POST /coding/sessions/{id}/steer': TaskAnswer
  'POST /coding/sessions/{id}/cancel': TaskAnswer
  'POST /coding/sessions/{id}/queue': TaskAnswer
  'POST /coding/sessions/{id}/queue/run': TaskAnswer
  'DELETE /coding/sessions/{id}/queue/{instruction}': TaskAnswer
  'POST /coding/sessions/{id}/queue/{instruction}/steer': TaskAnswer
  'POST /coding/sessions/{id}/approvals/{approval}': TaskAnswer
  'POST /coding/sessions/{id}/questions/{question}': TaskAnswer
  'PUT /coding/sessions/{id}/delivery-policy': TaskAnswer
  'GET /coding/sessions/{id}/events': Items<CodingEvent> & { readonly next_seq: number }
  'GET /coding/sessions/{id}/terminals': Items<TerminalAnswer>
  'POST /coding/sessions/{id}/terminals': TerminalAnswer
  'PATCH /coding/sessions/{id}/terminals/{terminal}': TerminalAnswer
  'GET /coding/sessions/{id}/terminals/{terminal}': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/start': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/input': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/resize': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/stop': TerminalSnapshot
  'GET /coding/sessions/{id}/git': Inspection
  'POST /coding/sessions/{id}/branch': Inspection
  'POST /coding/sessions/{id}/commit': Inspection
  'GET /coding/sessions/{id}/diff': Changes
  'POST /coding/sessions/{id}/review/file': Changes
  'POST /coding/sessions/{id}/draft-pull-requests': Items<Delivery>
  'POST /coding/sessions/{id}/publish': Delivery
  'POST /coding/sessions/{id}/source-action': Delivery
}

/** How each provider did, by its type. */
interface ProviderTests {
  readonly providerStatus: JsonRecord
  readonly providerStatusDetails: JsonRecord
  readonly providerStatusReasons: JsonRecord
}

interface Changes {
  readonly files: readonly ChangedFile[]
}

interface Items<Item> {
  readonly items: readonly Item[]
}

/** Of a route that is not listed, nothing is known. */
export type AnswerOf<Pattern extends string> = Pattern extends keyof ServerAnswers
  ? ServerAnswers[Pattern]
  : unknown
