/** The insert menu, while it is open under a block. */
export interface SlashState {
  readonly blockId: string
  readonly query: string
  /** The highlighted item, from 0. */
  readonly index: number
  readonly rect?: DOMRect
  /** Opened by the button beside a block, where no slash was typed. */
  readonly fromButton?: boolean
}

const LONGEST = 24

/** What was typed after a slash at the start of a block. */
export function slashQuery(text: string): string | null {
  const isQuery = text.startsWith('/') && text.length <= LONGEST && !text.includes(' ', 1)
  return isQuery ? text.slice(1) : null
}

/** Answers the very same state where nothing changes. */
export function nextSlashState(
  state: SlashState | null,
  blockId: string,
  text: string,
): SlashState | null {
  const query = slashQuery(text)
  if (query !== null) return { blockId, query, index: 0 }
  if (state?.blockId !== blockId) return state
  if (!state.fromButton || /\s/.test(text)) return null
  return text === '' ? state : { ...state, query: text.replace(/^\//, ''), index: 0 }
}
