import { createElement, useEffect, useState, type ComponentType } from 'react'
import { createStore, useStore } from './store'

/** A piece of the page that loads when it is first drawn, or before, when it is asked to. */
export type Part<Props> = ComponentType<Props> & { readonly load: () => Promise<void> }

type State<Props> =
  | { readonly kind: 'away' | 'loading' }
  | { readonly kind: 'here'; readonly Component: ComponentType<Props> }
  | { readonly kind: 'failed'; readonly error: unknown }

const Nothing = () => null

/** Loads a part once, and keeps what came of it. */
function createLoader<Props>(fetchPart: () => Promise<ComponentType<Props>>) {
  const state = createStore<State<Props>>({ kind: 'away' })
  let loading: Promise<void> | null = null
  async function fetch(): Promise<void> {
    state.set({ kind: 'loading' })
    try {
      const [Component] = await Promise.all([fetchPart(), import('./i18n/english')])
      state.set({ kind: 'here', Component })
    } catch (error) {
      loading = null
      state.set({ kind: 'failed', error })
      // Whatever stands around it has heard of it by then, and may draw it anew.
      setTimeout(() => state.set({ kind: 'away' }))
    }
  }
  const load = (): Promise<void> => (loading ??= fetch())
  return { state, load }
}

/**
 * The framework's own way holds a part back for a third of a second, even if it is there already.
 * @param Waiting stands in its place while it loads
 */
export function createPart<Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  Waiting: ComponentType = Nothing,
): Part<Props> {
  const { state, load } = createLoader(fetchPart)
  function Part(props: Props) {
    const now = useStore(state)
    useEffect(() => void load(), [])
    if (now.kind === 'failed') throw now.error
    return now.kind === 'here' ? createElement(now.Component, props) : createElement(Waiting)
  }
  return Object.assign(Part, { load })
}

interface ControlProps {
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean, details: { readonly reason: string }) => void
}

const OPENING_KEYS: ReadonlySet<string> = new Set(['ArrowDown', 'ArrowUp'])

/**
 * A control that stands there at once, and whose list loads when the person comes to it, or when it is
 * asked to. Its owner holds whether it is open.
 * @param Resting looks like the closed control
 */
export function createControl<Props extends ControlProps>(
  fetchPart: () => Promise<ComponentType<Props>>,
  Resting: ComponentType<Props>,
): Part<Props> {
  const { state, load } = createLoader(fetchPart)
  function Control(props: Props) {
    const now = useStore(state)
    const [hasFocus, setHasFocus] = useState(false)
    const open = () => props.onOpenChange?.(true, { reason: 'trigger-press' })
    useEffect(() => {
      if (props.open) void load()
    }, [props.open])
    // To replace what has the focus would lose it. An open list takes it anyway.
    if (now.kind === 'here' && (props.open || !hasFocus)) return createElement(now.Component, props)
    return (
      <span
        role="presentation"
        style={{ display: 'contents' }}
        onPointerOver={() => void load()}
        onFocus={() => {
          setHasFocus(true)
          void load()
        }}
        onBlur={() => setHasFocus(false)}
        onClick={open}
        onKeyDown={(event) => {
          if (OPENING_KEYS.has(event.key)) open()
        }}
      >
        <Resting {...props} />
      </span>
    )
  }
  return Object.assign(Control, { load })
}
