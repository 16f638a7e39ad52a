import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

interface Violation {
  readonly id: string
  readonly nodes: readonly { readonly html: string }[]
}

interface Looked {
  /** A selector. All of the page without one. */
  readonly within?: string
  /** All of them without these. */
  readonly rules?: readonly string[]
}

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
// The toolkit's guards pass focus on at once, and what floats stands outside all landmarks.
// What still fades in has less contrast than it will have.
const runIn = ({ within = ':root', rules }: Looked): string => `Promise.allSettled(
    document.getAnimations()
      .filter(({ effect }) => Number.isFinite(effect.getComputedTiming().endTime))
      .map(({ finished }) => finished),
  )
  .then(() =>
    axe.run(
      { include: [['${within}']], exclude: [['[data-base-ui-focus-guard]']] },
      ${rules ? `{ runOnly: ${JSON.stringify(rules)} }` : '{ rules: { region: { enabled: false } } }'},
    ))
  .then((result) => result.violations)`

/** What keeps people with a screen reader, a keyboard or weak eyes from using what a page shows. */
export async function accessFaults(
  page: { evaluate<T>(source: string): Promise<T> },
  looked: Looked = {},
): Promise<readonly string[]> {
  await page.evaluate(`globalThis.axe ? undefined : void (() => {${checker}})()`)
  const violations = await page.evaluate<readonly Violation[]>(runIn(looked))
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map((node) => node.html).join(' ')}`)
}
