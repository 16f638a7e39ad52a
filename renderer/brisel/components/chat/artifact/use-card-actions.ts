/*
 * Gives a card its three file actions and one short status that reports on them. Opening and
 * showing in a folder work on the local path and first pass refuseWithoutFile; downloading goes by
 * the record's addresses and needs no path. Each action catches the errors of its calls and turns
 * them into a failed status, so callers need not.
 */
import { diagnostic } from '../../../../../shared/diagnostics'
import { useTexts, type PlainTextKey } from '../../../../lib/i18n'
import { messageOf, readable } from '../../../../lib/message-of'
import { useBriefly } from '../../../../lib/use-briefly'
import { host } from '../../../../platform/host'
import { openLocalFile, revealArtifact } from '../../../api/artifacts'
import { downloadArtifact } from '../../../state/artifacts/download'
import { reloadArtifacts } from '../../../state/data/artifacts'
import type { CardArtifact } from './artifact-card'

const SCOPE = 'renderer.brisel.views.ChatView'
/**
 * A failure stays up longer, 3.2 seconds against 1.8, since it carries a reason to read.
 */
const SHOWN_MS = { done: 1800, failed: 3200 } as const

interface Status {
  readonly tone: keyof typeof SHOWN_MS
  readonly text: string
}

type ArtifactFile = Pick<CardArtifact, 'record' | 'canonicalPath'> &
  Partial<Pick<CardArtifact, 'actionDisabledReason'>>

/**
 * What can be done with an artifact's file, and a word on how it went. Where it fails, the file may have
 * been deleted outside the app: the list tells.
 */
export function useCardActions(file: ArtifactFile) {
  const { record, canonicalPath, actionDisabledReason = '' } = file
  const t = useTexts('chat')
  const [status, show] = useBriefly<Status | null>(null)
  const tell = (tone: Status['tone'], text: string) => show({ tone, text }, SHOWN_MS[tone])
  const done = (key: PlainTextKey<'chat'>) => tell('done', t(key))
  const fail = (text: string) => tell('failed', text)
  // Returns true once it has told why, so that the caller stops; a path counts only without a
  // disabled reason.
  const refuseWithoutFile = (): boolean => {
    if (canonicalPath && !actionDisabledReason) return false
    fail(actionDisabledReason || t('chatView.artifactCard.noPathAvailable'))
    return true
  }

  const shownInFolder = host.isMac()
    ? 'chatView.artifactCard.shownInFinder'
    : 'chatView.artifactCard.shownInFolder'

  const openOutside = async () => {
    if (refuseWithoutFile()) return
    try {
      const opened = await openLocalFile(canonicalPath)
      // A refusal is thrown so that it shares logging, message and list reload with a failed call.
      if (!opened.ok) throw new Error(opened.reason)
      // The call can succeed by showing the file in its folder instead, which gets its own word.
      done(opened.isShownInFolder ? shownInFolder : 'chatView.artifactCard.opened')
    } catch (error) {
      diagnostic(SCOPE, 'ERROR', 'artifact_open_failed', error)
      fail(messageOf(error) || t('chatView.artifactCard.couldNotOpen'))
      void reloadArtifacts()
    }
  }

  /** Where the desktop cannot show it, the local server can try. */
  const showInFolder = async () => {
    if (refuseWithoutFile()) return
    // Kept from the first try, to be told only if the second fails without a message of its own.
    let reason = ''
    try {
      const answer = await host.showItemInFolder(canonicalPath)
      if (answer.ok) return done(shownInFolder)
      reason = readable(answer.reason)
    } catch (error) {
      reason = messageOf(error)
    }
    try {
      await revealArtifact(canonicalPath)
      done(shownInFolder)
    } catch (error) {
      diagnostic(SCOPE, 'ERROR', 'artifact_reveal_failed', error)
      fail(messageOf(error) || reason || t('chatView.artifactCard.couldNotShow'))
      void reloadArtifacts()
    }
  }

  const download = async () => {
    if (!record.serveUrl && !record.draftUrl) {
      return fail(t('chatView.artifactCard.noDownloadableFile'))
    }
    done('chatView.artifactCard.downloading')
    try {
      // A falsy answer is not treated as a failure: the word about downloading is simply taken
      // away.
      if (!(await downloadArtifact({ artifact: record, entry: 'chat' }))) show(null)
    } catch (error) {
      diagnostic(SCOPE, 'ERROR', 'artifact_download_failed', error)
      fail(messageOf(error))
    }
  }
  return { status, fail, openOutside, showInFolder, download }
}
