import { createElement, useEffect, type ComponentType } from 'react'
import { createStore, useStore } from './store'

/** A piece of the page that loads when it is first drawn, or before, when it is asked to. */
export type Part<Props> = ComponentType<Props> & { readonly load: () => Promise<void> }

type State<Props> =
  | { readonly kind: 'away' | 'loading' }
  | { readonly kind: 'here'; readonly Component: ComponentType<Props> }
  | { readonly kind: 'failed'; readonly error: unknown }

const Nothing = () => null

/**
 * The framework's own way holds a part back for a third of a second, even if it is there already.
 * @param Waiting stands in its place while it loads
 */
export function createPart<Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  Waiting: ComponentType = Nothing,
): Part<Props> {
  const state = createStore<State<Props>>({ kind: 'away' })
  async function load(): Promise<void> {
    if (state.get().kind === 'loading' || state.get().kind === 'here') return
    state.set({ kind: 'loading' })
    try {
      const [Component] = await Promise.all([fetchPart(), import('./english')])
      state.set({ kind: 'here', Component })
    } catch (error) {
      state.set({ kind: 'failed', error })
      // Whatever stands around it has heard of it by then, and may draw it anew.
      setTimeout(() => state.set({ kind: 'away' }))
    }
  }
  function Part(props: Props) {
    const now = useStore(state)
    useEffect(() => void load(), [])
    if (now.kind === 'failed') throw now.error
    return now.kind === 'here' ? createElement(now.Component, props) : createElement(Waiting)
  }
  return Object.assign(Part, { load })
}
