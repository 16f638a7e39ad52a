/*
 * Turns the ready repositories of a delivery plan into a request for draft pull requests, or for
 * an update of those already open. What the person writes is kept per task; which repositories are
 * chosen is plain state that follows the plan. The main button sends nothing: `ask` freezes the
 * form into a DraftRequest, and its presence opens CreateConfirm. Only the confirmation there
 * calls the server, and its attempts come back through `onCreated`, first to the form and then to
 * the parent.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Input, Select, Textarea } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { DeliveryPlan } from '../../../api/coding/records/review'
import type { CodingSession, DeliveryRecord } from '../../../api/coding/records/session'
import { runTaskAction } from '../../data/task-actions'
import type { WorkConnection } from '../../links/work-links'
import { ConfirmRequest } from '../ConfirmRequest'
import { createKept, useKeptText } from '../kept'
import { useCanChange } from '../use-can-change'
import { DraftRepositories } from './DraftRepositories'
import { chosenAfter, draftOf, readyItems, type DraftRequest, type OwnWords } from './drafts'
import { baseBranchOf } from './labels'
import type { DeliveryItem } from './records'
import './delivery.css'

/** Null: the task's own title. */
const titles = createKept<string | null>(null)
/**
 * Maps a repository's `folder_id` to the words written for it alone. Each task has its own map.
 */
const ownWords = createKept<Readonly<Record<string, OwnWords>>>({})

interface DraftFormProps {
  readonly session: CodingSession
  readonly plan: DeliveryPlan | undefined
  /** Those that can open pull requests for the project. */
  readonly accounts: readonly WorkConnection[]
  /**
   * For an update it gets the failed attempts only, and otherwise all of them.
   */
  readonly onCreated: (attempts: readonly DeliveryRecord[]) => void
}

/** Writes draft pull requests, one for each repository that is ready. */
export function DraftForm({ session, plan, accounts, onCreated }: DraftFormProps) {
  const t = useTexts('code')
  const [writtenTitle, setTitle] = titles.useKept(session.id)
  const [body, setBody] = useKeptText(session.id, 'pull-request')
  const [own, setOwn] = ownWords.useKept(session.id)
  const [chosen, setChosen] = useChosen(plan)
  const [accountName, setAccountName] = useState('')
  const [asked, setAsked] = useState<DraftRequest | null>(null)
  const canChange = useCanChange(session.id)
  const title = writtenTitle ?? session.title
  // The first account stands in while nothing was picked, as '' at the start matches no name, and
  // also when the picked one is no longer in the list. Without accounts it is undefined, and
  // nothing can be created.
  const account = accounts.find(({ name }) => name === accountName) ?? accounts[0]
  const items = readyItems(plan)
  // True only if each ready repository already has a pull request: with three ready and two of
  // them open, the form still asks for a title and body. An empty list counts as true as well, but
  // then nothing is drafted and the button is disabled.
  const isUpdate = areOpen(items)
  const drafted = items.filter(({ folder_id: id }) => chosen.includes(id))
  const canCreate = canChange && title.trim() !== '' && account !== undefined && drafted.length > 0
  const ask = () => {
    if (!account) return
    const shared = { title: title.trim(), body: body.trim() }
    // The shared title and body go in together with the repository's own words, which are
    // undefined where none were written.
    const drafts = drafted.map((item) => draftOf(item, shared, own[item.folder_id]))
    // A snapshot: if the plan or the choice changes while the dialog is open, what it names is
    // still what gets sent.
    setAsked({ ...shared, connection_name: account.name, drafts, items: drafted })
  }
  return (
    <div className="draft-form">
      {accounts.length > 1 && (
        <Select
          ariaLabel={t('draftPullRequest.githubAccountAriaLabel')}
          value={account?.name}
          options={accounts.map(({ name, label }) => ({ value: name, label: label || name }))}
          onValueChange={setAccountName}
        />
      )}
      {!isUpdate && (
        <>
          <Input
            aria-label={t('draftPullRequest.titlePlaceholder')}
            placeholder={t('draftPullRequest.titlePlaceholder')}
            value={title}
            onChange={setTitle}
          />
          <Textarea
            rows={3}
            aria-label={t('draftPullRequest.bodyPlaceholder')}
            placeholder={t('draftPullRequest.bodyPlaceholder')}
            value={body}
            onChange={setBody}
          />
        </>
      )}
      {items.length > 1 && (
        <DraftRepositories
          items={items}
          chosen={chosen}
          onChoose={setChosen}
          shared={{ title, body }}
          own={own}
          onWrite={(id, words) => setOwn({ ...own, [id]: words })}
        />
      )}
      <Button variant="primary" block disabled={!canCreate} onClick={ask}>
        {t(isUpdate ? 'draftPullRequest.updateRequests' : 'draftPullRequest.createDrafts', {
          count: drafted.length,
        })}
      </Button>
      <CreateConfirm
        taskId={session.id}
        asked={asked}
        onCreated={(attempts) => {
          // One failed attempt among several keeps the body, so that it can be used for another
          // try. The title is not reset in either case.
          if (attempts.every(({ status }) => status === 'published')) setBody('')
          // Their cards tell of those that were there before.
          onCreated(isUpdate ? attempts.filter(({ status }) => status === 'failed') : attempts)
        }}
        onClose={() => setAsked(null)}
      />
    </div>
  )
}

/** New commits for pull requests that are there already: nothing has to be written. */
const areOpen = (items: readonly DeliveryItem[]): boolean =>
  items.every(({ external_url: url }) => url)

/** Which repositories get a draft: those that the person left chosen, for as long as they are ready. */
function useChosen(plan: DeliveryPlan | undefined) {
  const [chosen, setChosen] = useState(() => chosenAfter([], plan))
  const [known, setKnown] = useState(plan)
  // Setting state during the render makes React start over before anything with the old choice is
  // shown. `known` must be set along with it, or the condition would stay true and the render
  // would repeat without end. Plans are compared by identity, so a reloaded plan with equal
  // content is also gone through again.
  if (known !== plan) {
    setKnown(plan)
    setChosen(chosenAfter(chosen, plan))
  }
  return [chosen, setChosen] as const
}

interface CreateConfirmProps {
  readonly taskId: string
  readonly asked: DraftRequest | null
  readonly onCreated: (attempts: readonly DeliveryRecord[]) => void
  readonly onClose: () => void
}

function CreateConfirm({ taskId, asked, onCreated, onClose }: CreateConfirmProps) {
  const t = useTexts('code')
  // While the dialog is closed there is no request to count, and 1 gives the texts a valid number.
  const count = asked?.drafts.length ?? 1
  const words = asked && areOpen(asked.items) ? 'updateConfirm' : 'createConfirm'
  const create = async () => {
    if (!asked) return
    // The items serve only the dialog's own texts, so they are taken out and the rest becomes the
    // request.
    const { items: _, ...request } = asked
    const send = () => codingApi.draftPullRequests(taskId, { ...request, confirmed: true })
    // If the request fails, `onCreated` is not reached, and the rejection goes on to
    // ConfirmRequest, which was given this function as `onConfirm`.
    onCreated(await runTaskAction(send, { reloadsList: true }))
  }
  return (
    <ConfirmRequest
      taskId={taskId}
      open={asked !== null}
      title={t(`draftPullRequest.${words}.title`, { count })}
      message={t(`draftPullRequest.${words}.message`)}
      note={asked?.items.map((item) => (
        <span key={item.folder_id} className="draft-target">
          {item.folder_name} {t('draftPullRequest.into', { branch: baseBranchOf(item) })}
        </span>
      ))}
      confirmLabel={t(`draftPullRequest.${words}.confirm`)}
      onConfirm={create}
      onClose={onClose}
    />
  )
}
