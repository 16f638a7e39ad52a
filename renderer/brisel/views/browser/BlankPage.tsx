/*
 * Draws the page that a browser begins with: a greeting, a field with its button, and the error if
 * there is one. The component holds nothing but the typed text. Whether the field can be used, is
 * busy or has failed comes from `input`, and a submit goes back there through `go`.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, cx, Icon, PixelSprite } from '../../../ui'
import { blankPageLine } from '../../lib/turn/browser-words'
import { agentLabel } from '../../state/store/server'
import type { BlankInput } from './use-blank-input'
import '../../components/composer/composer.css'
import './blank.css'

interface BlankPageProps {
  /** A task keeps the line that greets it. */
  readonly taskKey: string
  readonly input: BlankInput
  readonly isOn?: boolean
  readonly startsFocused?: boolean
  /** It is on its way out, behind the first page. */
  readonly isLeaving?: boolean
}

/** Where a browser begins: an address, or something to look up. */
export function BlankPage(props: BlankPageProps) {
  // `isOn` changes only the words here. The field is shut by `input.isUsable`, so whoever passes
  // both has to make them agree.
  const { taskKey, input, isOn = true, startsFocused = false, isLeaving = false } = props
  const t = useTexts('chat')
  const agent = useStore(agentLabel)
  const [text, setText] = useState('')
  // The line is chosen by the key of the task, and title and subtitle are both taken from it, so
  // that they belong together.
  const line = blankPageLine(taskKey)
  // Shuts the field and the button alike. The button also waits for more than blanks, but that
  // check trims a copy: `go` gets the text as it was typed.
  const isResting = !input.isUsable || input.busy !== ''
  // On its way out the page is still drawn, but `inert` keeps focus and clicks away from it, so
  // nothing can be typed or sent while the first page takes over.
  return (
    <div className={cx('browser-blank', isLeaving && 'is-leaving')} inert={isLeaving}>
      <div>
        <PixelSprite name="globe" size={42} />
        <h3>{t(`browser.blank.lines.${line}.title`)}</h3>
        <p>
          {isOn ? t(`browser.blank.lines.${line}.subtitle`) : t('browser.blank.off', { agent })}
        </p>
        <form
          className="composer-frame"
          onSubmit={(event) => {
            event.preventDefault()
            input.go(text)
          }}
        >
          <input
            value={text}
            onChange={(event) => setText(event.target.value)}
            placeholder={t('browser.blank.searchPlaceholder')}
            aria-label={t('browser.blank.searchLabel')}
            disabled={isResting}
            // Only where the person opened it.
            // oxlint-disable-next-line jsx-a11y/no-autofocus
            autoFocus={startsFocused}
          />
          <Button
            type="submit"
            size="sm"
            variant="primary"
            busy={input.busy !== ''}
            disabled={isResting || text.trim() === ''}
          >
            {t(input.busy ? 'browser.blank.onIt' : 'browser.blank.go')}
          </Button>
        </form>
        {input.error && (
          <p className="browser-error" role="alert">
            <Icon of="alert" size={14} />
            {input.error}
          </p>
        )}
      </div>
    </div>
  )
}
