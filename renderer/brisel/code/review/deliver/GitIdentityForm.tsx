/*
 * Asks for a name and an email address while a commit waits for them, then passes both to
 * `commitAs` together with the waiting message. The outer component mounts the fields only while
 * there is such a message, so what was typed and the remembered focus start afresh each time the
 * form appears. The account's own name and address fill the fields until the person types
 * something else.
 */
import { useId, useLayoutEffect, useRef, useState, type SyntheticEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Button, Callout, Input } from '../../../../ui'
import { useCurrentUser } from '../../../state/account/use-current-user'
import { commitAs, useWaitingCommit } from '../requests'
import { useCanChange } from '../use-can-change'
import './deliver.css'

/** What else an address may be is git's matter. */
const EMAIL = /^\S+@\S+$/

interface GitIdentityFormProps {
  readonly taskId: string
}

/** Asks who commits, for as long as a commit waits for it. */
export function GitIdentityForm({ taskId }: GitIdentityFormProps) {
  // Only null hides the form. An empty string would still count as a waiting commit.
  const [message] = useWaitingCommit(taskId)
  return message === null ? null : <IdentityFields taskId={taskId} message={message} />
}

interface IdentityFieldsProps extends GitIdentityFormProps {
  /** Of the commit that waits. */
  readonly message: string
}

/** Whoever has asked for a commit goes on where they did once the form has gone. */
function useWayBack() {
  const form = useRef<HTMLFormElement>(null)
  // The initializer runs during the first render, before the name field exists and takes the
  // focus. Read in an effect, the active element would already be that field, and the way back
  // would be lost.
  const [opener] = useState(() => document.activeElement)
  // It has to be a layout effect: its cleanup runs before React takes the form out of the page,
  // while the focus can still be found inside. The cleanup of a plain effect would come too late
  // for that.
  useLayoutEffect(() => {
    // Held in a variable because React may have set the ref to null by the time the cleanup runs.
    const element = form.current
    return () => {
      // The focus goes back only if it is still within the form, so a person who has moved on to
      // another control is not pulled away.
      if (element?.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus()
    }
  }, [opener])
  return form
}

function IdentityFields({ taskId, message }: IdentityFieldsProps) {
  const t = useTexts('code')
  const user = useCurrentUser()
  const canChange = useCanChange(taskId)
  // A missing field means that it was not touched, so the account's value shows through, even if
  // it arrives later. A field that was emptied holds '' and stays empty, because `??` passes over
  // only null and undefined.
  const [typed, setTyped] = useState<{ readonly name?: string; readonly email?: string }>({})
  // Trimmed for the check and for sending, but not for the field: "Ada " stays as typed, so that a
  // second name can follow, while "Ada" is what gets sent.
  const name = (typed.name ?? user?.name ?? '').trim()
  const email = (typed.email ?? user?.email ?? '').trim()
  const { isBusy, error, run } = useAct()
  const form = useWayBack()
  const id = useId()
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    void run(() => commitAs(taskId, { name, email }, message), t('gitIdentity.saveFailed'))
  }
  return (
    <section>
      <form
        ref={form}
        className="identity-form"
        aria-labelledby={`${id}title`}
        aria-describedby={`${id}body`}
        onSubmit={submit}
      >
        <h3 id={`${id}title`}>{t('gitIdentity.title')}</h3>
        <p id={`${id}body`}>{t('gitIdentity.body')}</p>
        <Input
          // The commit that the person has just asked for waits for this.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          autoComplete="name"
          aria-label={t('gitIdentity.nameAriaLabel')}
          aria-describedby={`${id}body`}
          placeholder={t('gitIdentity.namePlaceholder')}
          value={typed.name ?? user?.name ?? ''}
          onChange={(next) => setTyped({ ...typed, name: next })}
        />
        <Input
          type="email"
          autoComplete="email"
          aria-label={t('gitIdentity.emailAriaLabel')}
          placeholder="you@example.com"
          value={typed.email ?? user?.email ?? ''}
          onChange={(next) => setTyped({ ...typed, email: next })}
        />
        <Button
          type="submit"
          variant="primary"
          size="sm"
          busy={isBusy}
          disabled={(!canChange && !isBusy) || name === '' || !EMAIL.test(email)}
        >
          {t(isBusy ? 'gitIdentity.saving' : 'gitIdentity.save')}
        </Button>
      </form>
      {error && <Callout variant="danger">{error}</Callout>}
    </section>
  )
}
