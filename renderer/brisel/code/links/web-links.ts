/** What leads out of code mode: pages in the person's browser, and folders on this computer. */
import { sharedTranslator } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { openAddress } from '../../../lib/open-address'
import { host } from '../../../platform/host'
import { parseWebUrl } from '../../lib/web-url'

/** The address of a web page. Undefined for anything that would open something else. */
export const safeWebLink = (text: string | null | undefined): string | undefined =>
  parseWebUrl(text)?.href

/** Answers whether it was one that may be opened. */
export function openWebLink(text: string): boolean {
  const address = safeWebLink(text)
  if (address !== undefined) openAddress(address)
  return address !== undefined
}

/** Git's short form, as in `git@host:team/name.git`. */
const SSH = /^git@([^:]*):(.*)$/i

/**
 * Opens a repository wherever people look at it: on the web, or in their folders.
 * @throws an error whose message is fit to show
 */
export async function openRepositoryLink(repository: string): Promise<void> {
  if (openWebLink(repository)) return
  const t = sharedTranslator('code')
  const ssh = SSH.exec(repository)
  if (ssh) {
    const [, server = '', path = ''] = ssh
    if (server && openWebLink(`https://${server}/${path.replace(/\.git$/i, '')}`)) return
    throw new Error(t('externalLink.unsafeRepository'))
  }
  const answer = await host.showItemInFolder(repository)
  if (!answer.ok) {
    throw new Error(readable(answer.reason, t('externalLink.openRepositoryFailed')))
  }
}
