/**
 * What a program prints that a test has started goes the way of the app's own log: shown where the
 * test fails, and nowhere else.
 */
for (const [stream, print] of [
  [process.stdout, console.log],
  [process.stderr, console.error],
] as const) {
  stream.write = (chunk: string | Uint8Array) => {
    print(Buffer.from(chunk).toString().trimEnd())
    return true
  }
}
