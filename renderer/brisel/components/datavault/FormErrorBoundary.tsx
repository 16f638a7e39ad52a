/*
 * Catches errors thrown while its children render and shows a message in their place, so that the
 * rest of the page keeps running. The error goes into state for the next render, and is also
 * reported with the component stack.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { diagnostic } from '../../../../shared/diagnostics'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { Callout } from '../../../ui'

interface Props {
  readonly children: ReactNode
}

/** An agent can write a form that cannot be drawn. The chat goes on all the same. */
export class FormErrorBoundary extends Component<Props, { readonly error: unknown }> {
  override state = { error: null as unknown }

  /**
   * React calls this before it renders again, which is how render learns of the failure.
   */
  static getDerivedStateFromError(error: unknown) {
    return { error }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    diagnostic(
      'renderer.brisel.components.datavault.FormErrorBoundary',
      'ERROR',
      'datavaultformpanel_render_crash',
      error,
      componentStack,
    )
  }

  override render(): ReactNode {
    const { error } = this.state
    // Nothing here sets the error back to null, so the message stays until the boundary is mounted
    // anew.
    if (error === null) return this.props.children
    return (
      <Callout variant="danger">
        {sharedTranslator('library')('dataVault.formCrashed')} <code>{messageOf(error)}</code>
      </Callout>
    )
  }
}
