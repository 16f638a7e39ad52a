/** Letters, screenshots and what comes out of an archive are smaller, and those are the ones that vanish. */
const LARGEST = 20 * 1024 * 1024

const copies = new WeakMap<File, Promise<File | null>>()

/** Some programs hand over a file in a drag, and delete it right after. */
export function keepCopy(file: File): void {
  if (file.size > LARGEST) return
  const { name, type, lastModified } = file
  const copied = file.arrayBuffer().then((bytes) => new File([bytes], name, { type, lastModified }))
  copies.set(
    file,
    copied.catch(() => null),
  )
}

export const copyOf = async (file: File): Promise<File | null> => (await copies.get(file)) ?? null
