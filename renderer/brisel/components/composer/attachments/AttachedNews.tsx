import { useState } from 'react'
import { formatList, useTexts } from '../../../../lib/i18n'

/** Says which files have come into the composer: the focus stays in its text. */
export function AttachedNews({ names }: { readonly names: readonly string[] }) {
  const t = useTexts('chat')
  const [seen, setSeen] = useState({ names, added: '' })
  if (names.join('\n') !== seen.names.join('\n')) {
    setSeen({ names, added: formatList(names.filter((name) => !seen.names.includes(name))) })
  }
  return (
    <output className="unseen">
      {seen.added && t('composer.attachment.added', { names: seen.added })}
    </output>
  )
}
