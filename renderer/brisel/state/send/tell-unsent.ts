import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { notify } from '../store/toasts'

/** For a message that no composer holds, which would say it. */
export const tellUnsent = (error: unknown): void =>
  notify({
    type: 'danger',
    title: messageOf(error, sharedTranslator('chat')('composer.errors.send')),
  })
