/*
 * Draws a table in which each row shows one thing in a fixed series of states, side by side.
 * Headings and cells are mapped from the same list, so a new state adds a column to both. A row
 * brings its own drawing function, which has to hand on the class name or the disabled flag it
 * receives.
 */
import type { ReactNode } from 'react'

export interface HeldState {
  readonly className?: string
  readonly disabled?: boolean
}

/**
 * Names are also React keys and must differ.
 */
const STATES: readonly (readonly [string, HeldState])[] = [
  ['Default', {}],
  ['Hover', { className: 'is-hover' }],
  ['Focus', { className: 'is-focus' }],
  ['Pressed', { className: 'is-hover is-pressed' }],
  ['Disabled', { disabled: true }],
]

interface StateTableProps {
  /**
   * The name heads the row and is its key, so no two rows may share it.
   */
  readonly rows: readonly (readonly [string, (state: HeldState) => ReactNode])[]
}

export function StateTable({ rows }: StateTableProps) {
  return (
    <div className="wide">
      <table className="states">
        <thead>
          <tr>
            <th scope="col">
              <span className="unseen">State</span>
            </th>
            {STATES.map(([name]) => (
              <th key={name} scope="col">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([name, draw]) => (
            <tr key={name}>
              <th scope="row">{name}</th>
              {STATES.map(([state, held]) => (
                <td key={state}>{draw(held)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
