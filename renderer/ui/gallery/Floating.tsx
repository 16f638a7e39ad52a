/*
 * Shows what opens above the page: selects, menus and dialogs, along with an action bar and a
 * frame. Floating holds the chosen effort and whether the dialog is open; the rename entry of its
 * menu and the dialog button both open it, and Restore closes it through onClose. PressedPlace
 * keeps the anchor of its own menu, and Restore keeps its own form and a second dialog nested in
 * the first.
 */
import { useState } from 'react'
import {
  ActionBar,
  type AnchorRectangle,
  Button,
  FormField,
  Icon,
  Input,
  Menu,
  type MenuEntry,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Select,
  type SelectOption,
} from '..'
import type { Samples, SectionProps } from './samples'

export function Floating({ words }: SectionProps) {
  const [effort, setEffort] = useState('medium')
  const [asking, setAsking] = useState(false)
  // Spread first, so a select's own props win: value={null} replaces the effort in the second
  // sample. The other selects follow one value, so choosing high in one changes them together.
  const shared = {
    options: effortOptions(words),
    value: effort,
    onValueChange: setEffort,
    ariaLabel: words.effort,
  }
  return (
    <>
      <div className="two">
        <Select {...shared} menuLabel={words.effort} />
        <Select {...shared} value={null} className="is-hover" />
        <Select {...shared} className="is-focus" />
        <Select {...shared} invalid />
        <Select {...shared} disabled />
        <Select {...shared} loading />
      </div>
      <div className="row">
        <Select {...shared} variant="pill" label={words.effort} />
        <Select {...shared} variant="quiet" />
        <Menu
          tooltip={words.effort}
          ariaLabel={words.effort}
          trigger={<Button data-test="menu">{words.effort}</Button>}
          items={menuItems(words, () => setAsking(true))}
        />
        <Button data-test="dialog" onClick={() => setAsking(true)}>
          {words.dialogTitle}
        </Button>
      </div>
      <ActionBar
        primary={{ label: words.restore, shortcut: 'Meta+Enter' }}
        secondary={{ label: words.cancel }}
        tertiary={{ label: words.remove, tone: 'danger' }}
        overflow={[{ label: words.rename }]}
      />
      <div className="two">
        <PressedPlace words={words} />
        <iframe title="Frame" data-test="frame" srcDoc="<p>Frame</p>" className="sample-frame" />
      </div>
      <Restore words={words} open={asking} onClose={() => setAsking(false)} />
    </>
  )
}

/**
 * Serves the selects of the section and the one in the dialog. The starting values "medium" and
 * "low" must stay among these options.
 */
const effortOptions = (words: Samples): readonly SelectOption[] => [
  { value: 'low', label: words.low },
  { value: 'medium', label: words.medium },
  { value: 'high', label: words.high, description: words.highHint },
  { value: 'max', label: words.locked, disabled: true },
]

/**
 * The rename entry gets its onClick from the caller; PressedPlace passes none, so there the entry
 * has no handler. As a const, this function is read only when a component renders, after the
 * module has run, which is why it can stand below its first use.
 */
const menuItems = (words: Samples, onRename?: () => void): readonly MenuEntry[] => [
  { icon: <Icon of="folder" />, label: words.move },
  { separator: true },
  { icon: <Icon of="pin" />, label: words.pin },
  { icon: <Icon of="edit" />, label: words.rename, hint: 'F2', onClick: onRename },
  {
    icon: <Icon of="download" />,
    label: words.download,
    submenu: [{ label: 'PDF' }, { label: 'Markdown' }],
  },
  { separator: true },
  { icon: <Icon of="trash" />, label: words.remove, danger: true },
]

/** A menu that stands where the pointer was. */
function PressedPlace({ words }: SectionProps) {
  // One value says both whether the menu is open and where: undefined means closed. An open menu
  // therefore has an anchor, and closing it is a matter of clearing this.
  const [at, setAt] = useState<AnchorRectangle>()
  return (
    <div
      className="sample-frame"
      data-test="place"
      onContextMenu={(event) => {
        // Keeps the browser's own context menu from opening along with this one.
        event.preventDefault()
        // Only a point in the viewport, such as { x: 120, y: 80 }, with no width or height. The
        // button below hands over its whole rectangle instead, in the same coordinates.
        setAt({ x: event.clientX, y: event.clientY })
      }}
    >
      <p>{words.info}</p>
      <Button
        size="sm"
        data-test="place-button"
        onClick={({ currentTarget }) => setAt(currentTarget.getBoundingClientRect())}
      >
        {words.rename}
      </Button>
      <Menu
        open={at !== undefined}
        anchor={at}
        align="start"
        ariaLabel={words.info}
        items={menuItems(words)}
        onClose={() => setAt(undefined)}
      />
    </div>
  )
}

interface RestoreProps extends SectionProps {
  readonly open: boolean
  readonly onClose: () => void
}

function Restore({ words, open, onClose }: RestoreProps) {
  // Floating renders Restore even while open is false, so a typed name and a chosen effort are
  // still there when the dialog opens again. This effort is separate from the one that Floating
  // holds.
  const [name, setName] = useState('')
  const [effort, setEffort] = useState('low')
  // Opens the second dialog. Its buttons only set this back to false, so the first dialog stays
  // open behind it; in the first, cancel and restore both go straight to onClose.
  const [sure, setSure] = useState(false)
  return (
    <Modal open={open} onClose={onClose} size="sm">
      <ModalHeader title={words.dialogTitle} onClose={onClose} />
      <ModalBody>
        <div className="field-stack">
          <p>{words.dialogText}</p>
          <FormField label={words.rename}>
            <Input
              // What a person came to do here is to type.
              // oxlint-disable-next-line jsx-a11y/no-autofocus
              autoFocus
              value={name}
              onChange={setName}
              onKeyDown={(event) => {
                // Input wraps this handler in ownKeysOnly, so an Enter that accepts a composed
                // word does not arrive here and the dialog stays open.
                if (event.key === 'Enter') onClose()
              }}
            />
          </FormField>
          <FormField label={words.effort}>
            <Select options={effortOptions(words)} value={effort} onValueChange={setEffort} />
          </FormField>
        </div>
      </ModalBody>
      <ModalFooter cancel={<Button onClick={onClose}>{words.cancel}</Button>}>
        <Button variant="danger" onClick={() => setSure(true)}>
          {words.remove}
        </Button>
        <Button variant="primary" onClick={onClose}>
          {words.restore}
        </Button>
      </ModalFooter>
      <Modal open={sure} onClose={() => setSure(false)} width={360}>
        <ModalHeader title={words.remove} subtitle={words.info} />
        <ModalFooter>
          <Button onClick={() => setSure(false)}>{words.cancel}</Button>
          <Button variant="danger-solid" onClick={() => setSure(false)}>
            {words.remove}
          </Button>
        </ModalFooter>
      </Modal>
    </Modal>
  )
}
