/*
 * Draws one extension as a row: its label, whatever texts and path it has, the others it
 * supersedes, and its status word as it came.
 */
import { useTexts } from '../../../lib/i18n'
import type { TaskExtensions } from '../../api/coding/operations/sessions'
import { FilePath } from '../session/view/facts'
import './extensions.css'

/**
 * Other status words still show in the row, only without the mark `data-is-on`.
 */
const AT_WORK = new Set(['enabled', 'callable', 'available'])

interface ExtensionRowProps {
  /**
   * Rows of all tabs come through here, so the entries of the other lists have to fit the type of
   * a skill.
   */
  readonly extension: TaskExtensions['skills'][number]
}

export function ExtensionRow({ extension }: ExtensionRowProps) {
  const t = useTexts('code')
  const { label, description, detail, path, status, supersedes } = extension
  // With undefined React leaves the attribute out; false would be written as "false" and still
  // match a selector for its presence.
  return (
    <div className="extension" data-is-on={AT_WORK.has(status) || undefined}>
      <div>
        <strong>{label}</strong>
        {(description || detail) && <p>{[description, detail].filter(Boolean).join(' · ')}</p>}
        {path && <FilePath path={path} />}
        {supersedes.map((other) => (
          <p key={other.id}>
            {other.path
              ? t('extensions.alsoInstalledAt', { location: other.detail, path: other.path })
              : t('extensions.alsoInstalled', { location: other.detail })}
          </p>
        ))}
      </div>
      <span>{status}</span>
    </div>
  )
}
