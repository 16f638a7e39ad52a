import { useId, useState, type ReactNode } from 'react'
import { IconButton, Tooltip } from '../../../../ui'
import './browser.css'

interface InfoTipProps {
  readonly label: string
  readonly info: ReactNode
  /** The control that the words are about. */
  readonly children: ReactNode
}

/** Words that are too long to stand beside a control. They stay while somebody presses around. */
export function InfoTip({ label, info, children }: InfoTipProps) {
  const words = useId()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Tooltip
      className="info-tip"
      content={info}
      open={isOpen}
      onOpenChange={setIsOpen}
      closeOnClick={false}
    >
      <span className="with-info">
        <span id={words} hidden>
          {info}
        </span>
        <IconButton
          of="info"
          size="xs"
          label={label}
          tooltip=""
          aria-expanded={isOpen}
          aria-describedby={words}
          onClick={() => setIsOpen(true)}
        />
        {children}
      </span>
    </Tooltip>
  )
}
