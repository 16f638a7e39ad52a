/** What the open dialog knows beside the draft. */
import { changerOf, createStore, useSelected } from '../../../../lib/store'
import type { ModelRole } from '../../../lib/settings/provider-roles'

/** What the server said after a save. */
export interface Verdict {
  readonly configReady: boolean
  readonly configError: string
}

export interface ScreenState {
  /** A provider, or who does what, was changed since the last whole save. */
  readonly providersTouched: boolean
  readonly initialTestDone: boolean
  /** Providers whose key was opened again. */
  readonly editing: readonly string[]
  /** Roles whose model is being typed. */
  readonly customIds: readonly ModelRole[]
  readonly isSaving: boolean
  /** The last save went well. */
  readonly isSaved: boolean
  readonly error: string
  readonly verdict: Verdict | null
  readonly isVerdictShown: boolean
}

const FRESH: ScreenState = {
  providersTouched: false,
  initialTestDone: false,
  editing: [],
  customIds: [],
  isSaving: false,
  isSaved: false,
  error: '',
  verdict: null,
  isVerdictShown: false,
}

const screen = createStore(FRESH)

export const screenState = screen.get
export const useScreen = <Part>(select: (state: ScreenState) => Part): Part =>
  useSelected(screen, select)
export const changeScreen = changerOf(screen)

let opening = 0
/** Changes when the dialog goes: what ends after that shows nothing. */
export const currentOpening = (): number => opening
export function resetScreen(): void {
  opening += 1
  screen.set(FRESH)
}

const toggled = <Item>(items: readonly Item[], item: Item, isIn: boolean): readonly Item[] => {
  const others = items.filter((one) => one !== item)
  return isIn ? [...others, item] : others
}

export const setEditing = (type: string, isEditing: boolean): void =>
  changeScreen({ editing: toggled(screen.get().editing, type, isEditing) })
export const setTypesModel = (role: ModelRole, isTyping: boolean): void =>
  changeScreen({ customIds: toggled(screen.get().customIds, role, isTyping) })
