import { openDialog } from '../../state/dialogs'
import type { ContextFile } from './context-file'

/** @param onChanged after the file was saved or deleted */
export const openContextFile = (file: ContextFile, onChanged?: () => void) =>
  openDialog('context-file', async () => (await import('./ContextFileModal')).ContextFileModal, {
    file,
    onChanged,
  })
