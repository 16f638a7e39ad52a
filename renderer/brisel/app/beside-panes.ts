/** What can stand beside a screen: one line here, and its kind in `state/beside.ts`. */
import { createPart, type Part } from '../../lib/part'
import type { Beside } from '../state/beside'

type Of<Kind extends Beside['kind']> = Extract<Beside, { readonly kind: Kind }>

type BesidePanes = {
  readonly [Kind in Beside['kind']]: Part<Omit<Of<Kind>, 'kind'> & { readonly onClose: () => void }>
}

export const besidePanes: BesidePanes = {
  document: createPart(
    async () => (await import('../documents/beside/DocumentBeside')).DocumentBeside,
  ),
}
