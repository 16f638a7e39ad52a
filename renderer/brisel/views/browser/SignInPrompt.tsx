/*
 * Asks for a name and password on behalf of a site and hands them over in one call. Both are held
 * only in this component's state, so they go when it unmounts. Submitting gives an object,
 * cancelling gives null, and the caller has to take the form away.
 */
import { useId, useState } from 'react'
import type { LoginAnswer } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { Button, FormField, Input } from '../../../ui'
import './browser.css'

interface SignInPromptProps {
  readonly site: string
  /** Null: the person would rather not. */
  readonly onAnswer: (answer: LoginAnswer | null) => void
}

/** A site asks for a name and a password before it shows anything. */
export function SignInPrompt({ site, onAnswer }: SignInPromptProps) {
  const t = useTexts('chat')
  const id = useId()
  const [username, setUsername] = useState('')
  const [password, setPassword] = useState('')
  return (
    <form
      className="browser-form"
      onSubmit={(event) => {
        // Keeps the window from sending the form itself, which would load the app anew.
        event.preventDefault()
        // Both go out just as typed: nothing is trimmed, since spaces can belong to a password,
        // and empty fields are allowed.
        onAnswer({ username, password })
      }}
    >
      <h3 id={`${id}title`}>{t('browser.signIn.title', { site })}</h3>
      <p id={`${id}hint`}>{t('browser.signIn.hint')}</p>
      <FormField label={t('browser.signIn.username')}>
        <Input
          value={username}
          onChange={setUsername}
          autoComplete="off"
          spellCheck={false}
          aria-describedby={`${id}title ${id}hint`}
          // The page stands still until it is answered.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
        />
      </FormField>
      <FormField label={t('browser.signIn.password')}>
        <Input type="password" value={password} onChange={setPassword} autoComplete="off" />
      </FormField>
      <div className="browser-form-end">
        <Button variant="subtle" onClick={() => onAnswer(null)}>
          {t('browser.signIn.cancel')}
        </Button>
        <Button type="submit" variant="primary">
          {t('browser.signIn.submit')}
        </Button>
      </div>
    </form>
  )
}
