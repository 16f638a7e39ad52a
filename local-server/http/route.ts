import type { AnswerOf } from '../../shared/answers/table'
import type { Call } from '../../node/http/calls'
import type { Reply } from '../../node/http/replies'
import { route as anyRoute } from '../../node/http/router'
import type { Route } from '../../node/http/router'

/** Answers a call as the table of answers says. */
export type Handler<Pattern extends string> = (
  call: Call,
) => Reply<AnswerOf<Pattern>> | Promise<Reply<AnswerOf<Pattern>>>

export const route: <Pattern extends `${string} /${string}`>(
  pattern: Pattern,
  handler: Handler<Pattern>,
) => Route = anyRoute
