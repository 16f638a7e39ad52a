import remarkCjkFriendly from 'remark-cjk-friendly'
import type {} from 'remark-parse'
import type { Data, Processor } from 'unified'

type Extension = NonNullable<Data['micromarkExtensions']>[number]
type Construct = Exclude<NonNullable<Extension['text']>[string], readonly unknown[] | undefined>
type Resolve = NonNullable<Construct['resolveAll']>
type Events = Parameters<Resolve>[0]

const STAR = 42
const UNDERSCORE = 95

/** What ends nothing: a bracket that opens, or a quotation mark behind a blank. */
const BEGINS = /[([{]$|(?:^|\s)["'\p{Pi}\p{Ps}]+$/u

/** Lets two stars end what two stars have begun, also between a sign and a letter. */
function endStrong(events: Events, context: Parameters<Resolve>[1]): void {
  let begun: Events[number][1] | null = null
  for (const [kind, token] of events) {
    if (kind !== 'enter' || token.type !== 'attentionSequence') continue
    if (!context.sliceSerialize(token).startsWith('**')) continue
    if (begun && !token._close) {
      const words = context.sliceSerialize({ start: begun.end, end: token.start })
      token._close = /\S$/.test(words) && !BEGINS.test(words)
    }
    begun = token._open && !(begun && token._close) ? token : null
  }
}

/**
 * Markdown's own rule for emphasis counts on blanks between words. Chinese and Japanese have none, and models
 * forget them, as in "**Call:**now".
 */
export function remarkEmphasis(this: Processor): void {
  remarkCjkFriendly.call(this)
  const { micromarkExtensions = [] } = this.data()
  const friendly = micromarkExtensions.at(-1)?.text?.[STAR]
  if (!friendly || Array.isArray(friendly)) return
  const attention: Construct = {
    ...friendly,
    resolveAll(events, context) {
      endStrong(events, context)
      return friendly.resolveAll?.(events, context) ?? events
    },
  }
  micromarkExtensions.push({
    text: { [STAR]: attention, [UNDERSCORE]: attention },
    insideSpan: { null: [attention] },
  })
}
