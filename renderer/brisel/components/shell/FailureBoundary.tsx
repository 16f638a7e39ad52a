import { Component, type ReactNode } from 'react'
import { diagnostic } from '../../../../shared/diagnostics'

export interface FailureBoundaryProps {
  /** Names what is drawn: something else is given a try of its own. */
  readonly of?: string
  /** Stands in the place of what could not be drawn. */
  readonly fallback: (retry: () => void) => ReactNode
  readonly children: ReactNode
}

interface State {
  readonly of?: string
  readonly hasFailed: boolean
}

/** Keeps one part that cannot be drawn from taking the whole page along. */
export class FailureBoundary extends Component<FailureBoundaryProps, State> {
  override state: State = { of: this.props.of, hasFailed: false }

  static getDerivedStateFromError(): Partial<State> {
    return { hasFailed: true }
  }
  static getDerivedStateFromProps({ of }: FailureBoundaryProps, state: State): State | null {
    return of === state.of ? null : { of, hasFailed: false }
  }

  override componentDidCatch(error: unknown): void {
    diagnostic('renderer.brisel.FailureBoundary', 'ERROR', 'part_not_drawn', error)
  }

  override render(): ReactNode {
    const { fallback, children } = this.props
    return this.state.hasFailed ? fallback(() => this.setState({ hasFailed: false })) : children
  }
}
