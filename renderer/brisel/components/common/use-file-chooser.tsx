/*
 * Gives a component a hidden file input to render and a function that presses it, so any button of
 * its own can open the system's picker. Until the element is mounted, the function does nothing.
 */
import { useCallback, useRef, type ReactElement } from 'react'

interface FileChooser {
  /** Belongs anywhere on the page. */
  readonly chooser: ReactElement
  readonly chooseFiles: () => void
}

interface ChooserOptions {
  readonly accept?: string
  /**
   * Spread after the input's own `multiple`, so false limits the choice to one file.
   */
  readonly multiple?: boolean
  readonly 'aria-label'?: string
  readonly 'data-testid'?: string
  readonly onCancel?: () => void
}

/** Asks the system for files. */
export function useFileChooser(
  onFiles: (files: readonly File[]) => void,
  { onCancel, ...rest }: ChooserOptions = {},
): FileChooser {
  const input = useRef<HTMLInputElement>(null)
  const chooser = (
    <input
      ref={input}
      type="file"
      multiple
      hidden
      onChange={({ currentTarget }) => {
        // Copied before the value is cleared, since clearing it also empties the input's
        // selection.
        const files = [...(currentTarget.files ?? [])]
        // The same file can be chosen again.
        currentTarget.value = ''
        if (files.length > 0) onFiles(files)
      }}
      {...rest}
    />
  )
  const chooseFiles = useCallback(() => {
    if (!input.current) return
    // Set anew at each opening, so a handler from an earlier render is replaced, or removed when
    // there is none.
    input.current.oncancel = onCancel ?? null
    input.current.click()
  }, [onCancel])
  return { chooser, chooseFiles }
}
