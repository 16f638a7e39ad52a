/** Waits for work that may take for ever. Fails with these words when it takes longer. */
export async function inTime<Value>(
  work: Promise<Value>,
  longestMs: number,
  failure: string,
): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(failure)), longestMs)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}
