/*
 * Lays out one section for each work provider and hands it the accounts and projects that concern
 * it. Accounts and the place to return to come from shared stores, so the page follows them
 * without being told. When a return place is set, a bar on top leads back to it, and its project
 * is passed on to the sections.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon } from '../../../ui'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { savedConnections } from '../../state/data/connections'
import { useKnownProjects } from '../data/use-code-projects'
import { WORK_PROVIDERS } from '../links/work-links'
import { connectorsReturn, goBack } from '../places/connectors-return'
import { projectDialog } from '../places/project-dialog'
import { ProviderSection } from './ProviderSection'
import './connectors.css'

/** The accounts by which coding tasks reach issues, repositories and pull requests. */
export function CodeConnectorsView() {
  const t = useTexts('code')
  // Has no value until the connections are known; the sections then get null, which they tell
  // apart from an empty list.
  const connections = useStore(savedConnections)
  const { projects } = useKnownProjects()
  const back = useStore(connectorsReturn)
  // Stays undefined when there is no way back, when it names no project, or when that project is
  // not among the known ones. The bar then speaks of a task, and the sections get null as their
  // project.
  const project = projects.find(({ id }) => id === back?.projectId)
  return (
    <CollectionPage name="code-connectors">
      <CollectionHeader title={t('connectors.title')} subtitle={t('connectors.subtitle')} />
      {back && <WayBack projectName={project?.name} />}
      {WORK_PROVIDERS.map((provider) => (
        <ProviderSection
          key={provider}
          provider={provider}
          accounts={connections?.filter(({ engine }) => engine === provider) ?? null}
          projects={projects}
          projectId={project?.id ?? null}
        />
      ))}
    </CollectionPage>
  )
}

/** For those who came here in the middle of something. */
function WayBack({ projectName }: { readonly projectName: string | undefined }) {
  const t = useTexts('code')
  // The button goes by whether the project dialog is open, not by whether a project name was
  // found.
  const isInSettings = useStore(projectDialog) !== null
  return (
    <div className="connectors-return">
      <p className="grow">
        {projectName === undefined ? (
          t('connectors.returnTask')
        ) : (
          <>
            {t('connectors.returnProject.before')} <b>{projectName}</b>
            {t('connectors.returnProject.after')}
          </>
        )}
      </p>
      <Button size="sm" onClick={goBack}>
        <Icon of="arrowLeft" size={14} />
        {t(isInSettings ? 'projectConnections.backToSettings' : 'projectConnections.backToTask')}
      </Button>
    </div>
  )
}
