import { useState } from 'react'
import {
  ActionBar,
  Button,
  Icon,
  Menu,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Select,
  type SelectOption,
} from '..'
import type { SectionProps } from './Gallery'

export function Floating({ words }: SectionProps) {
  const [effort, setEffort] = useState('medium')
  const [asking, setAsking] = useState(false)
  const options: readonly SelectOption[] = [
    { value: 'low', label: words.low },
    { value: 'medium', label: words.medium },
    { value: 'high', label: words.high, description: words.highHint },
    { value: 'max', label: words.locked, disabled: true },
  ]
  const shared = { options, value: effort, onValueChange: setEffort, ariaLabel: words.effort }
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
          items={[
            { icon: <Icon of="folder" />, label: words.move },
            { separator: true },
            { icon: <Icon of="pin" />, label: words.pin },
            { icon: <Icon of="edit" />, label: words.rename, hint: 'F2' },
            {
              icon: <Icon of="download" />,
              label: words.download,
              submenu: [{ label: 'PDF' }, { label: 'Markdown' }],
            },
            { separator: true },
            { icon: <Icon of="trash" />, label: words.remove, danger: true },
          ]}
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
      <Modal open={asking} onClose={() => setAsking(false)} size="sm">
        <ModalHeader title={words.dialogTitle} onClose={() => setAsking(false)} />
        <ModalBody>
          <p>{words.dialogText}</p>
          <Select {...shared} />
        </ModalBody>
        <ModalFooter>
          <Button onClick={() => setAsking(false)}>{words.cancel}</Button>
          <Button variant="primary" onClick={() => setAsking(false)}>
            {words.restore}
          </Button>
        </ModalFooter>
      </Modal>
    </>
  )
}
