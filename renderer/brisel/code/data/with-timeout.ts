const REQUEST_TIMEOUT_MS = 20_000

/** Stops waiting after a while. What was asked for may still happen, and then shows by itself. */
export function withTimeout<Result>(request: Promise<Result>, message: string): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(message)), REQUEST_TIMEOUT_MS)
  })
  return Promise.race([request, limit]).finally(() => clearTimeout(timer))
}
