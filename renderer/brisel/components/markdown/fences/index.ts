/**
 * Fences that are more than code. Each has a file here that exports `fence`; one without a file shows
 * as ordinary code.
 */
import type { ComponentType } from 'react'

export interface FenceProps {
  /** The fence's own name, such as `mermaid`. */
  readonly name: string
  readonly text: string
  /** The answer's id, where it has one. */
  readonly id?: string
  /** False while more of the answer may come. */
  readonly complete: boolean
  /** The person was here while the answer was written. */
  readonly wasLive: boolean
  readonly conversationId: string | null
}

export interface Fence {
  readonly names: readonly string[]
  /** Which property of the answer switches it off. */
  readonly group: 'forms' | 'charts'
  readonly Block: ComponentType<FenceProps>
}

const modules = import.meta.glob<{ readonly fence: Fence }>(['./*.tsx', '!./*.test.tsx'], {
  eager: true,
})

const fences = new Map(
  Object.values(modules).flatMap(({ fence }) => fence.names.map((name) => [name, fence] as const)),
)

export const fenceNamed = (name: string): Fence | undefined => fences.get(name)
