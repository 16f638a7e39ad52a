/*
 * Lays out a connector draft for reading: title and description in the header, then the fields to
 * fill in, then the help address and usage notes if the draft has them. The draft is a loose JSON
 * record, so its values go through `textOf` or `recordsOf` before they are shown. Nothing here
 * changes or sends it.
 */
import { type JsonRecord, recordsOf, textOf } from '../../../../../shared/json'
import { formatList, useTexts } from '../../../../lib/i18n'
import { Modal, ModalBody, ModalHeader } from '../../../../ui'
import type { DialogProps } from '../../../state/dialogs'
import './connector-cards.css'

interface ConnectorDraftModalProps extends DialogProps {
  readonly connector: JsonRecord
}

/** What the person will have to enter, and what the agent will do with it. */
export function ConnectorDraftModal({ open, onClose, connector }: ConnectorDraftModalProps) {
  const t = useTexts('chat')
  // The two lists match by position: `about` is read from `description` and `usage` from
  // `usage_notes`. Whoever adds or moves a name must do the same in both.
  const [label, about, help, usage] = ['label', 'description', 'help_url', 'usage_notes'].map(
    (name) => textOf(connector[name]),
  )
  const close = () => onClose()
  return (
    <Modal open={open} onClose={close} width="min(640px, 92vw)">
      <ModalHeader
        title={label || textOf(connector['connector_id'])}
        subtitle={about}
        onClose={close}
      />
      <ModalBody>
        <div className="connector-draft">
          <h3>{t('connectorDraft.modal.fieldsTitle')}</h3>
          <ConnectorDraftFieldList fields={recordsOf(connector['fields'])} />
          {help && <p>{t('connectorDraft.modal.helpUrl', { url: help })}</p>}
          {usage && (
            <>
              <h3>{t('connectorDraft.modal.usageTitle')}</h3>
              <p>{usage}</p>
            </>
          )}
        </div>
      </ModalBody>
    </Modal>
  )
}

function ConnectorDraftFieldList({ fields }: { readonly fields: readonly JsonRecord[] }) {
  const t = useTexts('chat')
  return (
    <ul>
      {fields.map((field) => {
        // The name is also the React key of the line, so the fields of one draft need different
        // names.
        const [name, label, example, help] = ['name', 'label', 'placeholder', 'help'].map((one) =>
          textOf(field[one]),
        )
        // A flag counts only when it is exactly `true`, so a text such as "true" doesn't. A
        // secret, required field gets two marks; one with neither flag gets just the optional
        // mark, as the empty text is filtered out.
        const marks = [
          field['secret'] === true ? t('connectorDraft.field.secret') : '',
          t(
            field['required'] === true
              ? 'connectorDraft.field.required'
              : 'connectorDraft.field.optional',
          ),
        ].filter(Boolean)
        return (
          <li key={name}>
            <b>{label || name}</b> ({name}, {formatList(marks)})
            {example && <span>{t('connectorDraft.field.example', { value: example })}</span>}
            {help && <span>{help}</span>}
          </li>
        )
      })}
    </ul>
  )
}
