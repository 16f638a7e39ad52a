import { useState } from 'react'
import { textOf } from '../../../../../shared/json'
import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import {
  deleteChannelConfig,
  fetchChannelConfig,
  reloadChannel,
  saveChannelConfig,
  setupChannel,
  teardownChannel,
  testChannelConnection,
} from '../../../api/channels'
import { useLoad } from '../../../components/common/use-load'
import {
  readFields,
  type ChannelFields,
  type ChannelPlugin,
  type ChannelState,
} from './channel-types'

type Texts = Readonly<Record<string, string>>

interface Outcome {
  readonly kind: 'notice' | 'warning' | 'error'
  readonly text: string
}

/** One channel's credentials as typed and as stored, and what can be done with them. */
export function useChannel(plugin: ChannelPlugin, state: ChannelState, onChanged: () => void) {
  const { type, credentials } = plugin
  const stored = useLoad(type, '', async () => readFields(await fetchChannelConfig(type)))
  const fields = stored.value ?? null
  const isUnread = stored.error !== undefined
  const [typed, setTyped] = useState<Texts>({})
  const [missing, setMissing] = useState<readonly string[]>([])
  const [isBusy, setIsBusy] = useState(false)
  const [outcome, setOutcome] = useState<Outcome | null>(null)

  const run = async (work: () => Promise<Outcome | null>) => {
    setIsBusy(true)
    setOutcome(null)
    setOutcome(await work())
    setIsBusy(false)
  }
  const connect = () => {
    const values = Object.fromEntries(Object.entries(typed).filter(([, text]) => text.trim()))
    const lacking = credentials.filter(
      ({ name, required }) => required && !(name in values) && !fields?.[name]?.isSet,
    )
    if (fields && !isUnread && !state.isConfigured && lacking.length > 0) {
      setMissing(lacking.map(({ name }) => name))
      return
    }
    setMissing([])
    void run(async () => {
      const answer = await saveAndStart(plugin, values, stored.replace)
      if (answer.kind !== 'error' || answer.isStarted) {
        setTyped({})
        onChanged()
      }
      await stored.reload()
      return answer
    })
  }
  return {
    fields,
    typed,
    missing,
    isBusy,
    outcome,
    isLoading: fields === null && !isUnread,
    type: (name: string, text: string) => {
      setTyped({ ...typed, [name]: text })
      setMissing(missing.filter((one) => one !== name))
    },
    connect,
    disconnect: () =>
      run(async () => {
        const t = sharedTranslator('settingsTools')
        try {
          // What the service still knows of us does no harm.
          if (plugin.supportsTeardown) await teardownChannel(type).catch(() => null)
          await deleteChannelConfig(type)
          setTyped({})
          stored.replace({})
          await stored.reload()
          onChanged()
          return null
        } catch (error) {
          return { kind: 'error', text: messageOf(error) || t('channels.disconnectFailed') }
        }
      }),
    test: () => run(() => test(type)),
  }
}

/** `isStarted` tells an answer that nobody likes from a failure to get one. */
async function saveAndStart(
  { type, setsUpWebhook }: ChannelPlugin,
  values: Texts,
  onStored: (fields: ChannelFields) => void,
): Promise<Outcome & { readonly isStarted: boolean }> {
  const t = sharedTranslator('settingsTools')
  let isSaved = false
  try {
    if (Object.keys(values).length > 0) {
      onStored(readFields(await saveChannelConfig(type, values)))
      isSaved = true
    }
    if (setsUpWebhook) {
      const { detail, active } = await setupChannel(type)
      const done = t(active === true ? 'channels.connected' : 'channels.setupRan')
      return { kind: 'notice', text: textOf(detail) || done, isStarted: true }
    }
    const { active } = await reloadChannel(type)
    if (active === true) {
      const text = t(isSaved ? 'channels.savedActive' : 'channels.active')
      return { kind: 'notice', text, isStarted: true }
    }
    return isSaved
      ? { kind: 'warning', text: t('channels.savedNotActive'), isStarted: true }
      : { kind: 'error', text: t('channels.notActive'), isStarted: true }
  } catch (error) {
    const detail = messageOf(error) || t('channels.connectFailed')
    const text = isSaved ? t('channels.savedConnectFailed', { detail }) : detail
    return { kind: 'error', text, isStarted: false }
  }
}

async function test(type: string): Promise<Outcome> {
  const t = sharedTranslator('settingsTools')
  try {
    const { ok, detail } = await testChannelConnection(type)
    return ok === true
      ? { kind: 'notice', text: textOf(detail) || t('channels.verified') }
      : { kind: 'error', text: textOf(detail) || t('channels.rejected') }
  } catch (error) {
    return { kind: 'error', text: messageOf(error) || t('channels.testFailed') }
  }
}
