/** Short messages to the person from work that outlives the screens. */
import type { Toast } from '../../components/shell/toasts'

interface Place {
  readonly add: (notice: Toast) => void
  readonly close: (id: string) => void
}
let place: Place = { add: () => undefined, close: () => undefined }

/** The page's frame says where they appear. */
export function connectNotices(to: Place): void {
  place = to
}

export const notify = (notice: Toast): void => place.add(notice)
/** @param id the one that the notice was given */
export const closeNotice = (id: string): void => place.close(id)
