/*
 * Reads a skill file into text and holds the size limit that imported and written skills share.
 */
import { sharedTranslator } from '../../../../lib/i18n'

const MAX_BYTES = 120_000

export interface SkillFile {
  readonly name: string
  readonly content: string
}

/**
 * A Blob holds text as UTF-8, so its size is in bytes: "é" counts as 2.
 */
export const isTooLong = (text: string): boolean => new Blob([text]).size > MAX_BYTES

/** @throws an error fit to show, where it is no skill that can be taken */
export async function readSkillFile(file: File): Promise<SkillFile> {
  const t = sharedTranslator('code')
  if (!/\.(?:md|skill)$/i.test(file.name)) throw new Error(t('personalSkill.errors.fileType'))
  if (file.size > MAX_BYTES) throw new Error(t('personalSkill.errors.fileTooLarge'))
  try {
    // Without fatal, broken bytes would silently become replacement characters.
    const content = new TextDecoder('utf-8', { fatal: true }).decode(await file.arrayBuffer())
    return { name: file.name, content }
  } catch {
    throw new Error(t('personalSkill.errors.fileUnreadable'))
  }
}
