/*
 * Reads an artifact by its path and keeps the result as one of a few kinds to draw. Text files
 * come back as text, with a note if they were cut; others are mounted and come back as an address.
 * The hook starts a new read when the path or the change counter moves and ignores answers to
 * earlier ones.
 */
import { useEffect, useState } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { mountArtifactPreview, previewArtifact } from '../../../api/artifacts'
import { isImageArtifact, isTextFile } from '../../../lib/artifacts/artifact-kinds'
import { textOf } from '../../../lib/records'
import { csvAsMarkdown, readCsv } from './csv-table'

/** What an artifact looks like, as far as it is known by now. */
export type ArtifactPreview =
  | { readonly kind: 'loading' }
  | { readonly kind: 'page' | 'image'; readonly url: string }
  | {
      readonly kind: 'markdown' | 'plain'
      readonly text: string
      /** Says that there is more than is shown. */
      readonly note: string
    }
  | { readonly kind: 'failed'; readonly reason: string }

async function readText(path: string): Promise<ArtifactPreview> {
  const answer = await previewArtifact(path)
  const t = sharedTranslator('artifacts')
  const text = textOf(answer['content'])
  const isCut = answer['truncated'] === true
  if (/\.csv$/i.test(path)) {
    // The header row is not counted, so 101 parsed rows give 100; an empty file gives 0 rather
    // than -1.
    const count = Math.max(0, readCsv(text).length - 1)
    // A missing total_rows becomes NaN here and selects the wording without a total.
    const total = Number(answer['total_rows']) - 1
    const note = Number.isNaN(total)
      ? t('previewUtils.csvShownUnknownTotal', { count })
      : t('previewUtils.csvShownOfTotal', { count, total })
    return { kind: 'markdown', text: csvAsMarkdown(text), note: isCut ? note : '' }
  }
  const kind = /\.txt$/i.test(path) ? 'plain' : 'markdown'
  return { kind, text, note: isCut ? t('previewUtils.truncated') : '' }
}

async function readPreview(path: string): Promise<ArtifactPreview> {
  if (isTextFile({ path })) return readText(path)
  const { url, launchError } = await mountArtifactPreview(path)
  if (!url) return { kind: 'failed', reason: launchError }
  return { kind: isImageArtifact({ path }) ? 'image' : 'page', url }
}

const LOADING: ArtifactPreview = { kind: 'loading' }

/**
 * @param path of the artifact's main file
 * @param changes how often it has changed: after each change it is read again
 */
export function useArtifactPreview(path: string, changes = 0): ArtifactPreview {
  const [read, setRead] = useState({ path, preview: LOADING })
  useEffect(() => {
    let isCurrent = true
    const show = (preview: ArtifactPreview) => isCurrent && setRead({ path, preview })
    readPreview(path).then(show, (error: unknown) =>
      show({ kind: 'failed', reason: messageOf(error) }),
    )
    return () => {
      // A slow answer for an earlier path or change must not overwrite the newer one.
      isCurrent = false
    }
  }, [path, changes])
  // Right after a new path the state still holds the old artifact, so LOADING is shown. After a
  // mere change the old preview stays until the new one is read.
  return read.path === path ? read.preview : LOADING
}
