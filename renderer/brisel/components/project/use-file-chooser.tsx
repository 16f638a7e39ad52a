import { useRef, type ReactElement } from 'react'

interface FileChooser {
  /** Belongs anywhere on the page. */
  readonly chooser: ReactElement
  readonly chooseFiles: () => void
}

/** Asks the system for files. */
export function useFileChooser(onFiles: (files: readonly File[]) => void): FileChooser {
  const input = useRef<HTMLInputElement>(null)
  const chooser = (
    <input
      ref={input}
      type="file"
      multiple
      hidden
      onChange={({ currentTarget }) => {
        const files = [...(currentTarget.files ?? [])]
        // The same file can be chosen again.
        currentTarget.value = ''
        if (files.length > 0) onFiles(files)
      }}
    />
  )
  return { chooser, chooseFiles: () => input.current?.click() }
}
