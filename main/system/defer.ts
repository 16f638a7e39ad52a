/** A promise that is settled from elsewhere. */
export interface Deferred<Value> {
  readonly settled: Promise<Value>
  readonly settle: (value: Value) => void
}

export function defer<Value = void>(): Deferred<Value> {
  let settle: Deferred<Value>['settle'] = () => {}
  const settled = new Promise<Value>((resolve) => {
    settle = resolve
  })
  return { settled, settle }
}
