/** The App's one call: it stays on the line wherever the person goes, and outlives every screen. */
import type { JsonRecord } from '../../../../shared/json'
import { endAll } from '../../../lib/end-all'
import { readVoicePreference, subscribeVoicePreference } from '../../lib/settings/voice-preference'
import type { News } from '../../lib/voice/instructions'
import { conversationContext } from '../../lib/voice/told-tasks'
import { onScreenWidgets, openArtifactTexts } from '../artifacts/on-screen'
import { openedArtifact } from '../artifacts/opened'
import { settings } from '../data/settings'
import { agentLabel } from '../store/server'
import { taskInView } from '../store/shown-conversation'
import { queueOf } from '../store/queue'
import { tasks } from '../store/tasks'
import { allWork, isBusy } from '../store/work'
import { appTools } from './app-tools'
import { createAskAnnouncer } from './ask-announcer'
import { handBackActions } from './ask-tools'
import { createCallBackScheduler, type CallBackNews } from './call-backs'
import { isCallBackDue, isLineFree } from './call-state'
import { createCallWorkTracker } from './call-work'
import { beginCallIn, callTask } from './for-call'
import { callsOffered, dictationOffered, isHosted } from './offer'
import { runOperatorLoop, type CallTools } from './operator'
import { screenContextText } from './screen-text'
import { createVoiceCall } from './voice-call'
import { widgetToolHandlers } from './widget-tools'
import { workTools } from './work-tools'

const work = createCallWorkTracker()
let history: JsonRecord[] = []

export const voiceCall = createVoiceCall({
  onAsk: (request) => runOperatorLoop(request, history, sight, tools),
  context: () => conversationContext(callTask(), agentLabel.get()),
  busy: work.isBusy,
  unanswered: () => work.all().flatMap(({ taskId }) => (taskId ? asks.unanswered(taskId) : [])),
  onAway(unheard) {
    const areToldAgain = unheard.map((news) => callBacks.tellAgain(news))
    isCallBackDue.set(work.isBusy() || areToldAgain.includes(true))
  },
})

const sight = { snapshot: () => screenContextText(work.all()), widgets: onScreenWidgets }

const callBacks = createCallBackScheduler({
  announce: voiceCall.announce,
  canCallBack: callsOffered.get,
  callBack(news) {
    isCallBackDue.set(false)
    voiceCall.callBack(news, readVoicePreference().voice)
  },
})

/** In the call that goes on, else in one that the agent owes. Otherwise the screen has it. */
function tell(news: CallBackNews): void {
  if (voiceCall.announce(news) || callBacks.join(news) || !isCallBackDue.get()) return
  if (callsOffered.get()) callBacks.callBack(news)
  else isCallBackDue.set(false)
}

const asks = createAskAnnouncer(tell)

const tools: CallTools = {
  ...workTools({
    work,
    armAway: voiceCall.armAway,
    tell: (news: News) => tell(news),
    release() {
      if (!work.isBusy()) isCallBackDue.set(false)
    },
  }),
  ...appTools(work, voiceCall.hangUpAfterAnswer),
  ...handBackActions,
  ...widgetToolHandlers,
}

export function startCall(): void {
  beginCallIn(taskInView()?.id ?? null)
  // Who calls before they are called back goes on where they were.
  if (!isCallBackDue.get()) history = []
  if (!allWork().some((one) => isBusy(one) || queueOf(one.id).length > 0)) work.clear()
  isCallBackDue.set(false)
  void voiceCall.start({ voice: readVoicePreference().voice })
  // Here they are: nobody has to call them.
  callBacks.tellAll()
}

/** Begins when there is a voice service. Gives back how to end it. */
export function watchCall(): () => void {
  const noteAsks = () => {
    for (const { taskId } of work.all()) if (taskId) asks.note(taskId)
  }
  const end = () => {
    if (voiceCall.state.get().phase !== 'idle') voiceCall.hangUp()
  }
  return endAll([
    tasks.subscribe(noteAsks),
    settings.subscribe(() => isHosted() || end()),
    subscribeVoicePreference(({ enabled, voice }, { voiceChanged }) => {
      if (!enabled) end()
      else if (voiceChanged && dictationOffered.get()) voiceCall.switchVoice(voice)
    }),
    // The text of what is opened is there when somebody speaks of it.
    openedArtifact.subscribe(() => isLineFree.get() || openArtifactTexts()),
    voiceCall.leave,
  ])
}
