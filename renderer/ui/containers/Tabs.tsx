/*
 * Gives the toolkit's tab parts class names of their own, joined with the caller's. All other
 * props pass through untouched, so the open tab is settled between the caller and the toolkit.
 */
import { Tabs as TabsBase } from '@base-ui/react/tabs'
import { cx } from '../cx'
import './containers.css'

/**
 * The toolkit also takes a function as `className`, which `cx` cannot join, so only strings are
 * let in.
 */
type Own<Props> = Omit<Props, 'className'> & { readonly className?: string }

export function Tabs({ className, ...rest }: Own<TabsBase.Root.Props>) {
  return <TabsBase.Root className={cx('tabs', className)} {...rest} />
}

export function TabsList({ className, ...rest }: Own<TabsBase.List.Props>) {
  return <TabsBase.List className={cx('tabs-list', className)} {...rest} />
}

export function TabsTab({ className, ...rest }: Own<TabsBase.Tab.Props>) {
  return <TabsBase.Tab className={cx('tab', className)} {...rest} />
}

export function TabsPanel({ className, ...rest }: Own<TabsBase.Panel.Props>) {
  return <TabsBase.Panel className={cx('tabs-panel', className)} {...rest} />
}
