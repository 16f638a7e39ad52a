import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { openAddress } from '../../../../lib/open-address'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Button, Icon } from '../../../../ui'
import { PreviewWatermark } from '../../../components/artifact/PreviewWatermark'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { describeAppServerStatus, liveAppLaunchPrompt } from '../../../lib/artifacts/live-apps'
import { liveAppViewOrigin } from '../../../lib/artifacts/live-app-origin'
import { closeArtifact } from '../../../state/artifacts/opened'
import { sendFromArtifact } from '../../../state/send/from-artifact'
import { useSession } from '../session'
import { LiveAppFrame } from './LiveAppFrame'
import { useLiveAppState } from './use-live-app-state'
import '../viewer.css'

/** An app with a server of its own runs at its own address. Here stands where that is, or why it rests. */
export function LiveApp({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const tProjects = useTexts('projects')
  const { taskId, failure, loading } = useSession()
  const count = useStore(loading.count)
  const known = useLiveAppState(artifact, count)
  const origin = host.isWeb ? liveAppViewOrigin(known.state, location) : ''
  if (known.state && origin) {
    const { launchId, address: own } = known.state
    const props = { origin, launchId, onOpen: () => openAddress(own) }
    return <LiveAppFrame key={`${launchId}:${count}`} {...props} />
  }
  const notice = describeAppServerStatus(known)
  if (!notice) return <PreviewWatermark />
  const { address, text, canLaunch } = notice
  const launch = async () => {
    failure.set('')
    const prompt = liveAppLaunchPrompt(artifact)
    const isSent = await sendFromArtifact({ artifact, prompt, conversationId: taskId })
    if (isSent) closeArtifact()
    else failure.set(t('viewer.agentCouldNotLaunch'))
  }
  return (
    <div className="live-app">
      <p>{text}</p>
      {address && (
        <Button title={address} onClick={() => openAddress(address)}>
          <Icon of="arrowUpRight" size={14} /> {new URL(address).host}
        </Button>
      )}
      {canLaunch && (
        <Button
          variant="primary"
          onClick={() =>
            void launch().catch((error: unknown) =>
              failure.set(messageOf(error, t('viewer.askLaunchFailed'))),
            )
          }
        >
          <Icon of="play" size={14} /> {tProjects('messages.liveAppState.launch')}
        </Button>
      )}
    </div>
  )
}
