/*
 * Shows the directory of services in a dialog and starts what is chosen there. The entries live in
 * the `catalogue` store; `useLoading` only asks for them again and follows how that attempt goes,
 * so earlier entries stay in view during a load and after a failed one. The toolbar changes the
 * `choices`, which `DirectoryList` gets together with the entries. Each pick closes the dialog
 * before its action starts.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { onAnswer } from '../../../../lib/on-answer'
import { useStore } from '../../../../lib/store'
import { Icon, Input, Modal, ModalBody, ModalHeader, ModalSection, Select } from '../../../../ui'
import type { ConnectorEntry } from '../../../api/connections/connectors'
import { compareNames } from '../../../lib/compare-names'
import { catalogue, loadCatalogue, offers } from '../../../state/connections/catalogue'
import type { DialogProps } from '../../../state/dialogs'
import { LoadFailedNotice } from '../../common/LoadStatus'
import { openCustomMcp } from '../../custom-mcp/open-dialog'
import { connectService } from '../connect-service'
import { buildConnector, offerDesktop } from './actions'
import { categoryLabel, categoryOf } from './categories'
import { ALL, type Choices, DirectoryList } from './DirectoryList'
import { DesktopNote } from './DesktopNote'
import './directory.css'

/** All services that can be connected, and ways to those that are not among them. */
export function ConnectorPicker({ open, onClose }: DialogProps) {
  const t = useTexts('library')
  // Kept here because the toolbar writes the choices and the list reads them. A newly mounted
  // dialog starts with no search and all categories.
  const [choices, setChoices] = useState<Choices>({ query: '', category: ALL, sort: 'default' })
  const entries = useStore(catalogue)
  // The failure takes the list's place only when there are no entries. With some from before, the
  // list stays and the failure isn't shown.
  const { isLoading, failure, retry } = useLoading()
  const ways = useStore(offers)
  const close = () => onClose()
  /** The directory makes room for what was chosen in it. */
  const leaving =
    <Rest extends readonly unknown[]>(act: (...given: Rest) => unknown) =>
    (...given: Rest) => {
      // The action isn't awaited, so its outcome can't be shown here: the dialog has already been
      // told to close.
      close()
      void act(...given)
    }
  return (
    <Modal open={open} onClose={close} width="min(960px, 94vw)" height="min(704px, 88vh)">
      <ModalHeader title={t('connectorPicker.title')} onClose={close} />
      <ModalSection>
        <Toolbar choices={choices} entries={entries} onChange={setChoices} />
      </ModalSection>
      <ModalBody>
        <div className="directory">
          <DesktopNote entries={entries} />
          {failure && entries.length === 0 ? (
            <LoadFailedNotice message={failure} onRetry={retry} />
          ) : (
            <DirectoryList
              {...{ choices, entries, isLoading }}
              offers={ways}
              onPick={leaving((connector: ConnectorEntry) => connectService(connector))}
              onDesktopOnly={leaving((connector: ConnectorEntry) =>
                offerDesktop(connector, entries, ways.canBuild),
              )}
              onBuildCustom={leaving(buildConnector)}
              onAddMcpUrl={leaving(openCustomMcp)}
            />
          )}
        </div>
      </ModalBody>
    </Modal>
  )
}

/** How the list that the dialog asks for fares. What was had before stays meanwhile. */
function useLoading() {
  const t = useTexts('library')
  // Attempts count from 1 while `ended` starts at 0, so the very first render is already loading,
  // before the effect has run.
  const [attempt, setAttempt] = useState(1)
  const [ended, setEnded] = useState({ attempt: 0, failure: '' })
  // An effect event reads the current attempt and texts without being a dependency, so a change of
  // language doesn't load the catalogue again.
  const fail = useEffectEvent((error: unknown) =>
    setEnded({ attempt, failure: messageOf(error, t('connectorPicker.loadFailed')) }),
  )
  // What `onAnswer` returns is the effect's cleanup, which React runs before the next attempt and
  // on unmounting. The answer itself isn't used here, as the dialog reads its entries from the
  // store.
  useEffect(
    () => onAnswer(loadCatalogue(), () => setEnded({ attempt, failure: '' }), fail),
    [attempt],
  )
  // When attempt 1 has failed, `ended.attempt` is 1. A retry makes `attempt` 2, which counts as
  // loading and hides the old failure until attempt 2 ends.
  const isLoading = ended.attempt !== attempt
  return {
    isLoading,
    failure: isLoading ? '' : ended.failure,
    // Two clicks within one render both ask for the same number, so they start one load and not
    // two.
    retry: () => setAttempt(attempt + 1),
  }
}

interface ToolbarProps {
  readonly choices: Choices
  readonly entries: readonly ConnectorEntry[]
  readonly onChange: (choices: Choices) => void
}

function Toolbar({ choices, entries, onChange }: ToolbarProps) {
  const t = useTexts('library')
  // Each control sends back all the choices with its own part replaced, so a new search keeps the
  // category and the order.
  const { query, category, sort } = choices
  // Taken from all entries and not from those that match the search, so the options don't shrink
  // while somebody types. They are sorted by the translated label, which is what people see.
  const categories = [...new Set(entries.map(categoryOf))]
    .map((value) => ({ value, label: categoryLabel(value, t) }))
    .toSorted((one, other) => compareNames(one.label, other.label))
  return (
    <>
      <Input
        wrapperClassName="directory-search"
        leading={<Icon of="search" />}
        placeholder={t('connectorPicker.searchPlaceholder')}
        aria-label={t('connectorPicker.searchAriaLabel')}
        spellCheck={false}
        autoCapitalize="off"
        autoCorrect="off"
        value={query}
        onChange={(next) => onChange({ ...choices, query: next })}
      />
      <span className="grow" />
      <Select
        variant="pill"
        label={t('connectorPicker.filterBy')}
        value={category}
        options={[
          { value: ALL, label: t('connectorPicker.allCategories') },
          { separator: true },
          ...categories,
        ]}
        onValueChange={(next) => onChange({ ...choices, category: next })}
      />
      <Select
        variant="pill"
        label={t('connectorPicker.sortBy')}
        value={sort}
        options={[
          { value: 'default', label: t('connectorPicker.byCategory') },
          { value: 'name', label: t('connectorPicker.byName') },
        ]}
        onValueChange={(next) =>
          onChange({ ...choices, sort: next === 'name' ? 'name' : 'default' })
        }
      />
    </>
  )
}
