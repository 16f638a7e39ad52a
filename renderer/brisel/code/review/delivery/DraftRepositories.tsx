/*
 * Draws one row per repository with a checkbox, and lets a chosen one have a title and body of its
 * own. The choice and the words live in the parent: they come in as props, and ticking or typing
 * hands the new value to onChoose or onWrite. The parent has to pass that value back down, or the
 * controls keep showing the old one.
 */
import { useTexts } from '../../../../lib/i18n'
import { Checkbox, Collapsible, Input, Textarea } from '../../../../ui'
import type { OwnWords } from './drafts'
import { baseBranchOf } from './labels'
import type { DeliveryItem } from './records'
import '../deliver/deliver.css'
import './delivery.css'

interface DraftRepositoriesProps {
  readonly items: readonly DeliveryItem[]
  /** The ids of their folders. */
  readonly chosen: readonly string[]
  readonly onChoose: (chosen: readonly string[]) => void
  /** Written for all of them. */
  readonly shared: OwnWords
  /**
   * Keyed by folder id. A folder without an entry shows the shared words.
   */
  readonly own: Readonly<Record<string, OwnWords>>
  readonly onWrite: (folderId: string, words: OwnWords) => void
}

/** Which repositories get a draft, and what is different in some. */
export function DraftRepositories(props: DraftRepositoriesProps) {
  const { items, chosen, onChoose, shared, own, onWrite } = props
  const t = useTexts('code')
  // Builds a new array, since the one in the props is readonly. A ticked id goes to the end, so
  // the order is that of ticking and not of the items: ['b'] with 'a' ticked becomes ['b', 'a'].
  const toggle = (id: string, isIn: boolean) =>
    onChoose(isIn ? [...chosen, id] : chosen.filter((one) => one !== id))
  return (
    <Collapsible
      variant="compact"
      defaultOpen
      title={t('draftPullRequest.repositories')}
      meta={t('draftPullRequest.selectedOf', { selected: chosen.length, total: items.length })}
    >
      {items.map((item) => {
        const { folder_id: id, folder_name: name } = item
        // An entry replaces the shared words as a whole, not field by field. The edits below
        // spread `words`, so the first change of a title also hands over the shared body as this
        // folder's own.
        const words = own[id] ?? shared
        return (
          <div key={id} className="draft-repository">
            <Checkbox
              aria-label={t('draftPullRequest.includeAriaLabel', { name })}
              checked={chosen.includes(id)}
              onCheckedChange={(isIn) => toggle(id, isIn)}
            />
            <span className="cut">{name}</span>
            <span className="deliver-second">
              {t('draftPullRequest.into', { branch: baseBranchOf(item) })}
            </span>
            {chosen.includes(id) && (
              <Collapsible variant="compact" title={t('draftPullRequest.editOverride')}>
                <Input
                  aria-label={t('draftPullRequest.titlePlaceholder')}
                  placeholder={t('draftPullRequest.titlePlaceholder')}
                  value={words.title}
                  onChange={(title) => onWrite(id, { ...words, title })}
                />
                <Textarea
                  rows={2}
                  aria-label={t('draftPullRequest.bodyPlaceholder')}
                  placeholder={t('draftPullRequest.bodyPlaceholder')}
                  value={words.body}
                  onChange={(body) => onWrite(id, { ...words, body })}
                />
              </Collapsible>
            )}
          </div>
        )
      })}
    </Collapsible>
  )
}
