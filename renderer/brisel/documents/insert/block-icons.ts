/*
 * Maps string keys to drawings in three tables: one for kinds of blocks, one for callout tones,
 * and one that joins both with the keys for copying, moving and deleting. A drawing is whatever
 * the `of` prop of an icon takes, here a lucide component or a name.
 */
import {
  CircleAlert,
  CircleCheck,
  Heading1,
  Heading2,
  Heading3,
  Info,
  ListOrdered,
  ListTodo,
  StickyNote,
  TextQuote,
  TriangleAlert,
} from 'lucide-react'
import type { IconProps } from '../../../ui'

type Drawing = IconProps['of']

/** By the key of the insert menu's item. */
export const BLOCK_ICONS: Readonly<Record<string, Drawing>> = {
  paragraph: 'text',
  heading1: Heading1,
  heading2: Heading2,
  heading3: Heading3,
  bullet: 'list',
  numbered: ListOrdered,
  task: ListTodo,
  quote: TextQuote,
  callout: 'info',
  table: 'table',
  chart: 'chartColumn',
  metrics: 'gauge',
  code: 'code',
  divider: 'minus',
  image: 'image',
  ask: 'robot',
}

export const CALLOUT_TONE_ICONS: Readonly<Record<string, Drawing>> = {
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleAlert,
  note: StickyNote,
}

/**
 * Both tables are spread into one flat set of keys, where a later entry would replace an earlier
 * one of the same key.
 */
export const MENU_ICONS: Readonly<Record<string, Drawing>> = {
  ...BLOCK_ICONS,
  ...CALLOUT_TONE_ICONS,
  dup: 'copy',
  up: 'arrowUp',
  down: 'arrowDown',
  del: 'trash',
}
