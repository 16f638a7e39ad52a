import type {} from 'remark-parse'
import type { Processor } from 'unified'

const ASTERISK = 42
const isDigit = (code: number | null): boolean => code !== null && code >= 48 && code <= 57

/**
 * Between two digits, asterisks are a sign of arithmetic: markdown's own rule would show 3*4*5 as 345. Used
 * after all that knows emphasis, it comes before that.
 */
export function remarkProducts(this: Processor): void {
  const data = this.data()
  data.micromarkExtensions = [
    ...(data.micromarkExtensions ?? []),
    {
      text: {
        [ASTERISK]: {
          name: 'product',
          tokenize(effects, ok, nok) {
            const { previous } = this
            const go: typeof ok = (code) => {
              if (code === ASTERISK) {
                effects.consume(code)
                return go
              }
              effects.exit('data')
              return isDigit(previous) && isDigit(code) ? ok(code) : nok(code)
            }
            return (code) => {
              effects.enter('data')
              return go(code)
            }
          },
        },
      },
    },
  ]
}
