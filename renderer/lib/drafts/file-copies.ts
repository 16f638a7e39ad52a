/**
 * Letters, screenshots and what comes out of an archive take less, and those are the ones that vanish. The photos of
 * a holiday would fill the memory.
 */
const MOST_BYTES = 20 * 1024 * 1024

const copies = new WeakMap<File, Promise<File | null>>()

/** Some programs hand over a file in a drag, and delete it right after. */
export function keepCopies(files: readonly File[]): void {
  let room = MOST_BYTES
  for (const file of files) {
    if (file.size > room) continue
    room -= file.size
    keepCopy(file)
  }
}

function keepCopy(file: File): void {
  const { name, type, lastModified } = file
  const copied = file.arrayBuffer().then((bytes) => new File([bytes], name, { type, lastModified }))
  copies.set(
    file,
    copied.catch(() => null),
  )
}

export const copyOf = async (file: File): Promise<File | null> => (await copies.get(file)) ?? null
