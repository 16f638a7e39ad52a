/** What can be shared as a public link, and the sharing of it. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { openAddress as openExternally } from '../../../lib/open-address'
import { changerOf, createStore } from '../../../lib/store'
import { asRecord, recordsOf, textOf } from '../../../../shared/json'
import { fetchPublishable, publishArtifact, updateArtifact } from '../../api/publishing/publishing'
import type { Told } from '../../components/collection/PageStatus'
import { copyTextToClipboard } from '../../components/common/clipboard'
import { trackArtifactLinkCopied, trackArtifactPublished } from '../../lib/analytics'
import {
  isWidgetArtifact,
  readArtifact,
  type ArtifactRecord,
} from '../../lib/artifacts/artifact-kinds'
import { shareStateFingerprint } from '../../lib/sharing/fingerprint'
import { reloadArtifacts } from '../../state/data/artifacts'
import { refusalReason } from '../../state/publishing/publish-texts'
import { logAccessChange, logAccessChangeFailed } from '../../state/publishing/share-events'

interface Shared {
  readonly name: string
  readonly url: string
  readonly publishedAt: string
}

interface Publishable {
  readonly isReady: boolean
  readonly artifacts: readonly ArtifactRecord[]
  readonly history: readonly Shared[]
}

interface Publishing {
  /** Null until it was read once. */
  readonly list: Publishable | null
  /** The path of what is being shared. */
  readonly busy: string | null
  readonly told: Told | null
}

/**
 * Shared by the page, its rows and the history. The functions below write to it and return nothing
 * to show, so a result or a failure reaches the screen through `list`, `busy` and `told`.
 */
export const publishing = createStore<Publishing>({ list: null, busy: null, told: null })
const change = changerOf(publishing)
const tell = (tone: Told['tone'], text: string): void => change({ told: { tone, text } })
const texts = () => sharedTranslator('library')

const HISTORY_SHOWN = 10

/**
 * Turns the untyped answer into what the page needs. Anything but a literal `true` counts as not
 * ready, widget artifacts are dropped, and the first ten history entries are kept in the order
 * given. An entry without `artifactName` text is named by its `artifact`.
 */
function readPublishable(answer: unknown): Publishable {
  const told = asRecord(answer)
  return {
    isReady: told['publishReady'] === true,
    artifacts: recordsOf(told['artifacts'])
      .map(readArtifact)
      .filter((artifact) => !isWidgetArtifact(artifact)),
    history: recordsOf(told['history'])
      .slice(0, HISTORY_SHOWN)
      .map((entry) => ({
        name: textOf(entry['artifactName']) || textOf(entry['artifact']),
        url: textOf(entry['url']),
        publishedAt: textOf(entry['publishedAt']),
      })),
  }
}

/**
 * Throws when the request fails and then leaves the old list in the store. Callers decide what
 * that means: loading reports it, the first read in a share stops the share, and the read after a
 * share ignores it.
 */
async function readList(): Promise<Publishable> {
  const list = readPublishable(await fetchPublishable())
  change({ list })
  return list
}

export async function loadPublishable(): Promise<void> {
  change({ told: null })
  await readList().catch((error: unknown) => tell('danger', messageOf(error)))
}

/**
 * Shares an artifact with everyone who has the link. One that is shared already, with whomever,
 * keeps its audience: what this sends then is its newest version alone.
 */
export async function shareArtifact(artifact: ArtifactRecord): Promise<void> {
  const { path = '' } = artifact
  const about = { artifact, entry: 'utilities' }
  // No `await` stands between this check and setting `busy`, so two quick presses can't both get
  // through. The second is dropped without a message.
  if (publishing.get().busy !== null) return
  const t = texts()
  change({ busy: path })
  tell('info', t('publish.sharing'))
  try {
    // Somebody may have chosen people for it since the list was read.
    const fresh = (await readList()).artifacts.find((one) => one.path === path)
    // Gone from the fresh list, it can't be shared any more. The throw ends in the `catch` below
    // before anything is sent.
    if (!fresh) throw new Error(t('publish.failed'))
    const answer = fresh.publishedUrl
      ? await updateArtifact(path)
      : await publishArtifact(path, { mode: 'public' })
    const url = textOf(answer['url'])
    // Counts and logs a first publication alone; an update changes no access. The state before is
    // taken from `fresh` and not from the argument, which may be older.
    if (url && !fresh.publishedUrl) {
      const reportId = textOf(answer['report_id'])
      trackArtifactPublished(reportId || fresh.id, 'public')
      const after = shareStateFingerprint({ publishedUrl: url, accessMode: 'public' })
      logAccessChange(about, { before: shareStateFingerprint(fresh), after, reportId })
    }
    // Brings the new address into the row. The share has succeeded by now, so a failure of this
    // read must not reach the `catch` and be told as a failed share.
    await readList().catch(() => null)
    void reloadArtifacts()
    tell('success', url ? t('publish.sharedUrl', { url }) : t('publish.shared'))
  } catch (error) {
    // Reached from a failed first read, a missing artifact or a refused request alike.
    logAccessChangeFailed(about, refusalReason(error))
    tell('danger', messageOf(error, t('publish.failed')))
  }
  // Runs after success and failure, because the `catch` doesn't rethrow. Were it skipped, no later
  // share would get past the check at the top.
  change({ busy: null })
}

export async function copyAddress({ id, type, publishedUrl = '' }: ArtifactRecord): Promise<void> {
  const t = texts()
  // A copy that didn't work is reported and ends here, so it isn't tracked as a copied link.
  if (!(await copyTextToClipboard(publishedUrl))) return tell('danger', t('publish.copyFailed'))
  trackArtifactLinkCopied({ artifactId: id, artifactType: type, entry: 'utilities' })
  tell('success', t('publish.copied'))
}

export const openAddress = ({ publishedUrl = '' }: ArtifactRecord): void =>
  openExternally(publishedUrl)
