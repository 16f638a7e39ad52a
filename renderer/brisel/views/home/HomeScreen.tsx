import { useEffect, useRef, useState } from 'react'
import { brandProductName } from '../../../lib/display-styles'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, IconButton } from '../../../ui'
import { Composer } from '../../components/composer/Composer'
import { trackSignupLanded } from '../../lib/analytics/tasks'
import { takeSignupWelcome } from '../../lib/task-modes/console-handoff'
import { hasOwnMaterial, ownWorkJobOf } from '../../lib/task-modes/own-work'
import { ActiveTasksList } from './ActiveTasksList'
import { ConnectProviderCard } from './ConnectProviderCard'
import type { HomeScreenProps } from './home-props'
import { HomeGreeting } from './HomeGreeting'
import { OwnWorkStart } from './OwnWorkStart'
import { SamplePrompts, TaskModePills } from './TaskModePills'
import { useCenterOffset, useHandOffAnimation } from './use-hand-off-animation'
import { useHomeModes } from './use-home-modes'
import './home.css'

export type * from './home-props'

const NO_TASKS: NonNullable<HomeScreenProps['activeTasks']> = []

/** Where a new task begins. */
export function HomeScreen(props: HomeScreenProps) {
  const { configReady = null, serverOnline = false, skipIntro = false, onComposeTask } = props
  const { activeTasks = NO_TASKS } = props
  const t = useTexts('shell')
  const column = useRef<HTMLDivElement>(null)
  const orb = useRef<HTMLSpanElement>(null)
  const offset = useCenterOffset(orb, column)
  const [isTyping, setIsTyping] = useState(false)
  const greeting = props.greeting || t('home.greetingFallback')
  const intro = useHandOffAnimation({ serverOnline, configReady, greeting, skipIntro })
  const home = useHomeModes(props, configReady !== false)
  const product = brandProductName()

  return (
    <div className="home">
      <HomeCorner onOpenGallery={props.onOpenGallery}>{props.topShortcuts}</HomeCorner>
      <SignupWelcome />
      <div className="home-column" ref={column}>
        <HomeGreeting
          phase={intro.phase}
          text={home.isOwnWork ? t('home.ownWorkHeading', { product }) : greeting}
          typedCount={intro.typedCount}
          busy={isTyping || activeTasks.length > 0}
          skipIntro={skipIntro}
          orb={orb}
          offset={offset}
        />
        {/* Who comes to write need not wait for the greeting to end. */}
        {configReady === false ? (
          <ConnectProviderCard onOpenSettings={props.onOpenSettings} />
        ) : (
          <NewTask
            props={props}
            home={home}
            onTypingChange={(typing) => {
              setIsTyping(typing)
              if (typing) onComposeTask?.()
            }}
          />
        )}
        <ActiveTasksList
          tasks={activeTasks}
          onSelect={props.onSelectTask}
          onClear={props.onClearActive}
        />
      </div>
    </div>
  )
}

interface NewTaskProps {
  readonly props: HomeScreenProps
  readonly home: ReturnType<typeof useHomeModes>
  readonly onTypingChange: (typing: boolean) => void
}

/** The composer, and below it what it could be filled with. */
function NewTask({ props, home, onTypingChange }: NewTaskProps) {
  const t = useTexts('shell')
  const { mode, hint, isOwnWork } = home
  const [hasBareJob, setHasBareJob] = useState(false)
  const files = props.attachments?.length ?? 0
  return (
    <>
      <Composer
        {...props}
        sendsMeta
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
      {!mode && <TaskModePills onPick={home.pickMode} />}
      {mode && !isOwnWork && <SamplePrompts mode={mode} onPick={home.pickSample} />}
      {isOwnWork && (
        <OwnWorkStart
          onPickJob={home.pickJob}
          onAttachFiles={props.onAttachFiles}
          waitingForMaterial={hasBareJob && files === 0}
        />
      )}
    </>
  )
}

type CornerProps = Pick<HomeScreenProps, 'onOpenGallery'> & { readonly children: React.ReactNode }

function HomeCorner({ onOpenGallery, children }: CornerProps) {
  const t = useTexts('shell')
  if (!onOpenGallery && !children) return null
  return (
    <div className="home-corner">
      {onOpenGallery && (
        <Button variant="subtle" size="sm" onClick={onOpenGallery}>
          <Icon of="grid" size={14} />
          {t('gallery.open')}
        </Button>
      )}
      {children}
    </div>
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
