/*
 * Draws one folder of a SharePoint library as rows with checkboxes, and calls itself for each
 * expanded subfolder, one level deeper. What is loaded and expanded lives in the tree's store and
 * what is picked comes from the parent, so the list keeps no state of its own. Clicks go to the
 * tree for folding, paging and retrying, and to onTogglePicked for picking. Under the items, a
 * note tells of loading, an error, a further page or an empty folder.
 */
import type { CSSProperties } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Checkbox, Icon, type IconName, Spinner } from '../../../ui'
import { sizeText } from '../../lib/size-text'
import type { FolderTree, TreeItem } from './folder-tree'
import './sharepoint.css'

export type Picked = ReadonlyMap<string, TreeItem>

interface SharePointFolderListProps {
  readonly tree: FolderTree
  readonly folderId: string
  readonly depth?: number
  /** A folder above is picked, and everything in it. */
  readonly covered?: boolean
  readonly picked: Picked
  /**
   * No further pick fits. Rows that aren't picked are then disabled, while picked ones can still
   * be given back.
   */
  readonly atCap: boolean
  readonly busy: boolean
  readonly onTogglePicked: (item: TreeItem) => void
}

export function SharePointFolderList(props: SharePointFolderListProps) {
  const { tree, folderId, depth = 0, covered = false, picked } = props
  const t = useTexts('library')
  // The returned value isn't needed: subscribing draws the list again when a node changes, which
  // the plain reads through tree.node wouldn't do.
  useStore(tree.nodes)
  const { items, cursor, isLoaded, isLoading, error } = tree.node(folderId)
  // CSSProperties knows no custom properties, hence the cast.
  const style = { '--depth': depth } as CSSProperties
  return (
    <>
      {items.map((item) => (
        <div key={item.id}>
          <Row {...props} item={item} style={style} />
          {item.kind === 'folder' && tree.node(item.id).isExpanded && (
            <SharePointFolderList
              {...props}
              folderId={item.id}
              depth={depth + 1}
              covered={covered || picked.has(item.id)}
            />
          )}
        </div>
      ))}
      {(isLoading || error || cursor || items.length === 0) && (
        <div className="tree-note" style={style}>
          {isLoading ? (
            <>
              <Spinner /> {t('recipients.loading')}
            </>
          ) : error ? (
            <>
              <span className="field-error">{error}</span>
              <Button size="xs" onClick={() => tree.retry(folderId)}>
                {t('datasource.tryAgain')}
              </Button>
            </>
          ) : cursor ? (
            <Button size="xs" onClick={() => tree.loadMore(folderId)}>
              {t('sharepoint.import.loadMore')}
            </Button>
          ) : (
            isLoaded && t('sharepoint.import.emptyFolder')
          )}
        </div>
      )}
    </>
  )
}

interface RowProps extends SharePointFolderListProps {
  readonly item: TreeItem
  readonly style: CSSProperties
}

function Row({ tree, item, style, covered = false, picked, atCap, busy, ...props }: RowProps) {
  const t = useTexts('library')
  const { id, name, kind, size } = item
  // Kept apart from covered: only an item's own pick can be undone in its row. One that is covered
  // by a folder above looks checked but is disabled.
  const isPicked = picked.has(id)
  const isExpanded = tree.node(id).isExpanded
  return (
    <div className="tree-row" style={style}>
      {kind === 'folder' ? (
        <button
          type="button"
          className="tree-turn"
          aria-expanded={isExpanded}
          aria-label={t(isExpanded ? 'sharepoint.import.collapse' : 'sharepoint.import.expand', {
            name,
          })}
          onClick={() => tree.toggle(id)}
        >
          <Icon of="chevRight" size={12} />
        </button>
      ) : (
        <span className="tree-turn" />
      )}
      <Checkbox
        size="sm"
        checked={isPicked || covered}
        disabled={busy || covered || kind === 'other' || (atCap && !isPicked)}
        aria-label={t('sharepoint.import.pick', { name })}
        onCheckedChange={() => props.onTogglePicked(item)}
      />
      <Icon of={iconOf(item)} size={16} />
      <span className="cut" title={name}>
        {name}
      </span>
      {kind !== 'folder' && size > 0 && <span className="tree-size">{sizeText(size)}</span>}
    </div>
  )
}

const iconOf = ({ kind, name }: TreeItem): IconName => {
  if (kind === 'folder') return 'folder'
  // Goes by the end of the name, in upper or lower case: 'Plan.XLSX' gets the table,
  // 'plan.xlsx.pdf' the document.
  return /\.(?:xlsx?|csv|ods)$/i.test(name) ? 'table' : 'doc'
}
