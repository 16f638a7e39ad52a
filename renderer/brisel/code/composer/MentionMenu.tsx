/* oxlint-disable jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus, jsx-a11y/prefer-tag-over-role --
   the prompt keeps the focus and has the keys: it names the row that is at hand. */
import { useTexts } from '../../../lib/i18n'
import type { PromptReference } from '../../api/coding/records/session'
import { placeOfReference } from './parts/references'
import './palette/palette.css'

export const MENTIONS_ID = 'code-mentions'

interface MentionMenuProps {
  readonly results: readonly PromptReference[]
  readonly index: number
  readonly onChoose: (file: PromptReference) => void
}

/** The files of the task, over the prompt that mentions one. */
export function MentionMenu({ results, index, onChoose }: MentionMenuProps) {
  const t = useTexts('code')
  if (results.length === 0) return null
  return (
    <div className="popup prompt-popup">
      <div className="popup-label">{t('mentionMenu.label')}</div>
      <div
        id={MENTIONS_ID}
        role="listbox"
        aria-label={t('mentionMenu.ariaLabel')}
        className="prompt-popup-list"
        // The caret stays where it writes.
        onMouseDown={(event) => event.preventDefault()}
      >
        {results.map((file, position) => (
          <div
            key={file.path}
            id={`${MENTIONS_ID}-${position}`}
            role="option"
            aria-selected={position === index}
            aria-label={placeOfReference(file)}
            data-selected={position === index || undefined}
            className="prompt-row"
            onClick={() => onChoose(file)}
          >
            <span className="prompt-row-option">
              <span className="prompt-row-at">@</span>
              <b>{file.name}</b>
              <span className="prompt-row-path cut">{placeOfReference(file)}</span>
            </span>
          </div>
        ))}
      </div>
    </div>
  )
}
