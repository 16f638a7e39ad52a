import { useTexts } from '../../../../lib/i18n'

const SHOWN_LENGTH = 8

/** How people read a state of a repository. */
export function useRevision() {
  const t = useTexts('code')
  return (revision: string | undefined): string =>
    revision?.slice(0, SHOWN_LENGTH) || t('skills.unversioned')
}
