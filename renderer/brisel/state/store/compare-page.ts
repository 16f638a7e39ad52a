import { createStore } from '../../../lib/store'

export type ComparePage =
  | { readonly kind: 'list' | 'new' }
  | { readonly kind: 'detail'; readonly id: string }

/** What the screen that compares models shows. */
export const comparePage = createStore<ComparePage>({ kind: 'list' })
