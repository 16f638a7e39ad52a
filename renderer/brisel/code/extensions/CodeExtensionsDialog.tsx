/*
 * Reads what the agent of one task has and lists it in a modal, with one tab for each kind. The
 * answer goes from codingApi through `keep` into `lastAnswers`, and everything drawn comes from
 * there; useLoad supplies only the error, the loading state and the reload. Which tab is in front
 * is local state, while opening and closing belong to the shared `openPanels`.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import {
  Collapsible,
  IconButton,
  Modal,
  ModalBody,
  ModalHeader,
  ModalSection,
  Spinner,
  Tabs,
  TabsList,
  TabsPanel,
  TabsTab,
} from '../../../ui'
import { codingApi } from '../../api/coding/client'
import type { TaskExtensions } from '../../api/coding/operations/sessions'
import type { CodingSession } from '../../api/coding/records/session'
import { useLoad } from '../../components/common/use-load'
import { createKept } from '../review/kept'
import { closePanel, openPanels } from '../places/open-panels'
import { AgentConfig } from './AgentConfig'
import { ExtensionRow } from './ExtensionRow'
import './extensions.css'

/**
 * Each name is at once a tab value, a key of TaskExtensions and the end of a text key under
 * `extensions.tabs`, so a new one needs all three. Tabs appear in this order.
 */
const TABS = ['skills', 'mcp_servers', 'plugins', 'apps', 'hooks'] as const
/**
 * Takes unknown because neither the panel's `at` nor the value from Tabs is sure to be a tab:
 * 'hooks' stays 'hooks', undefined becomes 'skills'.
 */
const tabNamed = (name: unknown) => TABS.find((tab) => tab === name) ?? 'skills'

/**
 * Has an empty list under each tab name, so counts and `extensions[tab].length` need no check for
 * undefined.
 */
const NOTHING: TaskExtensions = {
  skills: [],
  mcp_servers: [],
  plugins: [],
  apps: [],
  hooks: [],
  errors: [],
}
const lastAnswers = createKept(NOTHING)

const close = (): void => closePanel('extensions')

interface CodeExtensionsDialogProps {
  readonly session: CodingSession
}

/** What the agent of a task has beside its own tools. */
export function CodeExtensionsDialog({ session: { id } }: CodeExtensionsDialogProps) {
  const t = useTexts('code')
  const { over } = useStore(openPanels)
  // The function runs on the first render only: a later change of `over.at` doesn't move a dialog
  // that is already open to another tab.
  const [tab, setTab] = useState(() => tabNamed(over?.at))
  const [extensions, keep] = lastAnswers.useKept(id)
  // The details stay '', so they never cause another read. While one runs, the panel shows the
  // spinner in place of the rows, but the counts and source errors are still drawn from
  // `extensions`.
  const { error, isLoading, reload } = useLoad(id, '', async () =>
    keep(await codingApi.extensions(id)),
  )
  const { errors, config_path: config } = extensions
  return (
    <Modal open onClose={close} size="md">
      <ModalHeader
        title={t('extensions.title')}
        subtitle={t('extensions.subtitle')}
        onClose={close}
      />
      <Tabs
        className="extensions"
        value={tab}
        onValueChange={(next: unknown) => setTab(tabNamed(next))}
      >
        <ModalSection flush>
          <TabsList aria-label={t('extensions.typesAriaLabel')}>
            {TABS.map((one) => (
              <TabsTab key={one} value={one}>
                {t(`extensions.tabs.${one}`)}{' '}
                <span className="extensions-count num">{extensions[one].length}</span>
              </TabsTab>
            ))}
          </TabsList>
          <IconButton
            of="refresh"
            size="sm"
            iconSize={16}
            label={t('extensions.refreshAriaLabel')}
            disabled={isLoading}
            onClick={reload}
          />
        </ModalSection>
        <ModalBody>
          <TabsPanel value={tab} tabIndex={-1}>
            {isLoading ? (
              <p className="extensions-wait">
                <Spinner /> {t('extensions.loading', { tab })}
              </p>
            ) : error ? (
              <p className="extensions-wait" role="alert">
                {messageOf(error, t('extensions.loadFailed'))}
              </p>
            ) : extensions[tab].length === 0 ? (
              <p className="extensions-wait">{t('extensions.empty', { tab })}</p>
            ) : (
              extensions[tab].map((extension) => (
                <ExtensionRow key={extension.id} extension={extension} />
              ))
            )}
          </TabsPanel>
          {errors.length > 0 && (
            <Collapsible
              variant="compact"
              className="extensions-unread"
              title={t('extensions.sourceErrors')}
            >
              <pre className="extensions-errors">{errors.join('\n')}</pre>
            </Collapsible>
          )}
          {config && <AgentConfig path={config} />}
        </ModalBody>
      </Tabs>
    </Modal>
  )
}
