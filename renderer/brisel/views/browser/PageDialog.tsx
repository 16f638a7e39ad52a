/*
 * Shows a dialog of the page as a form and gives back one answer. The kind decides its shape: a
 * prompt has a text field, an alert has no way to decline, and leaving a page gets the app's own
 * words. Text and tick box live here until a button is pressed, and `answer` puts them together.
 */
import { useId, useState } from 'react'
import type { BrowserDialog, BrowserDialogAnswer } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { Button, Checkbox, Input } from '../../../ui'
import './browser.css'

interface PageDialogProps {
  readonly dialog: BrowserDialog
  readonly onAnswer: (answer: BrowserDialogAnswer) => void
}

/** What a page wants to say or know before it goes on. */
export function PageDialog({ dialog, onAnswer }: PageDialogProps) {
  const t = useTexts('chat')
  const { host, kind, message, defaultText, canStop } = dialog
  // Read at mount only; a later dialog needs a new key to start with its own default.
  const [text, setText] = useState(defaultText)
  const [stop, setStop] = useState(false)
  const id = useId()
  const isLeaving = kind === 'beforeunload'
  // Without a host the title names no site.
  const says = host ? t('browser.dialog.title', { site: host }) : t('browser.dialog.untitled')
  const title = isLeaving ? t('browser.dialog.leaveTitle') : says
  // Text goes along only for a prompt, and stop only when ticked. A prompt cancelled with "abc"
  // typed and the box ticked gives { accept: false, text: 'abc', stop: true }; a confirmed alert
  // gives { accept: true }.
  const answer = (accept: boolean) =>
    onAnswer({ accept, ...(kind === 'prompt' && { text }), ...(stop && { stop }) })
  return (
    <form
      className="browser-form"
      onSubmit={(event) => {
        // Without this the form would be submitted as a web form and load the app's window anew.
        // Enter in the text field ends here too.
        event.preventDefault()
        answer(true)
      }}
    >
      <h3 id={`${id}title`}>{title}</h3>
      <p id={`${id}text`} className="browser-form-message">
        {isLeaving ? t('browser.dialog.leaveText') : message}
      </p>
      {kind === 'prompt' && (
        <Input
          aria-label={message || title}
          aria-describedby={`${id}title`}
          value={text}
          onChange={setText}
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
        />
      )}
      {canStop && (
        <label>
          <Checkbox size="sm" checked={stop} onCheckedChange={setStop} />
          {t('browser.dialog.stop')}
        </label>
      )}
      <div className="browser-form-end">
        {kind !== 'alert' && (
          <Button variant="subtle" onClick={() => answer(false)}>
            {t(isLeaving ? 'browser.dialog.stay' : 'browser.signIn.cancel')}
          </Button>
        )}
        <Button
          type="submit"
          variant="primary"
          // The focus goes there, past the words.
          aria-describedby={kind === 'prompt' ? undefined : `${id}title ${id}text`}
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus={kind !== 'prompt'}
        >
          {t(isLeaving ? 'browser.dialog.leave' : 'browser.dialog.ok')}
        </Button>
      </div>
    </form>
  )
}
