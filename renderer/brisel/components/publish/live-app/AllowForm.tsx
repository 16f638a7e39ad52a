import { useEffect, useId, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import {
  Button,
  Callout,
  FormField,
  Input,
  ModalBody,
  ModalFooter,
  Radio,
  RadioGroup,
} from '../../../../ui'
import { EVERYONE_RECIPIENT, liveAppShareWho } from '../../../lib/artifacts/live-apps'
import { isValidEmail } from '../../../lib/sharing/emails'
import type { AppShares } from './use-app-shares'
import './live-app.css'
import '../publish.css'

type Audience = 'one' | 'everyone'

interface AllowFormProps {
  readonly shares: AppShares
  readonly onCancel: () => void
}

export function AllowForm({ shares, onCancel }: AllowFormProps) {
  const t = useTexts('artifacts')
  const p = useTexts('projects')
  const formId = useId()
  const [audience, setAudience] = useState<Audience>('one')
  const [email, setEmail] = useState('')
  const { isLocked, isAllowing, error, isUnread, clearError } = shares
  const canAllow = !isLocked && (audience === 'everyone' || isValidEmail(email))
  return (
    <>
      <ModalBody>
        <form
          id={formId}
          noValidate
          className="live-app-form"
          onSubmit={(event) => {
            event.preventDefault()
            if (!canAllow) return
            void shares.allow(audience === 'everyone' ? EVERYONE_RECIPIENT : email.trim())
          }}
        >
          <RadioGroup
            className="live-app-audience"
            aria-label={t('liveAppShare.whoCanDuplicate')}
            value={audience}
            disabled={isLocked}
            onValueChange={(next) => {
              setAudience(next === 'everyone' ? 'everyone' : 'one')
              clearError()
            }}
          >
            <Radio value="one" variant="card" size="sm">
              {t('liveAppShare.oneColleague')}
            </Radio>
            <Radio value="everyone" variant="card" size="sm">
              {p('messages.liveAppSharing.everyoneLabel')}
            </Radio>
          </RadioGroup>
          {audience === 'one' && (
            <FormField label={t('liveAppShare.colleagueEmail')}>
              <Input
                type="email"
                value={email}
                disabled={isLocked}
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog asks for little else
                autoFocus
                placeholder="name@example.com"
                onChange={(next) => {
                  setEmail(next)
                  clearError()
                }}
              />
            </FormField>
          )}
          {error && <Callout variant="danger">{error}</Callout>}
          {isUnread && <p className="share-second">{t('liveAppShare.loadSharesFailed')}</p>}
          <AllowedList shares={shares} />
          <p className="share-second">
            {`${t(`liveAppShare.audienceNote.${audience}`)} ${t('liveAppShare.copyNote')}`}
          </p>
        </form>
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={isLocked} onClick={onCancel}>
            {t('common.cancel')}
          </Button>
        }
      >
        <Button
          type="submit"
          form={formId}
          variant="primary"
          busy={isAllowing}
          disabled={!canAllow && !isAllowing}
        >
          {t(isAllowing ? 'liveAppShare.allowing' : 'liveAppShare.allow')}
        </Button>
      </ModalFooter>
    </>
  )
}

/** Those who may duplicate it already. */
function AllowedList({
  shares: { shares, stopping, isLocked, stop },
}: Pick<AllowFormProps, 'shares'>) {
  const t = useTexts('artifacts')
  const list = useRef<HTMLElement>(null)
  /** Who has the focus after a stop: the same row if it is still there, or the one beside it. */
  const goesOn = useRef<readonly string[]>([])
  useEffect(() => {
    if (isLocked || goesOn.current.length === 0) return
    const form = list.current?.closest('form')
    const places = [
      ...goesOn.current.map((id) => `[data-share="${CSS.escape(id)}"]`),
      'input[type="email"]',
      '[data-checked]',
    ]
    goesOn.current = []
    const found = places.map((place) => form?.querySelector<HTMLElement>(place))
    found.find(Boolean)?.focus()
  }, [isLocked])
  const label = t('liveAppShare.whoCanDuplicate')
  return (
    <section ref={list} aria-label={label} hidden={shares.length === 0}>
      <h3 className="field-label">{label}</h3>
      <ul className="share-versions">
        {shares.map((share, at) => {
          const who = liveAppShareWho(share)
          const neighbour = shares[at + 1] ?? shares[at - 1]
          return (
            <li key={share.shareId}>
              <span className="grow cut">{who}</span>
              <Button
                size="xs"
                variant="subtle"
                disabled={isLocked}
                data-share={share.shareId}
                aria-label={t('liveAppShare.stopAriaLabel', { who })}
                onClick={() => {
                  goesOn.current = [share, ...(neighbour ? [neighbour] : [])].map(
                    ({ shareId }) => shareId,
                  )
                  void stop(share)
                }}
              >
                {t(stopping === share.shareId ? 'liveAppShare.stopping' : 'liveAppShare.stop')}
              </Button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
