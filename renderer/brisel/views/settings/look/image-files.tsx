import type { ReactNode } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import { Button } from '../../../../ui'
import { useFileChooser } from '../../../components/common/use-file-chooser'

/** A picture as a data address, or why it cannot be taken. */
export type ReadFile = (
  file: File,
) => Promise<{ readonly dataUrl: string } | { readonly error: string }>

const LOGO_MOST_BYTES = 307_200
const FAVICON_BELOW_BYTES = 102_400

export const FAVICON_TYPES = [
  'image/png',
  'image/x-icon',
  'image/vnd.microsoft.icon',
  'image/svg+xml',
  'image/webp',
] as const

/** Some systems know no type for icon files. */
const FAVICON_EXTENSION_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['ico', 'image/x-icon'],
  ['svg', 'image/svg+xml'],
  ['webp', 'image/webp'],
])

const toDataUrl = (file: Blob): Promise<string | null> =>
  new Promise((done) => {
    const reader = new FileReader()
    reader.addEventListener('load', () =>
      done(typeof reader.result === 'string' ? reader.result : null),
    )
    reader.addEventListener('error', () => done(null))
    reader.readAsDataURL(file)
  })

/** Files may call themselves pictures and be none. */
const isPicture = (dataUrl: string): Promise<boolean> =>
  new Promise((done) => {
    const image = new Image()
    image.addEventListener('load', () => done(true))
    image.addEventListener('error', () => done(false))
    image.src = dataUrl
  })

async function read(file: Blob): ReturnType<ReadFile> {
  const dataUrl = await toDataUrl(file)
  if (dataUrl && (await isPicture(dataUrl))) return { dataUrl }
  return { error: sharedTranslator('settings')('appearance.favicon.unreadable') }
}

export const readLogoFile: ReadFile = async (file) =>
  file.size > LOGO_MOST_BYTES
    ? { error: sharedTranslator('settings')('appearance.sidebarLogo.tooLarge') }
    : read(file)

export const readFaviconFile: ReadFile = async (file) => {
  const t = sharedTranslator('settings')
  const extension = file.name.split('.').at(-1)?.toLowerCase() ?? ''
  const type = file.type || (FAVICON_EXTENSION_TYPES.get(extension) ?? '')
  if (!FAVICON_TYPES.some((known) => known === type)) {
    return { error: t('appearance.favicon.wrongType') }
  }
  if (file.size >= FAVICON_BELOW_BYTES) return { error: t('appearance.favicon.tooLarge') }
  return read(file.type ? file : new Blob([file], { type }))
}

interface FileButtonProps {
  readonly accept: string
  readonly label: string
  readonly onChoose: (file: File) => void
  readonly children: ReactNode
}

export function FileButton({ accept, label, onChoose, children }: FileButtonProps) {
  const { chooser, chooseFiles } = useFileChooser(([file]) => file && onChoose(file), {
    accept,
    multiple: false,
    'aria-label': label,
  })
  return (
    <>
      {chooser}
      <Button size="sm" onClick={chooseFiles}>
        {children}
      </Button>
    </>
  )
}
