import { useEffect, useRef, useState } from 'react'
import { normalizeExternalBrowserUrl } from '../../../../../shared/external-url'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { host } from '../../../../platform/host'
import { Button, Callout, Icon, type IconName, Spinner } from '../../../../ui'
import type { SavedConnection } from '../../../api/connections/connectors'
import { recordsOf, textOf } from '../../../lib/records'
import { DrawerPart } from './parts'

interface Granted {
  readonly id: string
  readonly name: string
  readonly url: string
  readonly mimeType: string
}

type Picking =
  | { readonly kind: 'idle' | 'waiting' }
  | { readonly kind: 'failed'; readonly reason: string }
  | {
      readonly kind: 'done'
      readonly files: readonly Granted[]
      readonly failed: readonly { readonly name: string; readonly reason: string }[]
    }

const grantedFiles = (value: unknown): readonly Granted[] =>
  recordsOf(value).map(({ id, name, url, mimeType }) => ({
    id: textOf(id),
    name: textOf(name),
    url: textOf(url),
    mimeType: textOf(mimeType),
  }))

function storedFiles({ fields }: SavedConnection): Picking {
  const stored = textOf(fields?.['_picked_files'])
  if (!stored) return { kind: 'idle' }
  try {
    return { kind: 'done', files: grantedFiles(JSON.parse(stored)), failed: [] }
  } catch {
    return { kind: 'idle' }
  }
}

/** The files that the person let the agent read, which they choose in their browser. */
function usePicking(connection: SavedConnection) {
  const t = useTexts('library')
  const [picking, setPicking] = useState(() => storedFiles(connection))
  const [before, setBefore] = useState(picking)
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
    if (!account) {
      setPicking({ kind: 'failed', reason: t('connections.drive.noAccountEmail') })
      return
    }
    latest.current += 1
    const mine = latest.current
    setBefore(picking)
    setPicking({ kind: 'waiting' })
    const next = await host.pickDriveFiles(engine, name, account).then(
      (answer): Picking =>
        answer.ok
          ? { kind: 'done', files: grantedFiles(answer.files), failed: answer.failed ?? [] }
          : { kind: 'failed', reason: answer.reason || t('connections.drive.pickerFailed') },
      (error: unknown): Picking => ({ kind: 'failed', reason: messageOf(error) }),
    )
    if (mine === latest.current) setPicking(next)
  }

  const cancel = () => {
    latest.current += 1
    void host.cancelDrivePicker()
    setPicking(before)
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
  return (
    <DrawerPart title={t('connections.drive.title')} intro={t('connections.drive.intro')}>
      {picking.kind === 'waiting' ? (
        <div className="drive-waiting">
          <Spinner />
          <p className="drawer-note">{t('connections.drive.waiting')}</p>
          <Button size="sm" onClick={cancel}>
            {t('skillModal.cancel')}
          </Button>
        </div>
      ) : (
        <Button size="sm" onClick={() => void pick()}>
          {t('connections.drive.select')}
        </Button>
      )}
      {picking.kind === 'failed' && (
        <p className="field-error" role="alert">
          {picking.reason}
        </p>
      )}
      {picking.kind === 'done' && <Files {...picking} />}
    </DrawerPart>
  )
}

function Files({ files, failed }: Extract<Picking, { kind: 'done' }>) {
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
      <p className="drawer-note">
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
                  onClick={() => void host.openExternal(address)}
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
