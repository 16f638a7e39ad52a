/*
 * Draws the repositories of one connected account as a list of buttons, narrowed by the words of a
 * search. The pages come from `useGitHubRepositories`, which is told only whether there is a
 * query; the filtering happens here, over what has been loaded so far. Below the list stands what
 * fits the moment: a spinner while more may come, a note that nothing was found, a failure with a
 * way to try again, or a button for the next page. A click hands the repository to `onChoose` and
 * changes nothing here.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button, Callout, Icon, Spinner } from '../../../../ui'
import type { GitHubRepository } from '../../../api/coding/records/projects'
import { normalizeRepositoryUrl } from './resource-identity'
import { useGitHubRepositories } from './use-github-repositories'
import './resources.css'

interface GitHubRepositoryResultsProps {
  readonly connectionName: string
  readonly query: string
  /** Addresses of those that the project has, as `normalizeRepositoryUrl` writes them. */
  readonly existing: ReadonlySet<string>
  readonly onChoose: (repository: GitHubRepository) => void
  readonly onOpenConnectors?: () => void
}

/** The repositories of an account that the search leaves. Draw it anew for each account. */
export function GitHubRepositoryResults(props: GitHubRepositoryResultsProps) {
  const { connectionName, existing, onChoose, onOpenConnectors } = props
  const t = useTexts('code')
  // Lower case here and in the filter makes the match blind to case: ` Atlas ` finds
  // `example/atlas-web`. A query of nothing but blanks counts as no search.
  const query = props.query.trim().toLowerCase()
  const { items, loading, error, hasMore, loadMore, retry } = useGitHubRepositories(
    connectionName,
    query !== '',
  )
  const shown = items.filter(({ full_name: name }) => name.toLowerCase().includes(query))
  // During a search the hook pauses between two pages with `loading` false. Counting `hasMore` as
  // busy keeps the spinner up through that gap, so that "no matches" appears only after the last
  // page. An error ends it, since reading on stops there.
  const isBusy = loading || (query !== '' && hasMore && !error)
  return (
    <section
      className="repository-results"
      aria-busy={isBusy}
      aria-label={t('repositoryPicker.resultsAriaLabel')}
    >
      {shown.map((repository) => {
        // Both sides have to be in the same normalized form, or a repository saved with its ssh
        // address would be offered once more.
        const isThere = existing.has(normalizeRepositoryUrl(repository.clone_url))
        return (
          <button
            key={repository.clone_url}
            type="button"
            disabled={isThere}
            onClick={() => onChoose(repository)}
          >
            <Icon of="code" size={14} />
            <span className="cut" title={repository.full_name}>
              {repository.full_name}
            </span>
            <small>
              {t(`repositoryPicker.${repository.private ? 'private' : 'public'}`)}
              {repository.archived && t('repositoryPicker.archivedSuffix')}
            </small>
            <span className="repository-add">
              {t(`repositoryPicker.${isThere ? 'added' : 'add'}`)}
            </span>
          </button>
        )
      })}
      {isBusy && (
        <output className="repository-note">
          <Spinner />
          {t(`repositoryPicker.${shown.length > 0 ? 'searchingMore' : 'loading'}`)}
        </output>
      )}
      {!isBusy && !error && shown.length === 0 && (
        <p className="repository-note">
          {t(`repositoryPicker.${query ? 'noMatches' : 'noRepositories'}`)}
        </p>
      )}
      {error && (
        <Callout
          variant="danger"
          actions={
            <>
              <Button size="xs" onClick={retry}>
                {t('repositoryPicker.tryAgain')}
              </Button>
              {onOpenConnectors && (
                <Button size="xs" onClick={onOpenConnectors}>
                  {t('repositoryPicker.manageConnection')}
                </Button>
              )}
            </>
          }
        >
          {error}
        </Callout>
      )}
      {!query && hasMore && !loading && !error && (
        <Button variant="subtle" size="xs" onClick={loadMore}>
          {t('repositoryPicker.loadMore')}
        </Button>
      )}
    </section>
  )
}
