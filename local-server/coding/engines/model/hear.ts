import { askModel } from '../../../models/ask'
import { sortOutThoughts } from '../../../models/inline-thoughts'
import type { ModelCall, ModelMessage, ModelRequest, Usage } from '../../../models/model'
import { watchForRepeats } from '../../../models/repeats'
import type { Turn } from '../../../workbench/turn'
import { openSpeech } from '../../../workbench/speech'
import { CALL_OPENING, callInText } from './call-in-text'

/** One answer of a model. */
export interface Heard {
  readonly text: string
  readonly calls: readonly ModelCall[]
  /** The model wrote its call as text, and reads the result as text, too. */
  readonly isInText: boolean
  readonly isCut: boolean
  /** It only repeated itself, and was broken off. */
  readonly isLost: boolean
  readonly echo: readonly ModelMessage[]
}

/** Shows an answer while it is written. A plan is shown as a whole by whoever asked for it. */
export async function hear(request: ModelRequest, turn: Turn, isPlan: boolean): Promise<Heard> {
  const speech = openSpeech(turn.tell, 'agent_message')
  const thought = openSpeech(turn.tell, 'reasoning')
  const repeats = [watchForRepeats(), watchForRepeats(), watchForRepeats()] as const
  const calls: ModelCall[] = []
  const echo: ModelMessage[] = []
  let text = ''
  let shown = 0
  let isCut = false
  let isLost = false
  const usages: Usage[] = []
  const showUpTo = (end: number) => {
    if (isPlan || end <= shown) return
    thought.end()
    speech.add(text.slice(shown, end))
    shown = end
  }
  for await (const part of sortOutThoughts(askModel(request))) {
    if (part.kind === 'text') {
      text += part.text
      // What may become a call is nothing for the person.
      const opening = text.search(CALL_OPENING)
      showUpTo(opening === -1 ? text.length : opening)
      isLost = repeats[0](part.text) > 0
    } else if (part.kind === 'thought') {
      thought.add(part.text)
      isLost = repeats[1](part.text) > 0
    } else if (part.kind === 'call-text') isLost = repeats[2](part.text) > 0
    else if (part.kind === 'call') calls.push(part.call)
    else if (part.kind === 'cut-off') isCut = true
    else if (part.kind === 'echo') echo.push({ role: 'echo', message: part.message })
    else if (part.kind === 'usage') usages.push(part.usage)
    if (isLost) break
  }
  const written = calls.length === 0 ? callInText(text) : null
  if (!written) showUpTo(text.length)
  thought.end()
  speech.end()
  // What stands between its words would part an answer from its end.
  for (const usage of usages) turn.tell({ type: 'usage', data: { ...usage } })
  return {
    text,
    calls: written ? [written] : calls,
    isInText: written !== null,
    isCut,
    isLost,
    echo,
  }
}
