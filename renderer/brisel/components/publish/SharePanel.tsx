/*
 * Lays out the panel for a first share: a sign-in request if needed, the access editor, notices
 * and a footer. The choices live in the menu object, which the editor and the footer share. While
 * menu.asked holds added people, the notify question takes the footer's place, so sharing can't be
 * pressed again before an answer.
 */
import { useTexts } from '../../../lib/i18n'
import { NotifyQuestion } from './NotifyQuestion'
import {
  AccessEditor,
  PublishNotices,
  SignInFirst,
  useAccessLabel,
  useIsSignedOut,
  useUnready,
} from './panel-parts'
import { PublishActionButton, SharePart } from './pieces'
import type { SharePanelProps } from './panel-props'
import './publish.css'

/** For what nobody else can open yet. */
export function SharePanel(props: SharePanelProps) {
  const { view, menu } = props
  const t = useTexts('artifacts')
  // When set, this is drawn instead of the access editor.
  const unready = useUnready(props)
  const isSignedOut = useIsSignedOut()
  // Any phase but 'idle' disables the button, while only 'publishing' shows it as busy.
  const { phase } = view.state
  return (
    <>
      <h2 className="share-title">{t('publish.share')}</h2>
      <div className="share-body">
        {isSignedOut && <SignInFirst onDone={props.controller.clearError} />}
        <SharePart label={useAccessLabel(props)}>
          {unready ?? <AccessEditor {...props} />}
        </SharePart>
        <PublishNotices {...props} />
      </div>
      {menu.asked ? (
        <NotifyQuestion
          added={menu.asked}
          sharing={view.sharing}
          busy={phase !== 'idle'}
          onAnswer={(notify) => void menu.answer(notify)}
        />
      ) : (
        <footer className="share-foot">
          <PublishActionButton
            variant="primary"
            busy={phase === 'publishing'}
            busyLabel={t('publish.sharingBusy')}
            disabled={phase !== 'idle' || !menu.isReady || isSignedOut}
            onClick={menu.apply}
          >
            {t('publish.share')}
          </PublishActionButton>
        </footer>
      )}
    </>
  )
}
