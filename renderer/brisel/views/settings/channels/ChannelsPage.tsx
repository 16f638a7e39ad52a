/*
 * Puts the settings page for messaging services together: the agent picker on top, then a list of
 * services beside the details of one. Services and their states are loaded as one value, and the
 * chosen type is kept apart from it, so the choice outlives a reload. The routes load themselves
 * and are told to do so again by a token that is passed down.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { IconButton } from '../../../../ui'
import { fetchChannelPlugins, fetchChannelStatus } from '../../../api/channels'
import { useLoad } from '../../../components/common/use-load'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsSectionCard } from '../layout/SettingsSectionCard'
import { ChannelAgentPicker } from './ChannelAgentPicker'
import { ChannelCard } from './ChannelCard'
import { ChannelLogo } from './ChannelLogo'
import { ChannelRoutes } from './ChannelRoutes'
import { ChannelStatusBadge } from './ChannelStatusBadge'
import {
  readPlugin,
  readStates,
  UNKNOWN_STATE,
  type ChannelPlugin,
  type ChannelState,
} from './channel-types'
import '../layout/layout.css'
import './channels.css'

interface Channels {
  readonly plugins: readonly ChannelPlugin[]
  readonly states: ReadonlyMap<string, ChannelState>
}

/**
 * Both requests run at once and both have to succeed; if either fails, the whole load fails. The
 * list therefore never shows services beside states that weren't fetched.
 */
async function loadChannels(): Promise<Channels> {
  const [plugins, status] = await Promise.all([fetchChannelPlugins(), fetchChannelStatus()])
  return { plugins: plugins.map(readPlugin), states: readStates(status) }
}

/** The messaging services in which people can talk to the agent. */
export function ChannelsPage() {
  const t = useTexts('settingsTools')
  const { value: channels, reload } = useLoad('channels', '', loadChannels)
  const [chosen, setChosen] = useState('')
  // Only a change of this number matters. It goes down to ChannelRoutes, whose loading depends on
  // it.
  const [refreshToken, setRefreshToken] = useState(0)
  return (
    <SettingsSaveFooter>
      <SettingsSectionCard
        className="channels"
        title={t('channels.title')}
        description={t('channels.intro')}
        aside={
          <IconButton
            of="refresh"
            size="sm"
            label={t('channels.refresh')}
            onClick={() => {
              // The two calls cover different data: the token makes the routes load again, and
              // reload fetches the services and their states. A changed credential calls reload
              // alone, which leaves the routes and their unsaved edits as they are.
              setRefreshToken(refreshToken + 1)
              void reload()
            }}
          />
        }
      >
        <ChannelAgentPicker />
        {!channels && (
          <output className="setting-note setting-block">{t('channels.loading')}</output>
        )}
        {channels?.plugins.length === 0 && (
          <p className="setting-note setting-block">{t('channels.empty')}</p>
        )}
        {channels && (
          <ChannelPanes
            {...channels}
            chosen={chosen}
            refreshToken={refreshToken}
            onChoose={setChosen}
            onChanged={() => void reload()}
          />
        )}
      </SettingsSectionCard>
    </SettingsSaveFooter>
  )
}

interface ChannelPanesProps extends Channels {
  readonly chosen: string
  readonly refreshToken: number
  readonly onChoose: (type: string) => void
  readonly onChanged: () => void
}

/**
 * Draws the list and the details of the chosen service. The choice itself lives in the page, and a
 * press on the list only reports the type upwards.
 */
function ChannelPanes(props: ChannelPanesProps) {
  const t = useTexts('settingsTools')
  const { plugins, states } = props
  // Nothing is chosen at first, and a chosen type can be gone after a reload. In both cases the
  // first service is shown, and the list marks that one as current.
  const shown = plugins.find(({ type }) => type === props.chosen) ?? plugins[0]
  // Happens only with an empty list, for which the page has its own note.
  if (!shown) return null
  // A service that the status answer doesn't name counts as not connected.
  const stateOf = (type: string) => states.get(type) ?? UNKNOWN_STATE
  // The details are keyed by type, so choosing another service mounts the card and the routes
  // anew. Without that key, credentials typed for one service could stay in the form of the next.
  return (
    <div className="channel-panes">
      <nav className="channel-list" aria-label={t('channels.listAriaLabel')}>
        {plugins.map(({ type, name, isOffered }) => (
          <button
            key={type}
            type="button"
            className="channel"
            aria-current={type === shown.type || undefined}
            onClick={() => props.onChoose(type)}
          >
            <ChannelLogo type={type} />
            <span className="cut">{name}</span>
            <span className="channel-facts">
              <code>{type}</code>
              <ChannelStatusBadge {...stateOf(type)} isOffered={isOffered} />
            </span>
          </button>
        ))}
      </nav>
      <div className="channel-detail" key={shown.type}>
        <ChannelCard plugin={shown} state={stateOf(shown.type)} onChanged={props.onChanged} />
        <ChannelRoutes channelType={shown.type} refreshToken={props.refreshToken} />
      </div>
    </div>
  )
}
