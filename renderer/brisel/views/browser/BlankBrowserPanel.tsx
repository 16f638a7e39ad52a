/*
 * Shows the browser panel while no page is open, with an address bar above and the blank page on
 * the stage. Both hand what was typed to the same `input`, so a request from either one shuts both
 * fields, and its progress shows as the hint in the head. The typed texts stay apart: each field
 * has its own state.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import { BlankPage } from './BlankPage'
import { BrowserPanel } from './BrowserPanel'
import { useBlankInput, type BlankActions } from './use-blank-input'
import './browser.css'

interface BlankBrowserPanelProps {
  readonly taskKey: string
  readonly actions: BlankActions
  /** The person has not switched the browser off for the task. */
  readonly isOn: boolean
}

/** The browser of a task that has none yet. */
export function BlankBrowserPanel({ taskKey, actions, isOn }: BlankBrowserPanelProps) {
  const t = useTexts('chat')
  const input = useBlankInput(actions, { isOn })
  const [address, setAddress] = useState('')
  return (
    <BrowserPanel
      hint={input.busy || t('browser.blank.nothingOpen')}
      bars={
        <form
          className="browser-bar is-address"
          onSubmit={(event) => {
            // Without this the form would be submitted by the browser itself, which loads the page
            // of the app anew.
            event.preventDefault()
            input.go(address)
          }}
        >
          <label>
            <Icon of="globe" size={14} />
            <input
              value={address}
              onChange={(event) => setAddress(event.target.value)}
              placeholder={t('browser.blank.addressPlaceholder')}
              aria-label={t('browser.blank.address')}
              disabled={!input.isUsable || input.busy !== ''}
              spellCheck={false}
              autoCapitalize="off"
              autoCorrect="off"
            />
          </label>
        </form>
      }
    >
      <BlankPage taskKey={taskKey} input={input} isOn={isOn} startsFocused />
    </BrowserPanel>
  )
}
