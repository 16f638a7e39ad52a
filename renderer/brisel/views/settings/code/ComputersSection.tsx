import { useEffect, useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { getCodeControlPlaneOrigin, host } from '../../../../platform/host'
import { Badge, Button, Icon, IconButton, Input, type IconName } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodeComputer } from '../../../api/coding/records/computers'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsRow, SettingsSectionCard } from '../layout/SettingsSectionCard'
import { computerSummary, isLoopbackOrigin, lastSeenText } from './computer-name'
import { ConnectComputerDialog } from './ConnectComputerDialog'
import { pollWhileVisible } from './poll-computers'
import '../layout/layout.css'
import './computers.css'

function useComputers() {
  const t = useTexts('settingsTools')
  const [computers, setComputers] = useState<readonly CodeComputer[] | null>(null)
  const [error, setError] = useState('')
  const loadFailed = t('computers.loadFailed')
  useEffect(() => {
    let isShown = true
    const end = pollWhileVisible(async () => {
      try {
        const items = await codingApi.computers()
        if (isShown) {
          setComputers(items)
          setError('')
        }
        return true
      } catch (failure) {
        if (isShown) {
          setComputers((before) => before ?? [])
          setError(messageOf(failure, loadFailed))
        }
        return false
      }
    })
    return () => {
      isShown = false
      end()
    }
  }, [loadFailed])
  /** Whether it was done. */
  const change = async (work: () => Promise<unknown>, fallback: string): Promise<boolean> => {
    try {
      await work()
      setError('')
      return true
    } catch (failure) {
      setError(messageOf(failure, fallback))
      return false
    }
  }
  return {
    computers,
    error,
    rename: (id: string, name: string) =>
      change(async () => {
        const renamed = await codingApi.renameComputer(id, name)
        setComputers((all) => all?.map((one) => (one.id === id ? renamed : one)) ?? null)
      }, t('computers.renameFailed')),
    revoke: (id: string) =>
      change(async () => {
        await codingApi.revokeComputer(id)
        setComputers((all) => all?.filter((one) => one.id !== id) ?? null)
      }, t('computers.revokeFailed')),
  }
}

/** The computers that can run code tasks. */
export function ComputersSection() {
  const t = useTexts('settingsTools')
  const { computers, error, rename, revoke } = useComputers()
  const [editing, setEditing] = useState<string | null>(null)
  const [isConnecting, setIsConnecting] = useState(false)
  const canConnect = !isLoopbackOrigin(getCodeControlPlaneOrigin())
  return (
    <SettingsSaveFooter>
      <SettingsSectionCard title={t('computers.title')}>
        {canConnect && (
          <SettingsRow
            title={t('computers.connectTitle')}
            subtitle={t('computers.connectSubtitle')}
          >
            <Button size="sm" variant="tinted" onClick={() => setIsConnecting(true)}>
              <Icon of="plus" size={14} />
              {t('computers.connectButton')}
            </Button>
          </SettingsRow>
        )}
        {computers === null && (
          <output className="setting-note device-note">{t('computers.finding')}</output>
        )}
        {computers?.length === 0 && !error && (
          <p className="setting-note device-note">{t('computers.empty')}</p>
        )}
        {computers?.map((computer) => {
          const { id } = computer
          return (
            <ComputerRow
              key={id}
              computer={computer}
              isEditing={editing === id}
              onEdit={(isEditing) => setEditing(isEditing ? id : null)}
              onRename={(name) => rename(id, name)}
              onRevoke={() => revoke(id)}
            />
          )
        })}
        {error && (
          <p className="setting-note device-note" data-tone="danger" role="alert">
            {error}
          </p>
        )}
      </SettingsSectionCard>
      {host.offers.account && (
        <SettingsSectionCard title={t('computers.cloudTitle')}>
          <DeviceRow
            icon="cloud"
            title={
              <>
                <span>{t('computers.managedCompute')}</span>
                <Badge size="xs" variant="muted">
                  {t('computers.comingSoon')}
                </Badge>
              </>
            }
            subtitle={t('computers.managedComputeSubtitle')}
          />
        </SettingsSectionCard>
      )}
      {canConnect && (
        <ConnectComputerDialog open={isConnecting} onClose={() => setIsConnecting(false)} />
      )}
    </SettingsSaveFooter>
  )
}

interface DeviceRowProps {
  readonly icon: IconName
  readonly isOnline?: boolean
  readonly title: ReactNode
  readonly subtitle: string
  readonly children?: ReactNode
}

const DeviceRow = ({ icon, isOnline = false, title, subtitle, children }: DeviceRowProps) => (
  <div className="setting device">
    <div className="setting-words">
      <span className="device-mark" data-online={isOnline || undefined}>
        <Icon of={icon} />
      </span>
      <h3>{title}</h3>
      <p className="setting-sub">{subtitle}</p>
    </div>
    {children}
  </div>
)

interface ComputerRowProps {
  readonly computer: CodeComputer
  readonly isEditing: boolean
  readonly onEdit: (isEditing: boolean) => void
  readonly onRename: (name: string) => Promise<boolean>
  readonly onRevoke: () => Promise<boolean>
}

function ComputerRow({ computer, isEditing, onEdit, onRename, onRevoke }: ComputerRowProps) {
  const t = useTexts('settingsTools')
  const { id, name, is_local: isLocal, status, active_run_count: count } = computer
  const isHere = isLocal || id === 'local'
  const facts = [
    computerSummary(computer),
    t(status === 'online' ? 'computers.online' : 'computers.offline'),
    t('computers.lastSeen', { when: lastSeenText(computer.last_seen_at) }),
    count > 0 && t('computers.activeTasks', { count }),
  ]
  return (
    <DeviceRow
      icon="computer"
      isOnline={status === 'online'}
      subtitle={facts.filter(Boolean).join(' · ')}
      title={
        isEditing ? (
          <NameEditor name={name} onDone={() => onEdit(false)} onRename={onRename} />
        ) : (
          <>
            <span>{name}</span>
            <IconButton
              of="edit"
              size="xs"
              label={t('computers.renameAriaLabel', { name })}
              onClick={() => onEdit(true)}
            />
            {isHere && (
              <Badge size="xs" variant="muted">
                {t('computers.thisComputer')}
              </Badge>
            )}
          </>
        )
      }
    >
      {!isHere && <RevokeButton onRevoke={onRevoke} />}
    </DeviceRow>
  )
}

interface NameEditorProps {
  readonly name: string
  readonly onDone: () => void
  readonly onRename: (name: string) => Promise<boolean>
}

function NameEditor({ name, onDone, onRename }: NameEditorProps) {
  const t = useTexts('settingsTools')
  const [text, setText] = useState(name)
  const save = async () => {
    const next = text.trim()
    if (next === '' || next === name || (await onRename(next))) onDone()
  }
  return (
    <form
      className="device-editor"
      onSubmit={(event) => {
        event.preventDefault()
        void save()
      }}
    >
      <Input
        size="sm"
        // Took the place of the button that was pressed.
        // oxlint-disable-next-line jsx-a11y/no-autofocus
        autoFocus
        aria-label={t('computers.nameAriaLabel', { name })}
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          // The dialog stays.
          event.stopPropagation()
          onDone()
        }}
      />
      <Button size="sm" variant="primary" type="submit">
        {t('computers.save')}
      </Button>
      <Button size="sm" variant="subtle" onClick={onDone}>
        {t('computers.cancel')}
      </Button>
    </form>
  )
}

/** Asks in place: the way back stands where the first press was. */
function RevokeButton({ onRevoke }: { readonly onRevoke: () => Promise<boolean> }) {
  const t = useTexts('settingsTools')
  const [isAsking, setIsAsking] = useState(false)
  if (!isAsking) {
    return (
      <Button size="sm" variant="danger" onClick={() => setIsAsking(true)}>
        {t('computers.revoke')}
      </Button>
    )
  }
  return (
    <div className="device-actions">
      <Button size="sm" variant="danger-solid" onClick={() => void onRevoke()}>
        {t('computers.revoke')}
      </Button>
      <Button
        size="sm"
        variant="subtle"
        // oxlint-disable-next-line jsx-a11y/no-autofocus
        autoFocus
        onClick={() => setIsAsking(false)}
      >
        {t('computers.cancel')}
      </Button>
    </div>
  )
}
