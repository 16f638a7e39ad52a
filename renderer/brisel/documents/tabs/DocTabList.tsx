/*
 * Draws a document's tabs as a vertical list in which they can be renamed, moved, deleted and
 * added. Changes to the tabs go out as operations through `apply`, and what is drawn comes from
 * the `tabs` handed in; the only state kept here is which tab's name is being edited. Adding runs
 * in a fixed order: `addTab` waits for the save and finds the new id, then that tab is selected
 * and its name field opens. Selection belongs to the caller, who hears of it through `onSelect`.
 */
import { useState, type Ref } from 'react'
import type { DocTab } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts, type Translate } from '../../../lib/i18n'
import { Button, Icon, IconButton, Menu, type MenuEntry } from '../../../ui'
import { RenameField } from '../../components/common/RenameField'
import type { SavedBatch } from '../api/documents-api'
import { moveAmongTabs, tabAttributes, tabElementId, type TabsProps } from './tab-keys'
import './tabs.css'
import { NEW_TAB, tabTitle } from './tab-title'

interface DocTabListProps extends TabsProps {
  /**
   * Without it the tabs can still be selected, but renaming, the menus and the add button are
   * gone.
   */
  readonly editable: boolean
  /**
   * `addTab` needs the saved document from the answer and takes null as nothing added.
   */
  readonly apply: (ops: readonly DocOp[]) => Promise<SavedBatch | null>
  readonly onHide: () => void
  readonly isHidden: boolean
  /**
   * Counts only together with `editable`: the add button needs both.
   */
  readonly addable: boolean
}

/** The name that a new tab has until somebody gives it one. */
/** Adds a tab. Answers its id once it is there. */
export async function addTab(
  tabs: readonly DocTab[],
  apply: DocTabListProps['apply'],
): Promise<string | null> {
  // The operation carries no id, so the new tab is recognised as the first one in the saved
  // document whose id was not there before. With a and b known and a, b and c saved, the answer is
  // c.
  const known = new Set(tabs.map(({ id }) => id))
  const saved = await apply([{ op: 'add_tab', title: NEW_TAB }])
  return saved?.doc.tabs.find(({ id }) => !known.has(id))?.id ?? null
}

function tabMenu(
  { tabs, activeId, apply, onSelect }: DocTabListProps,
  tab: DocTab,
  rename: () => void,
  t: Translate<'docs'>,
): readonly MenuEntry[] {
  // Counted from zero and found by identity, so `tab` has to be an object out of this very `tabs`
  // array.
  const at = tabs.indexOf(tab)
  // Positions are counted from one.
  const moveTo = (index: number) => void apply([{ op: 'move_tab', tab: tab.id, index }])
  const remove = () => {
    void apply([{ op: 'delete_tab', tab: tab.id }])
    // The first tab takes over, or the second where the first is the one deleted. It is read from
    // the list as it was drawn, which still holds the deleted tab.
    const next = tabs[at === 0 ? 1 : 0]
    // Deleting a tab that is not active leaves the selection alone. The switch does not wait for
    // the save.
    if (tab.id === activeId && next) onSelect(next.id)
  }
  // The last tab has to stay, which also means that a deleted tab has another one to hand the
  // selection to.
  const canDelete = tabs.length > 1
  return [
    { id: 'rename', label: t('tabs.rename'), onClick: rename },
    at > 0 && { id: 'up', label: t('tabs.moveUp'), onClick: () => moveTo(at) },
    at < tabs.length - 1 && {
      id: 'down',
      label: t('tabs.moveDown'),
      // The tab at index 0 has position 1, so one step down is position 2, or `at + 2`. One step
      // up is `at` itself: index 2 is position 3 and goes to 2.
      onClick: () => moveTo(at + 2),
    },
    canDelete && { divider: true },
    canDelete && { id: 'del', label: t('tabs.delete'), danger: true, onClick: remove },
  ]
}

/** The tabs of a document, in a list beside its page. */
export function DocTabList(props: DocTabListProps) {
  const { tabs, activeId, unseen, editable, apply, onSelect } = props
  const t = useTexts('docs')
  // The id of the one tab whose name is being edited, or null. An id that is not drawn yet does no
  // harm: its field appears once the tab is in `tabs`.
  const [renaming, setRenaming] = useState<string | null>(null)
  const add = async () => {
    const id = await addTab(tabs, apply)
    // Nothing was added, so selection and renaming stay as they are.
    if (id === null) return
    onSelect(id)
    setRenaming(id)
  }
  const rename = (tab: DocTab, title: string | null) => {
    // The field closes in either case; a null title means that there is no name to send.
    setRenaming(null)
    if (title !== null) void apply([{ op: 'rename_tab', tab: tab.id, title }])
  }
  // A hidden list stays mounted, and `inert` keeps focus and clicks out of it.
  return (
    <nav className="doc-tabs" aria-label={t('tabs.label')} inert={props.isHidden}>
      <div className="doc-tabs-head">
        {t('tabs.label')}
        <IconButton of="panelLeft" size="xs" label={t('tabs.hide')} onClick={props.onHide} />
      </div>
      {/* A list of tabs holds nothing else, but their menus stand between them. */}
      <div
        role="tablist"
        aria-orientation="vertical"
        aria-label={t('tabs.label')}
        aria-owns={tabs.map(({ id }) => tabElementId(props.idBase, id)).join(' ')}
      />
      <div
        role="presentation"
        onKeyDown={(event) => {
          const tab = tabs.find(({ id }) => id === activeId)
          // Keys pressed in the name field and on the menu buttons bubble up to here too, so F2
          // counts only when it comes from a tab button.
          const isOnTab = (event.target as Element).matches('[role="tab"]')
          if (event.key === 'F2' && isOnTab && editable && tab) {
            event.preventDefault()
            setRenaming(tab.id)
          } else moveAmongTabs(event, props, 'vertical')
        }}
      >
        {tabs.map((tab) => (
          <div key={tab.id} role="presentation" className="doc-tab">
            {editable && renaming === tab.id ? (
              <RenameField
                name={tabTitle(tab)}
                label={t('tabs.name')}
                onDone={(title) => rename(tab, title)}
              />
            ) : (
              <button
                {...tabAttributes(props, tab)}
                className="cut"
                title={tabTitle(tab)}
                onClick={() => onSelect(tab.id)}
                onDoubleClick={() => editable && setRenaming(tab.id)}
              >
                {tabTitle(tab)}
              </button>
            )}
            {unseen.has(tab.id) && tab.id !== activeId && <ChangedDot />}
            {editable && (
              <Menu
                align="start"
                width={160}
                ariaLabel={t('tabs.menu', { title: tabTitle(tab) })}
                items={tabMenu(props, tab, () => setRenaming(tab.id), t)}
                trigger={
                  <Button
                    className="doc-tab-menu"
                    variant="subtle"
                    size="xs"
                    icon
                    aria-label={t('tabs.options', { title: tabTitle(tab) })}
                  >
                    <Icon of="more" size={14} />
                  </Button>
                }
              />
            )}
          </div>
        ))}
      </div>
      {editable && props.addable && (
        <button type="button" className="doc-tab-add" onClick={() => void add()}>
          {t('tabs.add')}
          <Icon of="plus" size={14} />
        </button>
      )}
    </nav>
  )
}

/**
 * Brings words along with the dot. In the strip it stands inside the tab button and so becomes
 * part of its name. `DocTabStrip` also finds changed tabs by the class `doc-tab-dot`, so that
 * class must stay on this element.
 */
export function ChangedDot() {
  const t = useTexts('docs')
  return (
    <span className="doc-tab-dot">
      <span className="unseen">{t('tabs.changed')}</span>
    </span>
  )
}

interface ShowTabsButtonProps {
  readonly onShow: () => void
  readonly changed: boolean
  readonly ref?: Ref<HTMLButtonElement>
}

/** Stands where the list was. */
export function ShowTabsButton({ onShow, changed, ref }: ShowTabsButtonProps) {
  // The dot below has no words of its own, so the label says that something changed, while the
  // tooltip stays the same.
  const t = useTexts('docs')
  return (
    <div className="doc-tabs-show">
      <IconButton
        ref={ref}
        of="panelLeft"
        size="xs"
        label={t(changed ? 'pane.showTabsChanged' : 'pane.showTabs')}
        tooltip={t('pane.showTabs')}
        onClick={onShow}
      />
      {changed && <span className="doc-tab-dot" />}
    </div>
  )
}
