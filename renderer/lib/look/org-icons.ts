import { isRecord } from '../../../shared/json'
import { createStore } from '../store'
import { dataImage, safeBrandingUrl } from './org-branding'

/** Addresses of icons by the id of their organisation. */
export type OrgIcons = Readonly<Record<string, string>>

const NONE: OrgIcons = {}
/** What the hosted service says of icons. It goes before what a list of organisations says. */
export const orgIconOverrides = createStore<OrgIcons>(NONE)

export const setOrgIconOverrides = (icons: OrgIcons): void =>
  orgIconOverrides.set(Object.keys(icons).length > 0 ? icons : NONE)

/** @param answer the hosted service's list of organisations */
export function orgIconsFromList(answer: unknown): OrgIcons {
  const orgs = isRecord(answer) && Array.isArray(answer['orgs']) ? answer['orgs'] : []
  const icons = orgs.filter(isRecord).flatMap(({ id, iconUrl }) => {
    const icon = safeBrandingUrl(iconUrl)
    return typeof id === 'string' && id.trim() !== '' && icon ? [[id.trim(), icon]] : []
  })
  return Object.fromEntries(icons)
}

/** Those that the desktop could turn into data, which is all that its page draws. */
export const keepDataUriIcons = (icons: Readonly<Record<string, unknown>>): OrgIcons =>
  Object.fromEntries(
    Object.entries(icons).filter(
      (entry): entry is [string, string] => dataImage(entry[1]) !== null,
    ),
  )
