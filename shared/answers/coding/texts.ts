/** A record of which nothing has to be said but the names. */
export type Texts<Name extends string> = Readonly<Record<Name, string>>
