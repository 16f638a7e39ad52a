/*
 * Lays out the form for an organisation's branding, with a bar below it that tells the state of
 * the draft and saves or cancels it. The rows here read single fields through useDraftedLook and
 * hand changes to editBranding, so they hold no state of their own. The bar watches the same draft
 * for unsaved changes and for the progress of a save. As the draft lives outside these components,
 * it outlasts the editor being closed.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { GUIDELINES_MAX_LENGTH } from '../../../../lib/look/org-branding'
import { Button, Icon, Input, Spinner, Textarea } from '../../../../ui'
import { focusSoon } from '../layout/focus-soon'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsRow, SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'
import {
  cancelBranding,
  editBranding,
  isBrandingDirty,
  openBranding,
  saveBranding,
  useBranding,
  useDraftedLook,
} from './branding-draft'
import { LogoRow, SidebarTitleRow } from './IdentityRows'
import { OrgCustomLookRows, OrgStyleRow, OrgThemeRow } from './OrgStyleRows'
import '../layout/layout.css'
import './branding.css'

/** How an organisation's admin sets the look that its members start from, or are held to. */
export function BrandingEditor() {
  const t = useTexts('settings')
  // Passed as the effect itself, so it runs on mount, and a function returned by it would be
  // called on unmount.
  useEffect(openBranding, [])
  return (
    <SettingsSaveFooter footer={<BrandingBar />}>
      <SettingsSectionCard title={t('branding.title')} description={t('branding.description')}>
        <SidebarTitleRow />
        <LogoRow />
        <OrgThemeRow />
        <OrgStyleRow />
        <OrgCustomLookRows />
        <GreetingRow />
        <MembersRow />
        <GuidelinesRow />
      </SettingsSectionCard>
    </SettingsSaveFooter>
  )
}

/**
 * A greeting that isn't set shows as an empty string, which keeps the input controlled from the
 * first render on.
 */
function GreetingRow() {
  const t = useTexts('settings')
  return (
    <SettingsRow title={t('branding.greeting.title')} subtitle={t('branding.greeting.subtitle')}>
      <Input
        aria-label={t('branding.greeting.ariaLabel')}
        maxLength={200}
        value={useDraftedLook('greeting') ?? ''}
        onChange={(greeting) => editBranding({ greeting })}
      />
    </SettingsRow>
  )
}

function MembersRow() {
  const t = useTexts('settings')
  return (
    <SwitchRow
      title={t('branding.membersChoose.title')}
      subtitle={t('branding.membersChoose.subtitle')}
      checked={useDraftedLook('membersCanChoose')}
      onChange={(membersCanChoose) => editBranding({ membersCanChoose })}
    />
  )
}

function GuidelinesRow() {
  const t = useTexts('settings')
  // The fallback serves the counter as well, which reads the length of this text.
  const guidelines = useDraftedLook('guidelines') ?? ''
  return (
    <SettingsRow
      title={t('branding.guidelines.title')}
      subtitle={t('branding.guidelines.subtitle')}
    >
      <Textarea
        aria-label={t('branding.guidelines.title')}
        rows={6}
        maxLength={GUIDELINES_MAX_LENGTH}
        placeholder={t('branding.guidelines.placeholder')}
        value={guidelines}
        onChange={(text) => editBranding({ guidelines: text })}
      />
      <span className="setting-note num">
        {guidelines.length}/{GUIDELINES_MAX_LENGTH}
      </span>
    </SettingsRow>
  )
}

/**
 * Takes its looks from two separate facts: whether the draft differs from what is saved, and how
 * the last save went. They can overlap, for example when somebody types on during a save: the
 * draft is then dirty while the state is 'saving'.
 */
function BrandingBar() {
  const t = useTexts('settings')
  const { isDirty, state } = useBranding((branding) => ({
    isDirty: isBrandingDirty(branding),
    state: branding.save,
  }))
  const isSaving = state === 'saving'
  // A failed save is stored as an object with its message, the other states as plain strings.
  const error = typeof state === 'object' ? state.error : ''
  // The order decides which fact wins. After a failed save the draft is still dirty, so the error
  // has to come before the words for unsaved changes, which would hide it. In the same way a
  // running save comes before them. 'saved' is told only while nothing new has been edited: one
  // more letter after a save brings back the unsaved words.
  const words = () => {
    if (error) return error
    if (isSaving) return t('branding.footer.saving')
    if (isDirty) return t('branding.footer.unsaved')
    return t(state === 'saved' ? 'branding.footer.saved' : 'branding.footer.clean')
  }
  return (
    <section
      className="branding-bar"
      aria-label={isDirty ? t('branding.footer.ariaLabel') : undefined}
    >
      <output className="save-status" aria-atomic="true" data-failed={error ? '' : undefined}>
        {isSaving && <Spinner />}
        {!isDirty && state === 'saved' && <Icon of="check" size={14} />}
        {words()}
      </output>
      {isDirty && (
        <Button
          disabled={isSaving}
          onClick={() => {
            // Cancelling makes the draft match what is saved, so this button disappears with the
            // focus on it. The focus goes on to the save button, which can take it although it is
            // disabled by then, thanks to focusableWhenDisabled.
            cancelBranding()
            focusSoon(() => document.querySelector('.branding-bar > .save-button'))
          }}
        >
          {t('branding.footer.cancel')}
        </Button>
      )}
      <Button
        variant={isDirty ? 'primary' : 'default'}
        className="save-button"
        focusableWhenDisabled
        disabled={!isDirty || isSaving}
        onClick={() => void saveBranding()}
      >
        {t('branding.footer.save')}
      </Button>
    </section>
  )
}
