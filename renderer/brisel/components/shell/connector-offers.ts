/** What can be done about a connector that this build does not have itself. */
export interface ConnectorOffer {
  readonly kind: 'connect' | 'build'
  readonly onAccept: () => void
}

interface OfferQuestion {
  readonly connector?: { readonly id?: string; readonly label?: string } | null
  /** A custom connection of the person's own that does the same. */
  readonly customMatch?: unknown
  readonly canBuild: boolean
  readonly connect: () => void
  readonly build: (label: string) => void
}

export function comingSoonOffer(question: OfferQuestion): ConnectorOffer | null {
  const { connector, customMatch, canBuild, connect, build } = question
  if (!connector?.id || connector.id === 'sharepoint') return null
  if (customMatch) return { kind: 'connect', onAccept: connect }
  const label = connector.label || 'This connector'
  return canBuild ? { kind: 'build', onAccept: () => build(label) } : null
}

/** The first message of a task that builds a connector. The agent reads it, in English. */
export function customConnectorPrompt(label: string): string {
  const name = label.trim()
  return name === ''
    ? 'Build a custom connector. Ask me which system I want to connect.'
    : `Build a custom connector for ${name}`
}
