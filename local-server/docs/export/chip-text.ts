import type { ChipText } from '../../../shared/documents/inline/render'

export const chipText: ChipText = (kind, value) =>
  kind === 'user' && value === 'me' ? 'You' : value
