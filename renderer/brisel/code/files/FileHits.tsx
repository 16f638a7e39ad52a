import { useTexts } from '../../../lib/i18n'
import { EmptyState } from '../../../ui'
import type { WorkspaceSearchHit } from '../../api/coding/operations/files'
import { FilePath } from '../session/view/facts'
import type { FilePlace } from './use-open-file'
import './files.css'

interface FileHitsProps {
  readonly hits: readonly WorkspaceSearchHit[]
  readonly words: string
  /** The task has several folders: each hit says in which it is. */
  readonly isNamed: boolean
  /** Nothing more comes. */
  readonly isSettled: boolean
  readonly onOpen: (place: FilePlace) => void
}

export function FileHits({ hits, words, isNamed, isSettled, onOpen }: FileHitsProps) {
  const t = useTexts('code')
  if (hits.length === 0) {
    return (
      isSettled && (
        <EmptyState
          title={t('filesPanel.noMatches.title')}
          description={t('filesPanel.noMatches.description')}
        />
      )
    )
  }
  return (
    <div className="files-body">
      {hits.map((hit) => {
        const { resource_name: folder, path, line, preview } = hit
        return (
          <button
            key={`${hit.resource_id}:${path}:${line}`}
            type="button"
            className="files-hit"
            onClick={() => onOpen(hit)}
          >
            <span className="files-hit-place">
              <FilePath path={isNamed ? `${folder}/${path}` : path} />
              {line !== undefined && `:${line}`}
            </span>
            {preview && (
              <code className="cut">
                <Marked text={preview} words={words.trim()} />
              </code>
            )}
          </button>
        )
      })}
    </div>
  )
}

/** Shows where the words stand in a line. */
function Marked({ text, words }: { readonly text: string; readonly words: string }) {
  const [low, wanted] = [text.toLowerCase(), words.toLowerCase()]
  // Some letters are longer in lower case: then the places don't fit.
  if (wanted === '' || low.length !== text.length) return text
  const parts = low.split(wanted)
  let end = 0
  return parts.map((part, index) => {
    const start = end
    end += part.length + wanted.length
    const found = text.slice(start + part.length, end)
    return (
      // The same text always has the same parts.
      // oxlint-disable-next-line react/no-array-index-key
      <span key={index}>
        {text.slice(start, start + part.length)}
        {index < parts.length - 1 && <mark>{found}</mark>}
      </span>
    )
  })
}
