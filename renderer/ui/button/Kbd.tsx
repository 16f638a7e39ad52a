import type { ComponentPropsWithRef } from 'react'
import { cx } from '../cx'
import './kbd.css'

/** One key, or a chord written as glyphs. */
export function Kbd({ className, ...rest }: ComponentPropsWithRef<'kbd'>) {
  return <kbd className={cx('kbd', className)} {...rest} />
}

const SHORTCUT_GLYPHS: Readonly<Record<string, string>> = {
  Enter: '↵',
  Escape: 'Esc',
  Meta: '⌘',
  Control: 'Ctrl',
  Alt: '⌥',
  Shift: '⇧',
}

/** Writes key names joined by "+" as glyphs, alike on every system. */
export const formatShortcut = (shortcut: string): string =>
  shortcut
    .split('+')
    .map((key) => SHORTCUT_GLYPHS[key] ?? key)
    .join('')
