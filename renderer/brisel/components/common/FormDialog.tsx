import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import {
  Button,
  Callout,
  Icon,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Tooltip,
} from '../../../ui'
import type { Question } from '../../state/dialogs'
import { confirmDiscard } from './confirm-discard'
import './form-dialog.css'

interface DialogFormProps {
  readonly title: ReactNode
  readonly subtitle?: ReactNode
  /** Stays in place while the fields scroll. */
  readonly tabs?: ReactNode
  /** The fields, one below the other. Nobody changes them while they are sent. */
  readonly children: ReactNode
  /** They bring their own columns, which scroll by themselves. */
  readonly hasColumns?: boolean
  readonly isBusy?: boolean
  readonly error?: string
  readonly errorTitle?: string
  readonly cancelLabel: string
  readonly onClose: () => void
  /** What else can be done with the form. */
  readonly otherAction?: ReactNode
  readonly submitLabel: string
  readonly submitIcon?: ComponentProps<typeof Icon>['of']
  readonly canSubmit?: boolean
  /** Says why it can't be submitted now. */
  readonly submitHint?: string
  /** Without it, there is nothing to submit yet. */
  readonly onSubmit?: () => unknown
}

/** What stands in a dialog that asks for something: its title, its fields, and what can be done with them. */
export function DialogForm(props: DialogFormProps) {
  const { isBusy = false, error, onClose, onSubmit, canSubmit = true } = props
  const fields = useRef<HTMLDivElement>(null)
  useWritingGoesOn(isBusy, fields)
  return (
    <>
      <ModalHeader title={props.title} subtitle={props.subtitle} onClose={onClose} />
      {props.tabs}
      {props.hasColumns ? (
        <div ref={fields} className="form-columns" inert={isBusy}>
          {props.children}
        </div>
      ) : (
        <ModalBody>
          <div ref={fields} className="form-fields" inert={isBusy}>
            {props.children}
            {error && <Problem key={error} title={props.errorTitle} reason={error} />}
          </div>
        </ModalBody>
      )}
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={isBusy} onClick={onClose}>
            {props.cancelLabel}
          </Button>
        }
      >
        {props.otherAction}
        {onSubmit && (
          <Tooltip content={props.submitHint}>
            <Button
              variant="primary"
              busy={isBusy}
              disabled={!canSubmit}
              // Otherwise nobody could read the hint.
              focusableWhenDisabled={Boolean(props.submitHint)}
              onClick={() => void onSubmit()}
            >
              {props.submitIcon && !isBusy && <Icon of={props.submitIcon} size={14} />}
              {props.submitLabel}
            </Button>
          </Tooltip>
        )}
      </ModalFooter>
    </>
  )
}

type Shape = Pick<ComponentProps<typeof Modal>, 'open' | 'size' | 'width' | 'height' | 'maxHeight'>

interface FormDialogProps extends DialogFormProps, Shape {
  /** Closing would lose what was written, so the person is asked: as everywhere, or in words of its own. */
  readonly unsaved?: boolean | Question
}

/** A dialog that asks for something and sends it. It stays open until that is done, and says what went wrong. */
export function FormDialog({
  open,
  size,
  width,
  height,
  maxHeight,
  unsaved = false,
  ...form
}: FormDialogProps) {
  const leave = async () => {
    if (!unsaved || (await confirmDiscard(unsaved === true ? {} : unsaved))) form.onClose()
  }
  const close = () => void leave()
  return (
    <Modal {...{ open, size, width, height, maxHeight }} onClose={close} dismissible={!form.isBusy}>
      <DialogForm {...form} onClose={close} />
    </Modal>
  )
}

/** Whoever submitted from a field is back in it when that was refused. */
function useWritingGoesOn(isBusy: boolean, fields: { readonly current: HTMLElement | null }) {
  const left = useRef<Element>(null)
  useLayoutEffect(() => {
    const focused = document.activeElement
    if (isBusy) {
      left.current = fields.current?.contains(focused) ? focused : null
      return
    }
    // Meanwhile, the focus waits at the main button, or nowhere.
    const isHere = focused === document.body || focused?.closest('.modal')?.contains(left.current)
    if (isHere && left.current instanceof HTMLElement) left.current.focus()
  }, [isBusy, fields])
}

interface ProblemProps {
  readonly title?: string
  readonly reason: string
}

/** The last thing in a form: it comes into view, and the focus stays where it is. */
function Problem({ title, reason }: ProblemProps) {
  const line = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Its answer is a promise, which an effect must not pass on.
    line.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <Callout ref={line} variant="danger" title={title}>
      {reason}
    </Callout>
  )
}
