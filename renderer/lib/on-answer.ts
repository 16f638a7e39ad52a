/**
 * Hands over what a promise brings, until the function that it answers is called: whoever asked may be gone
 * by then, or ask for something else.
 */
export function onAnswer<Value>(
  promise: Promise<Value>,
  take: (value: Value) => void,
  fail?: (error: unknown) => void,
): () => void {
  let isWanted = true
  const whileWanted =
    <Told>(tell: (told: Told) => void) =>
    (told: Told) => {
      if (isWanted) tell(told)
    }
  void promise.then(whileWanted(take), fail && whileWanted(fail))
  return () => {
    isWanted = false
  }
}
