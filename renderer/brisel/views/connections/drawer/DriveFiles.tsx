import { useEffect, useRef, useState } from 'react'
import { normalizeExternalBrowserUrl } from '../../../../../shared/external-url'
import { parseJson, recordsOf, textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { messageOf, readable } from '../../../../lib/message-of'
import { openAddress } from '../../../../lib/open-address'
import { host } from '../../../../platform/host'
import { Button, Callout, Icon, type IconName, Spinner } from '../../../../ui'
import type { SavedConnection } from '../../../api/connections/connectors'
import { DrawerPart } from './parts'
import './drawer.css'

interface Granted {
  readonly id: string
  readonly name: string
  readonly url: string
  readonly mimeType: string
}

type Failures = readonly { readonly name: string; readonly reason: string }[]

interface Picking {
  readonly isWaiting: boolean
  /** Why nothing came of the last try. */
  readonly error: string
  /** All that the account has granted. Null until something was picked. */
  readonly files: readonly Granted[] | null
  /** Picked, and not granted all the same. */
  readonly failed: Failures
}

const grantedFiles = (value: unknown): readonly Granted[] =>
  recordsOf(value).map(({ id, name, url, mimeType }) => ({
    id: textOf(id),
    name: textOf(name),
    url: textOf(url),
    mimeType: textOf(mimeType),
  }))

function storedFiles({ fields }: SavedConnection): Picking['files'] {
  const stored = parseJson(textOf(fields?.['_picked_files']))
  return Array.isArray(stored) ? grantedFiles(stored) : null
}

/** The files that the person let the agent read, which they choose in their browser. */
function usePicking(connection: SavedConnection) {
  const t = useTexts('library')
  const [picking, setPicking] = useState<Picking>(() => ({
    isWaiting: false,
    error: '',
    files: storedFiles(connection),
    failed: [],
  }))
  const change = (changes: Partial<Picking>) => setPicking((now) => ({ ...now, ...changes }))
  /** An answer that comes after the person gave up says nothing any more. */
  const latest = useRef(0)
  useEffect(
    () => () => {
      latest.current += 1
    },
    [],
  )
  const { engine, name, fields } = connection

  async function pickDriveFilesForConnection(): Promise<void> {
    const account = textOf(fields?.['account_email'])
    if (!account) return change({ error: t('connections.drive.noAccountEmail') })
    latest.current += 1
    const mine = latest.current
    change({ isWaiting: true, error: '' })
    const outcome = await host.pickDriveFiles(engine, name, account).then(
      (answer): Partial<Picking> =>
        answer.ok
          ? { files: grantedFiles(answer.files), failed: answer.failed ?? [] }
          : { error: readable(answer.reason, t('connections.drive.pickerFailed')) },
      (error: unknown) => ({ error: messageOf(error) }),
    )
    if (mine === latest.current) change({ isWaiting: false, ...outcome })
  }

  const cancel = () => {
    latest.current += 1
    void host.cancelDrivePicker()
    change({ isWaiting: false })
  }
  return { picking, pick: pickDriveFilesForConnection, cancel }
}

const ICONS: readonly (readonly [fits: RegExp, icon: IconName])[] = [
  [/folder/, 'folder'],
  [/sheet|csv|excel/, 'table'],
  [/^image\//, 'image'],
]

export function DriveFiles({ connection }: { readonly connection: SavedConnection }) {
  const t = useTexts('library')
  const { picking, pick, cancel } = usePicking(connection)
  const { isWaiting, error, files, failed } = picking
  return (
    <DrawerPart title={t('connections.drive.title')} intro={t('connections.drive.intro')}>
      {isWaiting ? (
        <div className="drive-waiting">
          <Spinner />
          <p className="connection-note">{t('connections.drive.waiting')}</p>
          <Button size="sm" onClick={cancel}>
            {t('skillModal.cancel')}
          </Button>
        </div>
      ) : (
        <Button size="sm" onClick={() => void pick()}>
          {t('connections.drive.select')}
        </Button>
      )}
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
      {files && <Files {...{ files, failed }} />}
    </DrawerPart>
  )
}

interface FilesProps {
  readonly files: readonly Granted[]
  readonly failed: Failures
}

function Files({ files, failed }: FilesProps) {
  const t = useTexts('library')
  return (
    <>
      {failed.length > 0 && (
        <Callout variant="danger">
          {t('connections.drive.failed', { count: failed.length })}
          <ul>
            {failed.map(({ name, reason }) => (
              <li key={name}>
                {name} ({reason})
              </li>
            ))}
          </ul>
        </Callout>
      )}
      <p className="connection-note">
        {files.length > 0
          ? t('connections.drive.granted', { count: files.length })
          : t('connections.drive.noFiles')}
      </p>
      <ul className="drive-files">
        {files.map(({ id, name, url, mimeType }) => {
          const address = normalizeExternalBrowserUrl(url)
          const icon = ICONS.find(([fits]) => fits.test(mimeType))?.[1] ?? 'doc'
          return (
            <li key={id}>
              <Icon of={icon} size={16} />
              {address ? (
                <button
                  type="button"
                  className="cut"
                  title={name}
                  onClick={() => openAddress(address)}
                >
                  {name}
                </button>
              ) : (
                <span className="cut">{name}</span>
              )}
            </li>
          )
        })}
      </ul>
    </>
  )
}
