import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon } from '../../../../ui'
import { copyTextToClipboard } from '../clipboard'

const SHOWN_MS = 1200
const RESULTS = { idle: 'copy', copied: 'copied', failed: 'copyFailed' } as const

export interface FigureCopyButtonProps {
  readonly text: string
  /** Its name at rest, such as "Copy SQL". */
  readonly label: string
}

export function FigureCopyButton({ text, label }: FigureCopyButtonProps) {
  const t = useTexts('chat')
  // A new object for each press, so that each is shown for its whole time.
  const [{ result }, setState] = useState<{ readonly result: keyof typeof RESULTS }>({
    result: 'idle',
  })
  const [presses, setPresses] = useState(0)
  useEffect(() => {
    if (presses === 0) return undefined
    const timer = setTimeout(() => setState({ result: 'idle' }), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [presses])
  const copy = async (): Promise<void> => {
    const copied = await copyTextToClipboard(text)
    setState({ result: copied ? 'copied' : 'failed' })
    setPresses((count) => count + 1)
  }
  const word = t(`figure.${RESULTS[result]}`)
  return (
    <Button
      size="xs"
      variant="subtle"
      aria-label={result === 'idle' ? label : word}
      onClick={() => void copy()}
    >
      <Icon of={result === 'copied' ? 'check' : 'copy'} size={12} />
      {word}
    </Button>
  )
}
