import { useTexts } from '../../../../lib/i18n'
import { Button, Icon } from '../../../../ui'
import { useCopy } from '../../common/use-copy'

const SHOWN_MS = 1200
const TEXTS = { idle: 'copy', copied: 'copied', failed: 'copyFailed' } as const

export interface FigureCopyButtonProps {
  readonly text: string
  /** Its name at rest, such as "Copy SQL". */
  readonly label: string
}

export function FigureCopyButton({ text, label }: FigureCopyButtonProps) {
  const t = useTexts('chat')
  const { state, copy } = useCopy(SHOWN_MS, SHOWN_MS)
  const word = t(`figure.${TEXTS[state]}`)
  return (
    <Button
      size="xs"
      variant="subtle"
      aria-label={state === 'idle' ? label : word}
      onClick={() => void copy(text)}
    >
      <Icon of={state === 'copied' ? 'check' : 'copy'} size={12} />
      {word}
    </Button>
  )
}
