/*
 * Offers the branches of one repository in a searchable list and reports the one picked. The
 * chosen branch and the known branches belong to the parent: they come in as props and go back
 * through callbacks, while open state, loading and error are kept here. A repository without a
 * checkout has its branches loaded on opening, and they show up once the parent passes them back
 * in.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useAct } from '../../../../lib/use-act'
import { Combobox, Icon } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import './drawer.css'

interface BranchSelectProps {
  readonly projectId: string
  readonly resourceId: string
  /** Of the repository. */
  readonly name: string
  readonly value: string
  /** Those that are known so far. */
  readonly branches: readonly string[]
  /** One without a checkout here is asked for its branches when somebody looks. */
  readonly hasCheckout: boolean
  readonly disabled: boolean
  readonly onChange: (branch: string) => void
  readonly onBranchesLoaded: (branches: readonly string[]) => void
}

/** The branch that a task starts from in one repository. */
export function BranchSelect(props: BranchSelectProps) {
  const { projectId, resourceId, name, value, branches, hasCheckout, disabled } = props
  const t = useTexts('code')
  const [isOpen, setIsOpen] = useState(false)
  const { isBusy, error, run } = useAct()
  const icon = <Icon of="branch" size={12} />
  // The current value comes first, so it is listed even before any branches are known. With value
  // "main" and branches "main", "origin/HEAD" and "dev", the names are main and dev.
  const names = [...new Set([value, ...branches])].filter(
    (branch) => branch !== '' && !branch.endsWith('/HEAD'),
  )
  const read = async () =>
    props.onBranchesLoaded(await codingApi.repositoryBranches(projectId, resourceId))
  return (
    <div className="branch-select">
      <Combobox
        size="sm"
        width="100%"
        ariaLabel={t('branchSelect.ariaLabel', { name })}
        menuLabel={t('branchSelect.menuLabel')}
        placeholder={t('branchSelect.placeholder')}
        searchPlaceholder={t('branchSelect.searchPlaceholder')}
        searchAriaLabel={t('branchSelect.searchPlaceholder')}
        leading={icon}
        disabled={disabled}
        loading={isBusy}
        open={isOpen}
        onOpenChange={(next) => {
          setIsOpen(next)
          // Without a checkout, each opening asks again unless a request is still running, so
          // opening the list once more also serves as a retry.
          if (next && !hasCheckout && !isBusy) void run(read, t('branchSelect.loadFailed'))
        }}
        value={value}
        groups={[
          {
            key: 'branches',
            items: names.map((branch) => ({ value: branch, label: branch, icon })),
          },
        ]}
        onValueChange={(next) => {
          // An empty choice is ignored: the list can replace a branch but not unset it.
          if (next) props.onChange(next)
        }}
      />
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
    </div>
  )
}
