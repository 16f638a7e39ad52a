/** What the main process tells the process that holds a terminal. */
export type ToPtyHost =
  | ({ readonly type: 'start' } & PtyStart)
  | { readonly type: 'write'; readonly data: string }
  | { readonly type: 'resize'; readonly cols: number; readonly rows: number }
  | { readonly type: 'kill' }

export interface PtyStart {
  readonly claudePath: string
  readonly args: readonly string[]
  readonly cwd: string
  readonly cols: number
  readonly rows: number
  /** Typed once the tool has drawn itself, or its terminal would show it twice. */
  readonly initialInput?: string
  /** The tool's whole environment. */
  readonly env: Readonly<Record<string, string>>
}

export type FromPtyHost =
  | { readonly type: 'started' }
  | { readonly type: 'data'; readonly data: string }
  | { readonly type: 'exit'; readonly exitCode: number }
  | {
      readonly type: 'error'
      readonly where: string
      readonly reason: string
      readonly stack: string
    }
