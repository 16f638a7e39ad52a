/*
 * Builds the composer's plus menu from what the caller and the feature flags allow: picking files,
 * writing a doc, the browser switch and a submenu of connectors. An entry that does not apply
 * stays in the list as a falsy value, and the button is left out when no real entry remains. The
 * chosen output and the error text belong to the caller and change through callbacks; only whether
 * a connector is being switched is kept here.
 */
import { memo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { Icon, IconButton, Menu, type MenuEntry } from '../../../ui'
import { useDocsEnabled } from '../../lib/feature-flags'
import type { ComposerConnector, ComposerOutput, ComposerProps } from '../../lib/composer-types'
import { isConnectionDisabled } from './connections'

interface AddContextMenuProps {
  readonly composer: ComposerProps
  readonly isBusy: boolean
  readonly onPickFiles?: () => void
  readonly output: ComposerOutput | null
  readonly onOutput: (output: ComposerOutput | null) => void
  readonly onError: (error: string) => void
}

/** What a message can bring besides its text. */
export const AddContextMenu = memo(function AddContextMenu(props: AddContextMenuProps) {
  const { composer, isBusy, onPickFiles, output, onOutput } = props
  const { browserSwitch, disabled } = composer
  const t = useTexts('chat')
  const hasDocs = useDocsEnabled()
  // Has hooks of its own, so it must run at each render, ahead of the early return below.
  const connectors = useConnectorItems(props)
  const items: readonly MenuEntry[] = [
    onPickFiles && {
      label: t('composer.menu.attachFiles'),
      icon: <Icon of="paperclip" size={14} />,
      onClick: onPickFiles,
    },
    hasDocs && {
      label: t('composer.menu.writeAsDoc'),
      icon: <Icon of="doc" size={14} />,
      hint: output === 'doc' && <Icon of="check" size={12} />,
      // Choosing the entry again takes the choice back.
      onClick: () => onOutput(output === 'doc' ? null : 'doc'),
    },
    browserSwitch && {
      label: t('composer.menu.browser'),
      icon: <Icon of="globe" size={14} />,
      title: t('composer.menu.browserTitle', { agent: browserSwitch.agentLabel }),
      aria: {
        'aria-label': browserSwitch.on
          ? t('composer.menu.browserOff')
          : t('composer.menu.browserOn'),
      },
      hint: <SwitchPicture on={browserSwitch.on} />,
      keepOpen: true,
      disabled: isBusy,
      // The row itself is the switch, and its hint only a picture of one. The menu stays open so
      // that the change can be seen.
      onClick: () => browserSwitch.onChange(!browserSwitch.on),
    },
    connectors && {
      label: t('composer.menu.connectors'),
      icon: <Icon of="plug" size={14} />,
      submenu: connectors,
    },
  ]
  if (!items.some(Boolean)) return null
  return (
    <Menu
      align="start"
      width={240}
      ariaLabel={t('composer.addContext')}
      tooltip={t('composer.addContext')}
      trigger={
        <IconButton
          of="plus"
          size="sm"
          iconSize={16}
          tooltip={null}
          label={t('composer.addContext')}
          disabled={disabled || isBusy}
        />
      }
      items={items}
    />
  )
})

/** The switches of this chat's connections. Nothing where there is nothing to do with them. */
function useConnectorItems({
  composer,
  isBusy,
  onError,
}: AddContextMenuProps): readonly MenuEntry[] | null {
  const { connectors = [], disabledConnections = [] } = composer
  const { onUpdateConnectorMute, onNavigateToConnectors } = composer
  const t = useTexts('chat')
  const [isSwitching, setIsSwitching] = useState(false)
  // With no connectors the submenu holds a single row that leads to where they are added. If the
  // caller offers no such way, null removes the whole submenu from the menu above.
  if (connectors.length === 0) {
    const link = t('composer.menu.connectAppsAndData')
    const label = t('composer.menu.noConnectors', { link })
    return onNavigateToConnectors ? [{ label, onClick: onNavigateToConnectors }] : null
  }
  const change = async (connector: ComposerConnector, isDisabled: boolean): Promise<void> => {
    // An error of an earlier try must not stand beside a new one.
    onError('')
    // Disables every connector row until the change has ended, so that two changes from this menu
    // do not overlap.
    setIsSwitching(true)
    try {
      await onUpdateConnectorMute?.(connector, isDisabled)
    } catch (failure) {
      // `||` and not `??`, so that an empty message gives way to the general text, too.
      onError(messageOf(failure) || t('composer.errors.updateDatasource'))
    } finally {
      // Also runs after a failure; otherwise the rows would stay disabled.
      setIsSwitching(false)
    }
  }
  const rows = connectors.map((connector): MenuEntry => {
    const isDisabled = isConnectionDisabled(disabledConnections, connector)
    const { engine, name, display_name: maker } = connector
    const action = isDisabled
      ? t('composer.menu.enableConnector', { name })
      : t('composer.menu.disableConnector', { name })
    // Without `onUpdateConnectorMute` a row still names its connector, but has no switch and
    // cannot be pressed. The key joins engine and name, so two engines may each have a connector
    // of the same name.
    return {
      key: `${engine}:${name}`,
      label: (
        <>
          {name}
          <span className="option-second">{maker ?? engine}</span>
        </>
      ),
      hint: onUpdateConnectorMute && <SwitchPicture on={!isDisabled} />,
      aria: onUpdateConnectorMute && { 'aria-label': action },
      disabled: isBusy || isSwitching || !onUpdateConnectorMute,
      keepOpen: true,
      onClick: () => void change(connector, isDisabled),
    }
  })
  return [{ heading: t('composer.menu.connectorsHint') }, ...rows]
}

/** Looks as a switch, where the row around it is what switches. */
const SwitchPicture = ({ on }: { readonly on: boolean }) => (
  <span className="switch sm" data-checked={on ? '' : undefined} aria-hidden="true">
    <span className="switch-thumb" />
  </span>
)
