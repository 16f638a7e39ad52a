/*
 * Leads a person through adding an MCP server in a modal. The step from useConnect picks what is
 * seen: the fields, the login hosts to confirm, or the outcome. The first two share one form, so
 * submitting means connect in one and continue in the other. While a request runs the modal cannot
 * be dismissed, and WayBack offers to cancel the request instead of closing.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import type { DialogProps } from '../../state/dialogs'
import { ConnectFields } from './ConnectFields'
import { LoginHosts } from './LoginHosts'
import { takeFocus } from './take-focus'
import { type Connected, isComplete, useConnect } from './use-connect'
import './custom-mcp.css'

interface CustomMcpDialogProps extends DialogProps {
  /**
   * Told as soon as the server is connected, while the dialog is still open; Done afterwards only
   * closes it.
   */
  readonly onConnected: (connection: Connected) => void
}

/** Adds an MCP server by its address. While it connects, only Cancel leads out. */
export function CustomMcpDialog({ open, onClose, onConnected }: CustomMcpDialogProps) {
  const t = useTexts('library')
  const connecting = useConnect(onConnected)
  const { step, isBusy } = connecting
  const close = () => onClose()
  return (
    <Modal open={open} onClose={close} size="sm" maxHeight="min(680px, 92vh)" dismissible={!isBusy}>
      <ModalHeader
        title={t('customMcp.title')}
        subtitle={t('customMcp.subtitle')}
        onClose={close}
      />
      {step.kind === 'connected' ? (
        <>
          <ModalBody>
            <Callout variant={step.toolsOn === null ? 'warning' : 'success'} aria-live="polite">
              {step.toolsOn === null
                ? t('customMcp.toolsUnavailable')
                : t('customMcp.connected', { count: step.toolsOn })}
            </Callout>
          </ModalBody>
          <ModalFooter>
            <Button variant="primary" ref={takeFocus} onClick={close}>
              {t('customMcp.done')}
            </Button>
          </ModalFooter>
        </>
      ) : (
        <form
          className="custom-mcp-form"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault()
            void connecting.connect()
          }}
        >
          <ModalBody>
            {step.kind === 'hosts' ? (
              <LoginHosts hosts={step.hosts} />
            ) : (
              <ConnectFields {...connecting} error={step.error} />
            )}
          </ModalBody>
          <ModalFooter>
            <WayBack {...connecting} close={close} />
            <Button
              type="submit"
              variant="primary"
              busy={isBusy}
              disabled={!isComplete(connecting.values)}
              focusableWhenDisabled
            >
              {isBusy
                ? t('customMcp.connecting')
                : t(step.kind === 'hosts' ? 'customMcp.continue' : 'customMcp.connect')}
            </Button>
          </ModalFooter>
        </form>
      )}
    </Modal>
  )
}

interface WayBackProps extends ReturnType<typeof useConnect> {
  readonly close: () => void
}

/**
 * What leads out depends on the moment: while busy it stops the request and leaves the dialog
 * open, at the hosts it returns to the fields, and otherwise it closes. Busy outranks the hosts
 * step, so a confirmed login under way can be cancelled but not left by Back.
 */
function WayBack({ step, isBusy, cancel, back, close }: WayBackProps) {
  const t = useTexts('library')
  if (!isBusy && step.kind === 'hosts') return <Button onClick={back}>{t('customMcp.back')}</Button>
  return <Button onClick={isBusy ? cancel : close}>{t('skillModal.cancel')}</Button>
}
