/*
 * Builds the menu behind the composer's plus button from rows for files, a doc as output, cloud
 * files, the browser, a voice call and the connectors. Small hooks make the rows and answer with a
 * falsy value where a row does not apply, and AddContextMenu joins them in one array for Menu. The
 * browser and connector switches are read and written through useComposerPicks with the taskId,
 * while the output choice is the parent's and comes in as props. Only the open menu and the
 * unfolded connectors are state of the menu itself.
 */
import { memo, useState } from 'react'
import { formatLabel, useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon, IconButton, Menu, type MenuEntry } from '../../../../ui'
import { describeConnection } from '../../../lib/connection-identity'
import { useDocsEnabled } from '../../../lib/feature-flags'
import type { ProjectRecord } from '../../../lib/projects'
import { useConnectors } from '../../../state/data/connections'
import { browserOffered } from '../../../state/browser/offer'
import { navigateTo } from '../../../state/navigation'
import { agentLabel } from '../../../state/store/server'
import { builtRoutes } from '../../../state/store/selection'
import { isLineFree } from '../../../state/voice/call-state'
import { callsOffered } from '../../../state/voice/offer'
import { callAgent } from '../../../state/voice/start'
import type { ComposerOutput } from '../composer-send'
import { useCloudFileItems } from './cloud-file-items'
import { isConnectionDisabled, toggleDisabledConnection } from '../../../lib/disabled-connections'
import { useComposerPicks } from '../use-composer-picks'
import '../composer.css'

interface AddContextMenuProps {
  readonly taskId: string | undefined
  /** Of the composer whose menu it is. */
  readonly draftKey: string
  /** Where its tasks begin, unless the person picks a project. */
  readonly project?: ProjectRecord
  /**
   * Disables the trigger, and also the browser and connector switches, since the menu may already
   * be open when work begins.
   */
  readonly isBusy: boolean
  readonly onPickFiles: () => void
  readonly onError: (reason: string) => void
  readonly output: ComposerOutput | null
  readonly onOutput: (output: ComposerOutput | null) => void
}

/** What a message can bring besides its text. */
export const AddContextMenu = memo(function AddContextMenu(props: AddContextMenuProps) {
  const { taskId, isBusy, output, onOutput } = props
  const t = useTexts('chat')
  const hasDocs = useDocsEnabled()
  const [isOpen, setIsOpen] = useState(false)
  const [showsConnectors, setShowsConnectors] = useState(false)
  const connectors = useConnectorItems(taskId, isBusy)
  // The props go in whole, because they include the fields that the cloud file rows ask for.
  const cloudFiles = useCloudFileItems(props)
  // Two of these entries are hook calls inside the array. They must stay unconditional, or React's
  // hook order would change between renders; a row is left out by the value its hook returns, not
  // by skipping the call.
  const items: readonly MenuEntry[] = [
    {
      label: t('composer.menu.attachFiles'),
      icon: <Icon of="paperclip" size={14} />,
      onClick: props.onPickFiles,
    },
    hasDocs && {
      label: t('composer.menu.writeAsDoc'),
      icon: <Icon of="doc" size={14} />,
      hint: output === 'doc' && <Icon of="check" size={12} />,
      // A second click takes the choice back: 'doc' becomes null, and null becomes 'doc'.
      onClick: () => onOutput(output === 'doc' ? null : 'doc'),
    },
    ...cloudFiles,
    useBrowserItem(taskId, isBusy),
    useCallItem(),
    connectors && {
      label: t('composer.menu.connectors'),
      icon: <Icon of="plug" size={14} />,
      hint: <Icon of={showsConnectors ? 'chevDown' : 'chevRight'} size={12} />,
      aria: { 'aria-expanded': showsConnectors },
      keepOpen: true,
      // Together with keepOpen this folds the rows out inside the open menu, where the chevron and
      // aria-expanded follow the same flag.
      onClick: () => setShowsConnectors(!showsConnectors),
    },
    ...((showsConnectors && connectors) || []),
  ]
  return (
    <Menu
      align="start"
      width={300}
      open={isOpen}
      onOpenChange={(open) => {
        setIsOpen(open)
        // The connectors are folded on opening rather than on closing, so the list does not shrink
        // while the menu goes away.
        if (open) setShowsConnectors(false)
      }}
      ariaLabel={t('composer.addContext')}
      tooltip={t('composer.addContext')}
      trigger={
        <IconButton
          of="plus"
          size="sm"
          iconSize={16}
          tooltip={null}
          label={t('composer.addContext')}
          disabled={isBusy}
        />
      }
      items={items}
    />
  )
})

/** Lets the agent use the browser in this chat, or not. Nothing where there is none. */
function useBrowserItem(taskId: string | undefined, isBusy: boolean): MenuEntry {
  const t = useTexts('chat')
  const agent = useStore(agentLabel)
  // The pick is stored as a negative: as long as browserOff is unset, the switch shows as on. The
  // spoken label names what a click will do, so it says browserOn while the browser is off.
  const [{ browserOff }, pick] = useComposerPicks(taskId)
  return (
    useStore(browserOffered) && {
      label: t('composer.menu.browser'),
      icon: <Icon of="globe" size={14} />,
      hint: <SwitchPicture on={!browserOff} />,
      title: t('composer.menu.browserTitle', { agent }),
      aria: { 'aria-label': t(`composer.menu.${browserOff ? 'browserOn' : 'browserOff'}`) },
      disabled: isBusy,
      keepOpen: true,
      onClick: () => pick({ browserOff: !browserOff }),
    }
  )
}

function useCallItem(): MenuEntry {
  const t = useTexts('chat')
  // Both stores are read into constants first. Calling useStore behind the && would skip the
  // second hook whenever calls are not offered.
  const isOffered = useStore(callsOffered)
  const isFree = useStore(isLineFree)
  return (
    isOffered &&
    isFree && {
      label: t('composer.voiceCall'),
      icon: <Icon of="voice" size={14} />,
      // The menu does not wait for the call to start, hence the void.
      onClick: () => void callAgent(),
    }
  )
}

/** The switches of this chat's connections. Nothing where there is nothing to do with them. */
function useConnectorItems(
  taskId: string | undefined,
  isBusy: boolean,
): readonly MenuEntry[] | null {
  const t = useTexts('chat')
  const connectors = useConnectors()
  const canConnect = useStore(builtRoutes).has('customize')
  const [{ disabledConnections }, pick] = useComposerPicks(taskId)
  // Without connectors there is a single row that leads to the customize page. Where that route is
  // not built the answer is null, and the menu then leaves out the connectors heading as well.
  if (connectors.length === 0) {
    const link = t('composer.menu.connectAppsAndData')
    const label = (
      <span className="context-connector wraps">{t('composer.menu.noConnectors', { link })}</span>
    )
    return canConnect ? [{ label, onClick: () => navigateTo('customize') }] : null
  }
  const rows = connectors.map((connector): MenuEntry => {
    // The picks list what is disabled, so a connection that is not in them counts as on.
    const isDisabled = isConnectionDisabled(disabledConnections, connector)
    const { engine, name } = connector
    const { title, subtitle } = describeConnection(connector)
    // Joins title and subtitle for the spoken label, so that two connections with the same title
    // can still be told apart by ear.
    const spoken = { name: formatLabel(title, subtitle) }
    // The key holds the engine as well, because a name need only be unique within its engine here.
    return {
      key: `${engine}:${name}`,
      label: (
        <span className="context-connector">
          {title}
          <span className="option-second">{subtitle}</span>
        </span>
      ),
      hint: <SwitchPicture on={!isDisabled} />,
      aria: {
        'aria-label': isDisabled
          ? t('composer.menu.enableConnector', spoken)
          : t('composer.menu.disableConnector', spoken),
      },
      disabled: isBusy,
      keepOpen: true,
      // The new list is made from the one of this render, and the row passes its state before the
      // click: a switched-off connector hands over true.
      onClick: () =>
        pick({
          disabledConnections: toggleDisabledConnection(disabledConnections, connector, isDisabled),
        }),
    }
  })
  // The hint goes in as a heading entry, without an onClick, above the switches.
  const hint = <span className="context-connector wraps">{t('composer.menu.connectorsHint')}</span>
  return [{ heading: hint }, ...rows]
}

/** Looks as a switch, where the row around it is what switches. */
const SwitchPicture = ({ on }: { readonly on: boolean }) => (
  <span className="switch sm" data-checked={on ? '' : undefined} aria-hidden="true">
    <span className="switch-thumb" />
  </span>
)
