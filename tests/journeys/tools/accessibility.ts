import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

interface Violation {
  readonly id: string
  readonly nodes: readonly { readonly html: string }[]
}

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')
// The toolkit's guards pass focus on at once, and what floats stands outside all landmarks.
// What still fades in has less contrast than it will have.
const RUN = `Promise.allSettled(
    document.getAnimations()
      .filter(({ effect }) => Number.isFinite(effect.getComputedTiming().endTime))
      .map(({ finished }) => finished),
  )
  .then(() =>
    axe.run(
      { exclude: [['[data-base-ui-focus-guard]']] },
      { rules: { region: { enabled: false } } },
    ))
  .then((result) => result.violations)`

/** What keeps people with a screen reader, a keyboard or weak eyes from using what a page shows. */
export async function accessFaults(page: {
  evaluate<T>(source: string): Promise<T>
}): Promise<readonly string[]> {
  await page.evaluate(`globalThis.axe ? undefined : void (() => {${checker}})()`)
  const violations = await page.evaluate<readonly Violation[]>(RUN)
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map((node) => node.html).join(' ')}`)
}
