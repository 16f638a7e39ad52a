import { Toast as ToastBase } from '@base-ui/react/toast'
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, IconButton, cx, useFloatPresence, type IconName } from '../../../ui'
import { connectToasts } from '../../state/store/toasts'
import './toasts.css'

/** What the person is told in passing, by whatever part of the App. */
export function Toasts() {
  return (
    <ToastBase.Provider limit={Infinity}>
      <ToastList />
    </ToastBase.Provider>
  )
}

function ToastList() {
  const t = useTexts('shell')
  const { toasts, add, close } = ToastBase.useToastManager()
  useFloatPresence(toasts.length > 0)
  useEffect(() => {
    connectToasts({
      // What went wrong is heard at once, everything else when the screen reader has finished.
      add: (toast) => void add({ priority: toast.type === 'danger' ? 'high' : 'low', ...toast }),
      close,
    })
  }, [add, close])
  return (
    <ToastBase.Portal>
      <ToastBase.Viewport className="toasts" aria-label={t('notices.title')}>
        {toasts.map((toast) => (
          <ToastCard key={toast.id} toast={toast} />
        ))}
      </ToastBase.Viewport>
    </ToastBase.Portal>
  )
}

const GLYPHS: Readonly<Record<string, IconName>> = {
  success: 'check',
  warning: 'warning',
  danger: 'alert',
}

function ToastCard({ toast }: { readonly toast: ToastBase.Root.ToastObject }) {
  const t = useTexts('shell')
  const { type = '', title, description, actionProps } = toast
  const glyph = GLYPHS[type]
  return (
    <ToastBase.Root toast={toast} className={cx('toast', type)} swipeDirection="right">
      {glyph && <Icon of={glyph} className="toast-icon" />}
      <div className="grow">
        <ToastBase.Title className="toast-title">{title}</ToastBase.Title>
        {description && (
          <ToastBase.Description className="toast-text">{description}</ToastBase.Description>
        )}
      </div>
      {actionProps && <ToastBase.Action render={<Button size="sm" />} />}
      <ToastBase.Close
        render={<IconButton of="close" size="xs" label={t('ui.toast.dismiss')} tooltip={null} />}
      />
    </ToastBase.Root>
  )
}
