import { useEffect, useState, type ReactNode } from 'react'
import type { BrowserDownload } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Button, Icon, SpokenText } from '../../../ui'
import { keepBrowser } from '../../state/browser/pane'
import { tellPane } from './place-page'
import './browser.css'

/** A press that was meant for something else can't answer so soon. */
const ANSWERS_AFTER_MS = 700

const ENDS = ['waiting', 'progressing', 'completed', 'cancelled'] as const

/** The one to tell of, of a list with the newest first: the first that waits for an answer has its turn. */
export const downloadInView = (
  downloads: readonly BrowserDownload[],
): BrowserDownload | undefined =>
  downloads.findLast(({ state }) => state === 'waiting') ?? downloads[0]

interface DownloadProps {
  readonly sessionId: string
  readonly download: BrowserDownload
}

/** What a page saves, under the page. */
export function Download({ sessionId, download }: DownloadProps) {
  const t = useTexts('chat')
  const { name, folder, state } = download
  const where = t('browser.download.where', { folder })
  const end = ENDS.find((one) => one === state) ?? 'failed'
  const words = t(`browser.download.${end}`, { name, where })
  if (end === 'waiting') {
    const [before, ...after] = words.split(name)
    return (
      <Question key={download.id} sessionId={sessionId} id={download.id}>
        {before}
        <b>{name}</b>
        {after.join(name)}
      </Question>
    )
  }
  return (
    <div className="browser-got" title={words}>
      <Icon of="download" size={14} />
      <span className="cut">{words}</span>
      <SpokenText>{end === 'progressing' ? '' : words}</SpokenText>
    </div>
  )
}

interface QuestionProps {
  readonly sessionId: string
  readonly id: string
  readonly children: ReactNode
}

function Question({ sessionId, id, children }: QuestionProps) {
  const t = useTexts('chat')
  const [isReady, setIsReady] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsReady(true), ANSWERS_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  const answer = (isWanted: boolean) => () => {
    if (!isReady) return
    // They want to see where it is.
    if (isWanted) keepBrowser()
    void tellPane(host.inAppBrowser.answerDownload(sessionId, id, isWanted))
  }
  return (
    <div className="browser-ask" role="alert">
      <Icon of="download" size={14} />
      <p>{children}</p>
      {/* Off for a moment without looking so: they would flicker. */}
      <Button size="sm" variant="subtle" aria-disabled={!isReady} onClick={answer(false)}>
        {t('browser.download.dontSave')}
      </Button>
      <Button size="sm" variant="primary" aria-disabled={!isReady} onClick={answer(true)}>
        {t('browser.download.save')}
      </Button>
    </div>
  )
}
