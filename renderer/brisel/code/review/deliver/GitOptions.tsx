/*
 * Offers two one-line forms for a task, one that creates a branch and one that commits. GitOptions
 * holds both texts in storage kept per task and gives each line its own submit handler, while
 * GitLine does the checking, trimming and sending for both. A handler's rejection ends in GitLine,
 * so the handlers need no catch of their own.
 */
import type { SyntheticEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Collapsible, FormField, Input } from '../../../../ui'
import { useKeptText } from '../kept'
import { COMMIT_MESSAGE, commitChanges, createBranch } from '../requests'
import { useCanChange } from '../use-can-change'
import { CommitButton } from './CommitButton'
import { DoneLine } from './DoneLine'
import './deliver.css'

interface GitOptionsProps {
  readonly taskId: string
  readonly isInPlace: boolean
  /** Nothing that the task changed is left to commit. */
  readonly isCommitted: boolean
}

/** Branches and commits, for people who bring their changes further by themselves. */
export function GitOptions({ taskId, isInPlace, isCommitted }: GitOptionsProps) {
  const t = useTexts('code')
  const [branch, setBranch] = useKeptText(taskId, 'branch')
  // The key is the constant of the requests module, so the commit text goes by the same name in
  // both places.
  const [message, setMessage] = useKeptText(taskId, COMMIT_MESSAGE)
  return (
    <div>
      <Collapsible title={t('reviewPanel.git.title')} defaultOpen={isInPlace}>
        <GitLine
          taskId={taskId}
          label={t(
            isInPlace ? 'reviewPanel.git.branchLabelInPlace' : 'reviewPanel.git.branchLabel',
          )}
          placeholder="feature/my-change"
          isCode
          action={t('reviewPanel.git.create')}
          text={branch}
          onChange={setBranch}
          onSubmit={async (name) => {
            // The field is emptied only after the branch exists. If the call rejects, the next
            // line is skipped and the name stays for another try.
            await createBranch(taskId, name)
            setBranch('')
          }}
        />
        <GitLine
          taskId={taskId}
          label={t(
            isInPlace ? 'reviewPanel.git.commitLabelInPlace' : 'reviewPanel.git.commitLabel',
          )}
          placeholder={t('reviewPanel.git.commitPlaceholder')}
          action={t('reviewPanel.git.commit')}
          isCommit
          text={message}
          onChange={setMessage}
          onSubmit={(text) => commitChanges(taskId, text)}
        />
      </Collapsible>
      {isCommitted && <DoneLine>{t('fileReview.committed')}</DoneLine>}
    </div>
  )
}

interface GitLineProps {
  readonly taskId: string
  readonly label: string
  readonly placeholder: string
  readonly isCode?: boolean
  readonly action: string
  /**
   * Chooses CommitButton over a plain one. That button is also disabled while a commit of this
   * task runs, and then offers to stop it.
   */
  readonly isCommit?: boolean
  readonly text: string
  readonly onChange: (text: string) => void
  /**
   * Gets the text without surrounding spaces, and never an empty one. Its result is not used.
   */
  readonly onSubmit: (text: string) => Promise<unknown>
}

function GitLine(props: GitLineProps) {
  const { taskId, label, placeholder, isCode, action, isCommit, text, onChange, onSubmit } = props
  // The hook has to stand first: after `&&` it would be called only for some texts, and React
  // needs the same hooks in each render. A text of spaces alone trims to '' and can't be sent.
  const canSubmit = useCanChange(taskId) && text.trim() !== ''
  // Without `preventDefault` the browser would submit the form itself and load a page. The check
  // of `canSubmit` is repeated here, so sending doesn't depend on the button's state alone.
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    // What was refused stays in the field, and the panel says why.
    if (canSubmit) onSubmit(text.trim()).catch(() => undefined)
  }
  return (
    <form className="deliver-line" onSubmit={submit}>
      <FormField label={label}>
        <Input
          variant={isCode ? 'mono' : undefined}
          placeholder={placeholder}
          value={text}
          onChange={onChange}
        />
      </FormField>
      {isCommit ? (
        <CommitButton taskId={taskId} disabled={!canSubmit}>
          {action}
        </CommitButton>
      ) : (
        <Button type="submit" disabled={!canSubmit}>
          {action}
        </Button>
      )}
    </form>
  )
}
