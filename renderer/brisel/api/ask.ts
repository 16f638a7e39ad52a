import type { AnswerOf, NamesIn } from '../../../shared/answers/table'
import { apiJson, apiRecord, withQuery } from './core'
import type { Read } from './readers'

/** All names of an answer, also those that may be missing. Of what only the page knows, none is. */
type Told<Answer> = unknown extends Answer
  ? never
  : Answer extends object
    ? string extends keyof Answer
      ? never
      : { readonly [Name in keyof Answer]-?: Told<Answer[Name]> }
    : Answer

/**
 * Makes what asks a route of the local server, and reads the answer. Where the table of answers lists
 * the route, a reader that needs anything else does not compile.
 * @param send makes the request, to a path below `Base`
 */
export const asking =
  <Base extends string>(send: (path: string, request: RequestInit) => Promise<unknown>) =>
  /**
   * @param names what stands in braces in the route
   * @param given goes into the address of a request that only reads, and is the body of any other
   */
  async <Method extends string, Path extends string, Value>(
    read: Read<Value, Told<AnswerOf<`${Method} ${Base}${Path}`>>>,
    route: `${Method} ${Path}`,
    names: Readonly<Record<NamesIn<Path>, string>>,
    given?: Method extends 'GET' ? Parameters<typeof withQuery>[1] : object,
  ): Promise<Value> => {
    const [method, pattern = ''] = route.split(' ')
    const path = Object.entries<string>(names).reduce(
      (filled, [name, value]) => filled.replace(`{${name}}`, () => encodeURIComponent(value)),
      pattern,
    )
    return read(
      method === 'GET'
        ? await send(withQuery(path, { ...given }), {})
        : await send(path, { method, body: JSON.stringify(given) }),
    )
  }

export const ask = asking<''>(apiJson)
/** The same where only an object will do. */
export const askRecord = asking<''>(apiRecord)
