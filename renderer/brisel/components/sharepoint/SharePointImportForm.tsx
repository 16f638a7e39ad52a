/*
 * Lets the person choose a library, pick files and folders in it, and import them into a project.
 * usePlaces supplies the connection, site and library; these three decide which folder tree is
 * made and to which place picks and errors belong. The list reports a toggled item, togglePicked
 * works out the new picks, and importFiles sends their ids. The busy flag belongs to the parent,
 * which also receives the result.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { Button, Callout, FormField, ModalBody, ModalFooter, Select, Spinner } from '../../../ui'
import type { SavedConnection } from '../../api/connections/connectors'
import { importSharePointFiles } from '../../api/connections/sharepoint'
import { createFolderTree, type FolderTree, ROOT, type TreeItem } from './folder-tree'
import { type Picked, SharePointFolderList } from './SharePointFolderList'
import type { ImportResult } from './SharePointImportResult'
import { usePlaces } from './use-places'
import './sharepoint.css'

interface SharePointImportFormProps {
  readonly projectName: string
  readonly projectLabel: string
  readonly connections: readonly SavedConnection[]
  readonly busy: boolean
  readonly setBusy: (busy: boolean) => void
  readonly onClose: () => void
  readonly onImported: (result: ImportResult) => void
}

/**
 * Counts picks, not files: a picked folder is one entry, however much is in it.
 */
const MOST_PICKS = 100
const NOTHING: Picked = new Map()

export function SharePointImportForm(props: SharePointImportFormProps) {
  const { projectName, projectLabel, connections, busy, setBusy } = props
  const t = useTexts('library')
  const places = usePlaces(connections)
  const { connection, sites, libraries, message } = places
  const [site, driveId] = [sites.value, libraries.value]
  // Picks and failures are stored with the place they were made for, so a change of library needs
  // no resetting step.
  const [picks, setPicks] = useState({ of: '', items: NOTHING })
  const [failure, setFailure] = useState({ of: '', reason: '' })
  // A new library gets a new tree, so no loaded folders carry over. Until there is a driveId there
  // is no tree, and the form shows a message or the spinner.
  const tree = useMemo(
    () => (driveId ? createFolderTree({ connection, site, driveId }) : null),
    [connection, site, driveId],
  )
  useEffect(() => {
    // Opening the root starts its first load. As toggle flips the state, the check keeps a
    // repeated run of the effect from folding the root again.
    if (tree && !tree.node(ROOT).isExpanded) tree.toggle(ROOT)
  }, [tree])
  /** Another library takes away what was picked and said for this one. */
  const place = [connection, site, driveId].join('\n')
  // Picks of another place are only passed over, not deleted. They show again when the person
  // returns to that place without having picked anything elsewhere.
  const picked = picks.of === place ? picks.items : NOTHING
  const error = failure.of === place ? failure.reason : ''

  // Uses the place and picks of the render in which the button was clicked, so a failure appears
  // only while that same place is chosen.
  const importFiles = async () => {
    setBusy(true)
    setFailure({ of: place, reason: '' })
    try {
      const itemIds = [...picked.keys()]
      const files = { connection, site, driveId, itemIds }
      const result = await importSharePointFiles(projectName, files)
      const detail = { project: projectName }
      // Sent only once the import has succeeded, and before the parent swaps this form for the
      // result.
      window.dispatchEvent(new CustomEvent('vekko:project-files-changed', { detail }))
      props.onImported(result)
    } catch (reason) {
      setFailure({ of: place, reason: messageOf(reason, t('sharepoint.import.failed')) })
    } finally {
      // Runs after success and failure alike. Otherwise the dialog would stay locked after an
      // error.
      setBusy(false)
    }
  }

  return (
    <>
      <ModalBody>
        {error && <Callout variant="danger">{error}</Callout>}
        <Places {...{ connections, places, busy }} />
        <section className="tree" aria-label={t('sharepoint.import.treeAriaLabel')}>
          {message ? (
            <p className="tree-note">{message}</p>
          ) : tree ? (
            <SharePointFolderList
              {...{ tree, picked, busy }}
              folderId={ROOT}
              atCap={picked.size >= MOST_PICKS}
              onTogglePicked={(item) =>
                setPicks({ of: place, items: togglePicked(picked, item, tree) })
              }
            />
          ) : (
            <p className="tree-note">
              <Spinner /> {t('recipients.loading')}
            </p>
          )}
        </section>
      </ModalBody>
      <ModalFooter
        cancel={
          <p className="tree-count" aria-live="polite">
            {t('sharepoint.import.picked', { count: picked.size, max: MOST_PICKS })}
          </p>
        }
      >
        <Button variant="subtle" disabled={busy} onClick={props.onClose}>
          {t('skillModal.cancel')}
        </Button>
        <Button
          variant="primary"
          busy={busy}
          disabled={picked.size === 0}
          onClick={() => void importFiles()}
        >
          {busy
            ? t('sharepoint.import.importing')
            : t('sharepoint.import.importInto', { project: projectLabel })}
        </Button>
      </ModalFooter>
    </>
  )
}

/** A folder takes the place of everything that was picked in it. */
export function togglePicked(
  picked: Picked,
  item: TreeItem,
  tree: Pick<FolderTree, 'node'>,
): Picked {
  // Works on a copy, since the map that came in is React state and must keep its contents.
  const next = new Map(picked)
  // Map.delete returns true only if the item was there, so a second click on a picked item ends
  // here with it removed.
  if (next.delete(item.id)) return next
  // With 100 picks nothing is added and the same map goes back.
  if (next.size >= MOST_PICKS) return picked
  const drop = (folder: string) => {
    // Goes down through what the tree has loaded. A folder that was never opened has no items,
    // which ends the descent there.
    for (const { id, kind } of tree.node(folder).items) {
      next.delete(id)
      if (kind === 'folder') drop(id)
    }
  }
  if (item.kind === 'folder') drop(item.id)
  return next.set(item.id, item)
}

interface PlacesProps {
  readonly connections: readonly SavedConnection[]
  readonly places: ReturnType<typeof usePlaces>
  readonly busy: boolean
}

/** Only what leaves a choice is asked. */
function Places({ connections, places, busy }: PlacesProps) {
  const t = useTexts('library')
  const { connection, pickConnection, sites, libraries } = places
  const named = connections.map(({ name, user_label: label }) => ({
    value: name,
    label: label || name,
  }))
  // Gives false for one choice or none, and React draws nothing for that.
  const select = (
    label: string,
    choices: typeof named,
    value: string,
    pick: (value: string) => void,
  ): ReactNode =>
    choices.length > 1 && (
      <FormField label={label}>
        <Select
          width="100%"
          ariaLabel={label}
          value={value}
          options={choices}
          disabled={busy}
          onValueChange={pick}
        />
      </FormField>
    )
  return (
    <div className="tree-places">
      {select(t('sharepoint.import.connection'), named, connection, pickConnection)}
      {select(t('sharepoint.import.site'), [...sites.choices], sites.value, sites.pick)}
      {select(
        t('sharepoint.import.library'),
        [...libraries.choices],
        libraries.value,
        libraries.pick,
      )}
    </div>
  )
}
