import { createStore, useStore } from '../../lib/store'

/** What the local server offers. The boot sets it from the server's first answer. */
const orgMode = createStore(false)
const docsEnabled = createStore(true)
const liveApps = createStore(false)
const draftLinks = createStore(false)
const artifactWebsites = createStore(false)

export const isOrgMode = orgMode.get
export const setOrgMode = orgMode.set
export const useOrgMode = (): boolean => useStore(orgMode)

export const isDocsEnabled = docsEnabled.get
export const setDocsEnabled = docsEnabled.set
export const useDocsEnabled = (): boolean => useStore(docsEnabled)

/** Servers that do not say have documents, unless they serve an organisation. */
export const resolveDocsEnabled = (told: unknown, organization: boolean): boolean =>
  typeof told === 'boolean' ? told : !organization

export const isLiveAppsEnabled = liveApps.get
export const setLiveAppsEnabled = liveApps.set
export const useLiveAppsEnabled = (): boolean => useStore(liveApps)

export const setDraftLinksEnabled = draftLinks.set
export const isDraftLinksEnabled = draftLinks.get

export const setArtifactWebsitesEnabled = artifactWebsites.set
export const useArtifactWebsitesEnabled = (): boolean => useStore(artifactWebsites)
