/*
 * Shows below the form what still keeps a new task from starting, along with the last failure. The
 * props are boiled down to one line of text, its mark, and either a callout with the error or an
 * offer to sign in. A successful sign-in clears the shared start error and updates the connection
 * state that this component subscribes to.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { useAct } from '../../../lib/use-act'
import { host } from '../../../platform/host'
import { Button, Callout, cx, Icon, Spinner } from '../../../ui'
import { handleSsoSignIn, isSsoConnected } from '../../state/account/sso'
import { taskActionError } from '../data/task-actions'
import type { Readiness } from './draft/readiness'
import type { RepositorySetup } from './drawer/repository-setup'
import './new-task.css'

interface BelowNewTaskProps {
  /** Of the line that says what is missing. */
  readonly id: string
  readonly setup: RepositorySetup | null
  readonly readiness: Readiness
  /** Work is being linked. */
  readonly isAdding: boolean
  readonly isPlanBlocked: boolean
  /** Why the last start, or the list of tasks, failed. */
  readonly error: string
  /** Why something for the draft could not be had. */
  readonly draftError: string
}

/** What a new task still needs, and what went wrong. It has a place of its own: nothing jumps. */
export function BelowNewTask(props: BelowNewTaskProps) {
  const { id, setup, readiness, isAdding, isPlanBlocked, error, draftError } = props
  const t = useTexts('code')
  const isConnected = useStore(isSsoConnected)
  // Either the start failed with the server's words for a missing connection, or nothing failed
  // but there are no models and nobody is signed in. Any other error has to be shown itself, so it
  // rules out the second case.
  const needsAccount =
    error.startsWith(NOT_CONNECTED) ||
    (!error && !draftError && readiness.hasNoModels && !isConnected)
  // Where the host cannot offer an account, the error goes into the plain callout instead.
  const offersAccount = host.isDesktop && host.offers.account && needsAccount
  // The order sets what wins: linking work hides a blocked plan, and a blocked plan hides the
  // general readiness message.
  const message = () => {
    if (isAdding) return t('newTask.loadingSource')
    if (isPlanBlocked) return t('newTask.planUnavailable')
    return offersAccount && readiness.hasNoModels ? t('newTask.connectToStart') : readiness.message
  }
  const text = message()
  // Linking work is a wait that ends by itself, so it does not count as an obstacle even if
  // another one exists.
  const isObstacle = !isAdding && (isPlanBlocked || readiness.isObstacle)
  // A failed start or list goes before a draft error; only one callout is shown.
  const notice = error || draftError
  return (
    <div className="code-new-below">
      {setup && (
        <p className="code-new-setup">
          <Icon of="branch" size={14} />
          {setup.branch ? <code>{setup.branch}</code> : t('newTask.automaticBranches')}
          <span>
            {t(
              setup.include_local_changes
                ? 'newTask.localChangesIncluded'
                : 'newTask.localChangesExcluded',
            )}
          </span>
        </p>
      )}
      <output
        id={id}
        className={cx('code-new-readiness', isObstacle && 'is-obstacle')}
        data-ready={readiness.isReady || undefined}
      >
        {text && <ReadinessMark kind={readiness.kind} />}
        {text}
      </output>
      {offersAccount ? <AccountOffer /> : notice && <Callout variant="danger">{notice}</Callout>}
    </div>
  )
}

/** How the server begins to say that a task needs the hosted service. */
const NOT_CONNECTED = 'Verdile is not connected'

/**
 * `loading` is missing because it gets a spinner; every other kind needs an icon here.
 */
const MARKS = { folder: 'folder', locked: 'lock' } as const

const ReadinessMark = ({ kind }: Pick<Readiness, 'kind'>) => (
  <span className="code-new-mark">
    {kind === 'loading' ? <Spinner /> : <Icon of={MARKS[kind]} size={14} />}
  </span>
)

function AccountOffer() {
  const t = useTexts('code')
  const { isBusy, run } = useAct()
  const connect = async () => {
    await handleSsoSignIn()
    // A sign-in that was not completed leaves the error, and with it the offer, in place. After a
    // successful one the old error text would otherwise keep the offer on screen.
    if (isSsoConnected.get()) taskActionError.set('')
  }
  return (
    <Callout
      variant="danger"
      className="code-new-offer"
      actions={
        <Button size="sm" busy={isBusy} onClick={() => void run(connect, '')}>
          {t(isBusy ? 'newTask.connecting' : 'newTask.connectVerdile')}
        </Button>
      }
    >
      {t('newTask.verdileRequired')}
    </Callout>
  )
}
