/** An organisation's look while somebody edits it, and the form in which it is compared and sent. */
import { DEFAULT_CUSTOM_THEME } from '../../../lib/look/custom-theme'
import {
  parseOrgAppearance,
  serializeOrgAppearance,
  type OrgAppearance,
} from '../../../lib/look/org-branding'

/** A look that was designed before styles had names. */
export function withInferredSkin(appearance: OrgAppearance): OrgAppearance {
  const { accent, backgroundLight, backgroundDark, font, radius } = appearance
  const isDesigned = [accent, backgroundLight, backgroundDark, font, radius].some(
    (value) => value !== null,
  )
  return appearance.skin === null && isDesigned ? { ...appearance, skin: 'custom' } : appearance
}

const textOrNull = (text: string | null): string | null => text?.trim() || null

/** What was designed counts only while that style is chosen. */
function toBrandingWire(appearance: OrgAppearance) {
  const isCustom = appearance.skin === 'custom'
  return serializeOrgAppearance({
    ...appearance,
    sidebarTitle: textOrNull(appearance.sidebarTitle),
    accent: isCustom ? (appearance.accent ?? DEFAULT_CUSTOM_THEME.accent) : null,
    backgroundLight: isCustom ? appearance.backgroundLight : null,
    backgroundDark: isCustom ? appearance.backgroundDark : null,
    font: isCustom ? appearance.font : null,
    radius: isCustom ? appearance.radius : null,
    greeting: textOrNull(appearance.greeting),
    guidelines: textOrNull(appearance.guidelines),
  })
}

/** What members get of a draft: it keeps colours of a style that is no longer chosen. */
export const asSaved = (draft: OrgAppearance): OrgAppearance =>
  parseOrgAppearance(toBrandingWire(draft))

/** What has to be sent to turn the saved look into the edited one. */
export function brandingPatch(draft: OrgAppearance, saved: OrgAppearance) {
  const before = new Map(Object.entries(toBrandingWire(saved)))
  const changed = Object.entries(toBrandingWire(draft)).filter(
    ([name, value]) => value !== before.get(name),
  )
  return Object.fromEntries(changed)
}

export const sameBranding = (one: OrgAppearance, other: OrgAppearance): boolean =>
  Object.keys(brandingPatch(one, other)).length === 0
