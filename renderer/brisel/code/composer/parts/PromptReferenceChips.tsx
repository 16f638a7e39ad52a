/*
 * Shows the references that go along with a prompt as chips, each with its place as the tooltip
 * and a button that hands its path to the caller, who owns the list.
 */
import { useTexts } from '../../../../lib/i18n'
import { Icon, IconButton } from '../../../../ui'
import type { PromptReference } from '../../../api/coding/records/session'
import { placeOfReference } from './references'
import './composer-parts.css'

interface PromptReferenceChipsProps {
  readonly references: readonly PromptReference[]
  readonly busy?: boolean
  /** Takes the path. */
  readonly onRemove: (path: string) => void
}

export function PromptReferenceChips(props: PromptReferenceChipsProps) {
  const { references, busy = false, onRemove } = props
  const t = useTexts('code')
  // Without references nothing is rendered, so no empty list with a label is left for a screen
  // reader.
  if (references.length === 0) return null
  return (
    <ul className="prompt-references" aria-label={t('promptReferences.ariaLabel')}>
      {references.map((reference) => {
        // The path is both the key of a chip and what removal names, so it must occur once in the
        // list, as mergePromptReferences sees to.
        const { name, path, kind } = reference
        return (
          <li key={path} title={placeOfReference(reference)}>
            <Icon of={kind === 'local_image' ? 'image' : 'paperclip'} size={14} />
            <span className="cut">{name}</span>
            <IconButton
              of="close"
              size="xs"
              iconSize={12}
              label={t('promptReferences.removeAriaLabel', { name })}
              disabled={busy}
              onClick={() => onRemove(path)}
            />
          </li>
        )
      })}
    </ul>
  )
}
