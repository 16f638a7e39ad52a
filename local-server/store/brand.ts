import { asRecord, asText, type JsonRecord, trimmed } from '../../shared/json'

/** How the person's organisation wants to appear, as the hosted service told last. Held in memory alone. */
export interface Brand {
  readonly set: (branding: JsonRecord) => void
  /** What the agent should know of it, or an empty text. */
  readonly instructions: () => string
}

export function holdBrand(): Brand {
  let held: JsonRecord = {}
  return {
    set(branding) {
      held = branding
    },
    instructions: () => (held.enabled === true ? wordsOf(held) : ''),
  }
}

const COLOURS = [
  ['Accent colour', 'accent'],
  ['Background in light designs', 'background_light'],
  ['Background in dark designs', 'background_dark'],
] as const

const TYPEFACES: ReadonlyMap<unknown, string> = new Map([
  ['standard', 'Inter'],
  ['mono', 'JetBrains Mono'],
])

/** Without its logo: what the agent makes can load nothing from elsewhere. */
function wordsOf({ org_name: name, appearance }: JsonRecord): string {
  const look = asRecord(appearance)
  const typeface = TYPEFACES.get(look.font)
  const facts = [
    ...COLOURS.map(([label, key]) => look[key] && `${label}: ${asText(look[key])}`),
    typeface && `Typeface: ${typeface}`,
    trimmed(look.guidelines),
  ].filter(Boolean)
  if (facts.length === 0) return ''
  const lead = `## The brand of ${asText(name) || 'the person’s organisation'}\nIt holds for decks, documents, apps and charts, where the person wants nothing else.`
  return [lead, ...facts].join('\n')
}
