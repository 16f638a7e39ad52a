import { useSyncExternalStore } from 'react'
import {
  getDraftAttachments,
  subscribeDraftAttachments,
} from '../../../lib/drafts/composer-attachments'

/** How many files the next task will get. */
export const useNewTaskFiles = (): number =>
  useSyncExternalStore(subscribeDraftAttachments, () => getDraftAttachments('new').length)
