/** Handing the hosted credential to the local server. True when there was one and it arrived. */
export const establishQuorlCredential = async (
  _refresh: () => Promise<unknown>,
): Promise<boolean> => false

export const handOffQuorlCredentialToStartedSidecar = async (): Promise<boolean> => false

/** Null when the credential outlived the machine's sleep. */
export const refreshQuorlCredentialAfterResume = (): Promise<unknown> | null => null
