import { useCallback, useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { getCodeControlPlaneOrigin } from '../../../../platform/host'
import {
  Button,
  FormField,
  Icon,
  IconButton,
  Input,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Select,
} from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import { copyTextToClipboard } from '../../../components/common/clipboard'
import {
  COMPUTER_PLATFORMS,
  defaultComputerName,
  isLoopbackOrigin,
  sanitizeComputerName,
  setupCommand,
  type ComputerPlatform,
} from './computer-name'
import '../layout/layout.css'
import './computers.css'

interface ConnectComputerDialogProps {
  readonly open: boolean
  readonly onClose: () => void
}

/** Leads through connecting another computer: one line, run there once. */
export function ConnectComputerDialog({ open, onClose }: ConnectComputerDialogProps) {
  const t = useTexts('settingsTools')
  return (
    <Modal open={open} onClose={onClose} size="sm" width={520} maxHeight="min(600px, 86vh)">
      <ModalHeader
        title={t('connectComputer.title')}
        subtitle={t('connectComputer.subtitle')}
        onClose={onClose}
      />
      <ModalBody>
        <ConnectForm />
      </ModalBody>
      <ModalFooter>
        <Button variant="primary" onClick={onClose}>
          {t('connectComputer.done')}
        </Button>
      </ModalFooter>
    </Modal>
  )
}

interface Code {
  readonly token: string
  /** A clock that sleeps with the computer would take an old code for a fresh one. */
  readonly endsAt: number
}

/** A code is asked for at each opening, and again when somebody wants a new one. */
function useCode(isLocal: boolean) {
  const t = useTexts('settingsTools')
  const [code, setCode] = useState<Code | null>(null)
  const [isCreating, setIsCreating] = useState(!isLocal)
  const [error, setError] = useState('')
  const [now, setNow] = useState(Date.now)
  const createFailed = t('connectComputer.createFailed')
  const request = useCallback(
    () =>
      codingApi.computerRegistrationToken().then(
        ({ registration_token: token, expires_in_seconds: seconds }) => {
          setNow(Date.now())
          setCode({ token, endsAt: Date.now() + seconds * 1000 })
          setIsCreating(false)
        },
        (failure: unknown) => {
          setError(messageOf(failure, createFailed))
          setIsCreating(false)
        },
      ),
    [createFailed],
  )
  useEffect(() => {
    if (!isLocal) void request()
  }, [isLocal, request])
  useEffect(() => {
    if (!code) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [code])
  const secondsLeft = code ? Math.max(0, Math.ceil((code.endsAt - now) / 1000)) : 0
  return {
    token: secondsLeft > 0 ? (code?.token ?? '') : '',
    isExpired: code !== null && secondsLeft === 0,
    secondsLeft,
    isCreating,
    error,
    renew: () => {
      setIsCreating(true)
      setError('')
      void request()
    },
  }
}

function ConnectForm() {
  const t = useTexts('settingsTools')
  const origin = getCodeControlPlaneOrigin()
  const isLocal = isLoopbackOrigin(origin)
  const [platform, setPlatform] = useState<ComputerPlatform>('darwin')
  const [typed, setTyped] = useState('')
  const [copied, setCopied] = useState('')
  const code = useCode(isLocal)
  const standard = defaultComputerName(platform)
  const name = sanitizeComputerName(typed) || sanitizeComputerName(standard)
  const command = setupCommand(origin, code.token, name)
  const shown = () => {
    if (code.isCreating) return t('connectComputer.creatingCode')
    return code.isExpired ? t('connectComputer.codeExpired') : command
  }
  const copy = async () => setCopied((await copyTextToClipboard(command)) ? command : '')
  return (
    <>
      <div className="connect-fields">
        <FormField label={t('connectComputer.computerType')}>
          <Select
            ariaLabel={t('connectComputer.computerType')}
            value={platform}
            options={COMPUTER_PLATFORMS}
            onValueChange={(next) => {
              const known = COMPUTER_PLATFORMS.find(({ value }) => value === next)
              if (known) setPlatform(known.value)
            }}
          />
        </FormField>
        <FormField label={t('connectComputer.name')}>
          <Input placeholder={standard} value={typed} onChange={setTyped} />
        </FormField>
      </div>
      <div className="connect-head">
        <h3>{t('connectComputer.runOnOther')}</h3>
        {command && (
          <span className="num">
            {t('connectComputer.expiresIn', {
              minutes: Math.floor(code.secondsLeft / 60),
              seconds: String(code.secondsLeft % 60).padStart(2, '0'),
            })}
          </span>
        )}
      </div>
      {isLocal ? (
        <output className="setting-note">{t('connectComputer.localOnly')}</output>
      ) : (
        <>
          <p className="setting-note">{t('connectComputer.runOnce')}</p>
          <div className="connect-code">
            <code>{shown()}</code>
            <IconButton
              of="copy"
              size="sm"
              label={t('connectComputer.copyAriaLabel')}
              disabled={command === ''}
              onClick={() => void copy()}
            />
          </div>
          <output className="setting-note">
            {command !== '' && copied === command && t('connectComputer.copied')}
          </output>
          {!code.isCreating && code.secondsLeft === 0 && (
            <Button size="sm" onClick={code.renew}>
              <Icon of="refresh" size={14} />
              {t('connectComputer.newCode')}
            </Button>
          )}
        </>
      )}
      {code.error && (
        <p className="setting-note" data-tone="danger" role="alert">
          {code.error}
        </p>
      )}
    </>
  )
}
