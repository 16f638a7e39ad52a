import type { PageAnswer, PageElement, StepAim } from '../../../shared/browser/page'

/** What a step acts on: an element, what lies at a point, or else what has the focus. */
export interface Aim {
  readonly id?: number
  readonly point?: { readonly x: number; readonly y: number }
}

/** What a page can be asked, and what it answers. */
export interface PageRequests {
  readonly snapshot: [
    {
      readonly from?: number
      readonly maxText: number
      readonly maxElements: number
      readonly asSeen?: boolean
    },
    PageRead,
  ]
  readonly locate: [{ readonly id: number; readonly reveal: boolean }, LocateAnswer]
  readonly viewport: [object, ViewportSize]
  readonly focusedSecret: [object, { readonly secret: boolean }]
  readonly typingFocus: [
    { readonly id: number },
    { readonly secret: boolean; readonly inField: boolean },
  ]
  readonly focusField: [{ readonly id: number; readonly select: boolean }, FocusFieldAnswer]
  readonly focus: [{ readonly id: number; readonly editing: boolean }, FocusAnswer]
  readonly select: [{ readonly id: number; readonly values: readonly string[] }, SelectAnswer]
  readonly reach: [{ readonly id: number; readonly at: readonly [number, number] }, ReachAnswer]
  /** What stands in a field. Null where nobody can or may tell. */
  readonly written: [
    { readonly id: number },
    { readonly text: string | null; readonly hasLines: boolean },
  ]
  /** Gives a field its value in one piece. */
  readonly fill: [{ readonly id: number; readonly text: string }, { readonly ok: boolean }]
  /** What has kept forms from being sent since this was asked last. */
  readonly heldBack: [object, readonly WrongField[]]
  readonly aim: [Aim, StepAim]
  /** The element itself, which only the page's own process can hold. */
  readonly target: [Aim, never]
  /** Whether the browser itself shows this page, as it does in place of an unsafe one. */
  readonly notice: [object, { readonly isNotice: boolean }]
  readonly atPoint: [{ readonly x: number; readonly y: number }, ControlAtPoint | null]
  readonly watch: [object, { readonly ok: true }]
}
export type PageRequestKind = keyof PageRequests
export type PageRequest<K extends PageRequestKind = PageRequestKind> = {
  [Kind in K]: { readonly kind: Kind } & PageRequests[Kind][0]
}[K]
export type PageReply<K extends PageRequestKind> = PageRequests[K][1]

export interface ViewportSize {
  readonly width: number
  readonly height: number
}
export interface Box extends ViewportSize {
  readonly x: number
  readonly y: number
}
/** Where a listed element lies in the view, in whole pixels of the page. */
export interface ElementBox extends Box {
  readonly id: number
}
export interface PageFrame {
  readonly url: string
  readonly visible: boolean
}

/** Everything that a read finds. The agent gets less: frames and boxes stay in the main process. */
export interface PageRead extends Omit<PageAnswer, 'challenges'> {
  readonly elements: readonly PageElement[]
  readonly frames: readonly PageFrame[]
  readonly boxes: readonly ElementBox[]
  readonly viewport: ViewportSize
}

export type LocateAnswer =
  | { readonly found: false }
  | {
      readonly found: true
      readonly box: Box
      readonly shown: boolean
      /** Wholly in view. */
      readonly inViewport: boolean
      readonly secret: boolean
      readonly disabled: boolean
      readonly tag: string
      readonly viewport: ViewportSize
    }

type Refusal<Reason extends string> = { readonly ok: false; readonly reason: Reason }
export type FocusFieldAnswer =
  | {
      readonly ok: true
      readonly selected: boolean
      /** For a field with parts, whose value is given in one piece: what such a value looks like. */
      readonly example?: string
      /** An editor of code, which is emptied by its keys. */
      readonly is_code?: true
    }
  | Refusal<'not_found' | 'secret' | 'not_text' | 'unfocusable'>
export type FocusAnswer = { readonly ok: true } | Refusal<'not_found' | 'secret' | 'unfocusable'>
export type SelectAnswer =
  | { readonly ok: true; readonly chosen: readonly string[] }
  | Refusal<'not_found' | 'secret' | 'not_select' | 'single'>
  | (Refusal<'no_option'> & { readonly options: readonly string[] })

/** Where a press reaches an element, or what would get it instead. Null where nothing of it is in view. */
export type ReachAnswer =
  | { readonly ok: true; readonly x: number; readonly y: number }
  | {
      readonly ok: false
      readonly covering: {
        /** None for what is no control. */
        readonly id: number | null
        readonly role: string
        readonly name: string
      } | null
    }

/** A field that the browser wants otherwise, and why. */
export interface WrongField {
  readonly id: number
  readonly name: string
  readonly why: string
}

/** A control that a press at this point would reach. */
export interface ControlAtPoint {
  readonly id: number
  readonly role: string
  readonly name: string
}
