/*
 * Collects, in memory, the messages that sharing a page would send, and shows them on one page.
 * The owner's routes call tell after a change is stored, and /letters renders the list with the
 * newest first. A restart empties it.
 */
import { escapeHtml } from '../../../shared/text/escape-html'
import { asRecord, type JsonRecord, textsOf } from '../../../shared/json'
import { roomPage } from '../../../shared/web-page/room-page'
import { route } from '../../../node/http/router'
import type { Account, Accounts } from '../accounts'

interface Letter {
  readonly to: string
  readonly from: string
  readonly title: string
  readonly link: string
}

/** What the service would write to people. Nothing leaves this machine: it can be read at `/letters`. */
export function openLetters(accounts: Accounts) {
  const letters: Letter[] = []
  return {
    /** Tells those whom the owner wants to know of it. */
    tell(owner: Account, access: JsonRecord, { title, link }: Pick<Letter, 'title' | 'link'>) {
      const { user_ids: ids, emails } = asRecord(access.notify)
      // Ids that belong to no account drop out. The set then merges these addresses with those
      // given directly, so somebody named by id and by the same email gets one letter.
      const colleagues = textsOf(ids).flatMap((id) => accounts.get(id)?.email ?? [])
      for (const to of new Set([...colleagues, ...textsOf(emails)])) {
        letters.unshift({ to, from: owner.name, title, link })
      }
    },
    routes: [
      route('GET /letters', () => ({
        kind: 'bytes',
        body: roomPage({
          title: 'Letters',
          body: letters.map(shown).join('') || '<p>Nobody was written to yet.</p>',
        }),
        type: 'text/html; charset=utf-8',
      })),
    ],
  }
}

const shown = ({ to, from, title, link }: Letter) =>
  `<p>To ${escapeHtml(to)}: ${escapeHtml(from)} shares <a href="${escapeHtml(link)}">${escapeHtml(title)}</a> with you.</p>`
