import { useId, type Ref } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button } from '../../../ui'
import { setReadsAloud, useReadsAloud } from './read-aloud'
import { wayOutLabel } from './way-out'
import './terminal.css'

interface TerminalHomeProps {
  readonly ref: Ref<HTMLElement>
  /** Names it for those who hear the page. */
  readonly label: string
}

/** Where a terminal opens, and which keys lead out of it: all others belong to its programs. */
export function TerminalHome({ ref, label }: TerminalHomeProps) {
  const t = useTexts('chat')
  const wayOutId = useId()
  const isRead = useReadsAloud()
  return (
    <>
      <section ref={ref} className="terminal-home" aria-label={label} aria-describedby={wayOutId} />
      <div className="terminal-foot">
        <Button
          variant="subtle"
          size="xs"
          className="terminal-read"
          aria-pressed={isRead}
          onClick={() => setReadsAloud(!isRead)}
        >
          {t('codingTerminal.readAloud')}
        </Button>
        <p id={wayOutId} className="terminal-way-out">
          {t('codingTerminal.wayOut', { keys: wayOutLabel() })}
        </p>
      </div>
    </>
  )
}
