/** What is held already, where the server tells the same again: then nothing is drawn anew. */
export const keepSame = <Value>(held: Value, told: Value): Value =>
  JSON.stringify(held) === JSON.stringify(told) ? held : told
