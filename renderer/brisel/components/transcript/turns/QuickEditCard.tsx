import { Icon } from '../../../../ui'
import type { QuickEditsRow } from '../message-rows'
import './turns.css'

/** Changes that the person had made to an artifact from its own view. */
export function QuickEditCard({ row }: { readonly row: QuickEditsRow }) {
  const { artifactTitle, edits } = row.group
  return (
    <article className="answer-turn quick-edits">
      {artifactTitle && <p className="quick-edits-title">{artifactTitle}</p>}
      <ul>
        {edits.map(({ editId, request, summary, undone }) => (
          <li key={editId} data-undone={undone}>
            <Icon of={undone ? 'undo' : 'edit'} size={12} />
            {summary || request}
          </li>
        ))}
      </ul>
    </article>
  )
}
