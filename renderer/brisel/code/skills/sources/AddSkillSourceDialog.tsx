/*
 * Asks for a repository, an optional name and a branch, and adds them to the library as a source.
 * The repository can be typed or picked as a folder through the host. The submit button and the
 * Enter key both end in the same add function. It closes the dialog with true on success;
 * cancelling closes it without a value, and a failure leaves it open with the error.
 */
import { type KeyboardEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { readable } from '../../../../lib/message-of'
import { takeSendKey } from '../../../../lib/page/send-key'
import { useAct } from '../../../../lib/use-act'
import { host } from '../../../../platform/host'
import { Button, FormField, Icon, Input } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import { FormDialog } from '../../../components/common/FormDialog'
import type { DialogProps } from '../../../state/dialogs'
import '../code-skills.css'

/**
 * Fills the branch field at first, and steps in again when the field is left blank.
 */
const USUAL_BRANCH = 'main'
const EXAMPLE = 'https://github.com/example/standards.git'

/** Takes a repository into the library. It is closed with whether one came. */
export function AddSkillSourceDialog({ open, onClose }: DialogProps<boolean>) {
  const t = useTexts('code')
  const [repository, setRepository] = useState('')
  const [name, setName] = useState('')
  const [branch, setBranch] = useState(USUAL_BRANCH)
  const { isBusy, error, setError, run } = useAct()
  // There are three outcomes: a chosen folder replaces the repository and clears the error, a
  // cancelled choice changes nothing, and a failure shows its reason or a general text.
  const choose = async () => {
    const answer = await host.pickCodeFolder()
    if (answer.ok) {
      setRepository(answer.path)
      setError('')
    } else if (!('cancelled' in answer)) {
      setError(readable(answer.reason, t('skills.addSource.folderFailed')))
    }
  }
  const add = async () => {
    // A blank name is left out altogether, because spreading an empty string adds no key. A blank
    // name and branch with "/srv/standards" give just that repository and the branch "main".
    const source = {
      ...(name.trim() && { name: name.trim() }),
      repository: repository.trim(),
      branch: branch.trim() || USUAL_BRANCH,
    }
    // The result of run is falsy after a failure, so the dialog closes only when the source was
    // added.
    if (await run(() => codingApi.addSkillSource(source), t('skills.addSource.addFailed'))) {
      onClose(true)
    }
  }
  const canAdd = repository.trim() !== ''
  // Shared by all three fields. The key is offered to takeSendKey before canAdd is looked at, so
  // it is handled the same way with an empty repository, just without adding.
  const addByKey = (event: KeyboardEvent) => {
    if (takeSendKey(event) && canAdd) void add()
  }
  return (
    <FormDialog
      open={open}
      size="sm"
      title={t('skills.addSource.title')}
      subtitle={t('skills.addSource.subtitle')}
      isBusy={isBusy}
      error={error}
      cancelLabel={t('skills.cancel')}
      onClose={() => onClose()}
      submitLabel={t(isBusy ? 'skills.addSource.adding' : 'skills.addSource.add')}
      canSubmit={canAdd}
      onSubmit={add}
    >
      <FormField label={t('skills.addSource.repositoryLabel')} htmlFor="skill-repository">
        <div className="skill-repository">
          <Input
            id="skill-repository"
            // It is what the dialog asks for.
            // oxlint-disable-next-line jsx-a11y/no-autofocus
            autoFocus
            spellCheck={false}
            placeholder={EXAMPLE}
            value={repository}
            onChange={setRepository}
            onKeyDown={addByKey}
          />
          <Button onClick={() => void choose()}>
            <Icon of="folder" size={14} />
            {t('skills.addSource.choose')}
          </Button>
        </div>
      </FormField>
      <div className="skill-source-name">
        <FormField label={t('skills.addSource.nameLabel')} optional>
          <Input
            placeholder={t('skills.addSource.namePlaceholder')}
            value={name}
            onChange={setName}
            onKeyDown={addByKey}
          />
        </FormField>
        <FormField label={t('skills.addSource.branchLabel')}>
          <Input
            spellCheck={false}
            placeholder={USUAL_BRANCH}
            value={branch}
            onChange={setBranch}
            onKeyDown={addByKey}
          />
        </FormField>
      </div>
    </FormDialog>
  )
}
