import { Toast as ToastBase } from '@base-ui/react/toast'
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, IconButton, cx, useOverlayPresence, type IconName } from '../../../ui'
import type { Toast } from '../../state/store/notices'
import './toasts.css'

export interface Toasts {
  readonly add: (toast: Toast) => string
  readonly close: (id: string) => void
  readonly toasts: readonly (Toast & { readonly id: string })[]
}

export function useToasts(): Toasts {
  const { add, close, toasts } = ToastBase.useToastManager()
  return {
    // What went wrong is heard at once, everything else when the screen reader has finished.
    add: (toast) => add({ priority: toast.type === 'danger' ? 'high' : 'low', ...toast }),
    close,
    toasts: toasts as Toasts['toasts'],
  }
}

interface ToastProviderProps {
  readonly limit?: number
  readonly children: ReactNode
}

export function ToastProvider({ limit = Infinity, children }: ToastProviderProps) {
  return (
    <ToastBase.Provider limit={limit}>
      {children}
      <ToastList />
    </ToastBase.Provider>
  )
}

function ToastList() {
  const { toasts } = ToastBase.useToastManager()
  useOverlayPresence(toasts.length > 0)
  return (
    <ToastBase.Portal>
      <ToastBase.Viewport className="toasts">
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

export function ToastCard({ toast }: { readonly toast: ToastBase.Root.ToastObject }) {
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
