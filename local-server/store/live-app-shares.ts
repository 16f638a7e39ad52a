import type { Item } from '../../node/collection'

/** Somebody, or everybody, may have a copy of an app. */
export interface LiveAppShare extends Item {
  readonly app: string
  readonly slug: string
  readonly email: string | null
  readonly everyone: boolean
  readonly sharedAt: string
}
