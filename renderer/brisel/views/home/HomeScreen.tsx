import { useEffect, useRef, useState } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { look } from '../../../lib/look/look'
import { isNoted, note } from '../../../lib/noted'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { IconButton, usePrefersReducedMotion } from '../../../ui'
import { Composer } from '../../components/composer/Composer'
import { TaskModePills } from '../../components/composer/TaskModePills'
import { trackSignupLanded } from '../../lib/analytics/tasks'
import { takeSignupWelcome } from '../../lib/task-modes/console-handoff'
import { hasOwnMaterial, ownWorkJobOf } from '../../lib/task-modes/own-work'
import { TASK_MODES } from '../../lib/task-modes/task-modes'
import { newTaskHarness } from '../../state/store/new-task-harness'
import { health, isServerOnline } from '../../state/store/server'
import { ActiveTasksList, useActiveTasks } from './ActiveTasksList'
import { ConnectProviderCard } from './ConnectProviderCard'
import { HomeGreeting } from './HomeGreeting'
import { SamplePrompts } from './SamplePrompts'
import { useCenterOffset, useHandOffAnimation } from './use-hand-off-animation'
import { useHomeModes } from './use-home-modes'
import { useNewTaskFiles } from './use-new-task-files'
import { WithGallery } from './WithGallery'
import './home.css'

const OwnWorkStart = createPart(async () => (await import('./OwnWorkStart')).OwnWorkStart)

/** The greeting comes in once. Who opens the app every day would soon have seen enough of it. */
const GREETED_KEY = 'vekko.greeted'

/** Whether a model provider is set up. Null while nobody knows. */
function useIsConfigured(): boolean | null {
  const { status, config_ready: configReady } = useStore(health)
  return status === 'offline' ? null : configReady !== false
}

/** Where a new task begins. */
export function HomeScreen() {
  const t = useTexts('shell')
  const column = useRef<HTMLDivElement>(null)
  const orb = useRef<HTMLSpanElement>(null)
  const offset = useCenterOffset(orb, column)
  const [isTyping, setIsTyping] = useState(false)
  const isCalm = usePrefersReducedMotion()
  const [skipIntro] = useState(() => isCalm || isNoted(GREETED_KEY))
  useEffect(() => note(GREETED_KEY), [])
  const greeting = useStore(look).greeting || t('home.greetingFallback')
  const configReady = useIsConfigured()
  const serverOnline = useStore(isServerOnline)
  const intro = useHandOffAnimation({ serverOnline, configReady, greeting, skipIntro })
  const home = useHomeModes(configReady)
  const product = brandProductName()
  const isWorking = useActiveTasks().length > 0

  return (
    <WithGallery>
      <SignupWelcome />
      <div className="home-column" ref={column}>
        <HomeGreeting
          phase={intro.phase}
          text={home.isOwnWork ? t('home.ownWorkHeading', { product }) : greeting}
          typedCount={intro.typedCount}
          busy={isTyping || isWorking}
          skipIntro={skipIntro}
          orb={orb}
          offset={offset}
        />
        {/* Who comes to write need not wait for the greeting to end. */}
        {configReady === false ? (
          <ConnectProviderCard />
        ) : (
          <NewTask home={home} onTypingChange={setIsTyping} />
        )}
        <ActiveTasksList />
      </div>
    </WithGallery>
  )
}

interface NewTaskProps {
  readonly home: ReturnType<typeof useHomeModes>
  readonly onTypingChange: (typing: boolean) => void
}

/** The composer, and below it what it could be filled with. */
function NewTask({ home, onTypingChange }: NewTaskProps) {
  const t = useTexts('shell')
  const { mode, hint, isOwnWork } = home
  const [hasBareJob, setHasBareJob] = useState(false)
  const files = useNewTaskFiles()
  const isForTool = useStore(newTaskHarness) === 'claude-code'
  return (
    <>
      <Composer
        startsFocused
        onSend={home.sendFromHome}
        onTypingChange={onTypingChange}
        taskMode={mode}
        onClearTaskMode={home.leaveMode}
        placeholder={mode?.placeholder}
        canSend={isOwnWork ? (text) => hasOwnMaterial(text, files) : null}
        onValueChange={(text) =>
          setHasBareJob(ownWorkJobOf(text) !== null && !hasOwnMaterial(text))
        }
      />
      {hint && (
        <output className="home-hint">
          {hint.kind === 'handoff'
            ? t('home.handoffHint')
            : hint.title && t('home.galleryHint', { title: hint.title })}
        </output>
      )}
      {!mode && !isForTool && <TaskModePills modes={TASK_MODES} onPick={home.pickMode} />}
      {mode && !isOwnWork && <SamplePrompts mode={mode} onPick={home.pickSample} />}
      {isOwnWork && (
        <OwnWorkStart onPickJob={home.pickJob} waitingForMaterial={hasBareJob && files === 0} />
      )}
    </>
  )
}

/** Greets people who have just made their account, once. */
function SignupWelcome() {
  const t = useTexts('shell')
  const [from, setFrom] = useState(takeSignupWelcome)
  const [landedFrom] = useState(from)
  useEffect(() => {
    if (landedFrom) trackSignupLanded(landedFrom)
  }, [landedFrom])
  if (from !== 'desktop') return null
  return (
    <div className="signup-welcome">
      <output>{t('home.signupWelcome.fromDesktop', { product: brandProductName() })}</output>
      <IconButton
        of="close"
        size="sm"
        label={t('home.signupWelcome.dismiss')}
        onClick={() => setFrom(null)}
      />
    </div>
  )
}
