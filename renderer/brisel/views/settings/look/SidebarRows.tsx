import { useState } from 'react'
import { textOf } from '../../../../../shared/json'
import { brandProductName } from '../../../../lib/product-name'
import { useTexts } from '../../../../lib/i18n'
import { STOCK_WORDMARK } from '../../../../../shared/product-name'
import { host } from '../../../../platform/host'
import { Button } from '../../../../ui'
import { autoSaveSetting } from '../draft/auto-save'
import { useSetting } from '../draft/settings-draft'
import { useLatest } from '../draft/use-latest'
import { AutoSaveBadge } from '../layout/AutoSaveBadge'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { SettingsTextField } from '../layout/SettingsTextField'
import { OptionalColour } from './custom-look'
import {
  FAVICON_TYPES,
  FileButton,
  readFaviconFile,
  readLogoFile,
  type ReadFile,
} from './image-files'
import '../layout/layout.css'
import './look.css'

const TYPED_MS = 600
const PICKED_MS = 400
const STANDARD_COLOUR = '#e8e8ec'

/** How a person marks their own sidebar, and a hosted page's tab. */
export function SidebarRows() {
  return (
    <>
      <TitleRow />
      <TitleColourRow />
      <LogoRow />
      {host.isWeb && <FaviconRow />}
    </>
  )
}

function TitleRow() {
  const t = useTexts('settings')
  const product = brandProductName(STOCK_WORDMARK)
  return (
    <SettingsRow
      title={t('appearance.sidebarTitle.title')}
      subtitle={t('appearance.sidebarTitle.subtitle', { product })}
    >
      <SettingsTextField
        aria-label={t('appearance.sidebarTitle.ariaLabel')}
        title={t('appearance.sidebarTitle.hint', { product })}
        placeholder={product}
        value={useSetting('navTitle')}
        onChange={(text) => autoSaveSetting('navTitle', text, { debounceMs: TYPED_MS })}
      />
      <AutoSaveBadge settingKey="navTitle" />
    </SettingsRow>
  )
}

function TitleColourRow() {
  const t = useTexts('settings')
  const colour = textOf(useSetting('navTitleColor'))
  return (
    <SettingsRow
      beside
      title={t('appearance.sidebarTitleColor.title')}
      subtitle={t('appearance.sidebarTitleColor.subtitle')}
    >
      <OptionalColour
        label={t('appearance.sidebarTitleColor.ariaLabel')}
        tick={t('appearance.sidebarTitleColor.follow')}
        tickLabel={t('appearance.sidebarTitleColor.followAriaLabel')}
        value={colour || STANDARD_COLOUR}
        isTicked={colour === ''}
        onTick={(follows) => autoSaveSetting('navTitleColor', follows ? '' : STANDARD_COLOUR)}
        onChange={(next) => autoSaveSetting('navTitleColor', next, { debounceMs: PICKED_MS })}
      />
      <AutoSaveBadge settingKey="navTitleColor" />
    </SettingsRow>
  )
}

const LOGO_TYPES = 'image/png,image/jpeg,image/svg+xml,image/webp'

function LogoRow() {
  const t = useTexts('settings')
  const logo = textOf(useSetting('navLogo'))
  return (
    <SettingsRow
      title={t('appearance.sidebarLogo.title')}
      subtitle={t('appearance.sidebarLogo.subtitle')}
    >
      <ImageSetting
        name="navLogo"
        value={logo}
        alt=""
        accept={LOGO_TYPES}
        read={readLogoFile}
        texts={{
          pick: t(logo ? 'appearance.sidebarLogo.change' : 'appearance.sidebarLogo.upload'),
          remove: t('appearance.sidebarLogo.remove'),
        }}
      />
    </SettingsRow>
  )
}

function FaviconRow() {
  const t = useTexts('settings')
  const icon = textOf(useSetting('favicon'))
  return (
    <SettingsRow title={t('appearance.favicon.title')} subtitle={t('appearance.favicon.subtitle')}>
      <ImageSetting
        name="favicon"
        value={icon}
        alt={t('appearance.favicon.previewAlt')}
        accept={[...FAVICON_TYPES, '.ico'].join()}
        read={readFaviconFile}
        texts={{
          pick: t(icon ? 'appearance.favicon.change' : 'appearance.favicon.upload'),
          remove: t('appearance.favicon.remove'),
          removeLabel: t('appearance.favicon.removeAriaLabel'),
          fileLabel: t('appearance.favicon.fileAriaLabel'),
        }}
      />
    </SettingsRow>
  )
}

interface ImageSettingProps {
  readonly name: 'navLogo' | 'favicon'
  /** The picture itself, as a data address. */
  readonly value: string
  readonly alt: string
  readonly accept: string
  readonly read: ReadFile
  readonly texts: {
    readonly pick: string
    readonly remove: string
    readonly removeLabel?: string
    readonly fileLabel?: string
  }
}

function ImageSetting({ name, value, alt, accept, read, texts }: ImageSettingProps) {
  const [error, setError] = useState('')
  const latest = useLatest()
  const choose = async (file: File) => {
    const isLatest = latest()
    setError('')
    const answer = await read(file)
    // Of two files that were chosen in a row, the second one counts.
    if (!isLatest()) return
    if ('error' in answer) setError(answer.error)
    else autoSaveSetting(name, answer.dataUrl)
  }
  const remove = () => {
    latest()
    setError('')
    autoSaveSetting(name, '')
  }
  return (
    <>
      <div className="image-setting">
        {value && <img src={value} alt={alt} width={32} height={32} />}
        <FileButton accept={accept} label={texts.fileLabel ?? texts.pick} onChoose={choose}>
          {texts.pick}
        </FileButton>
        {value && (
          <Button size="sm" variant="subtle" aria-label={texts.removeLabel} onClick={remove}>
            {texts.remove}
          </Button>
        )}
      </div>
      <AutoSaveBadge settingKey={name} />
      {error && (
        <p className="setting-note" data-tone="danger" role="alert">
          {error}
        </p>
      )}
    </>
  )
}
