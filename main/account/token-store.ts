/** The hosted session. Without a hosted account there is none to keep. */
export const initTokenStore = async (): Promise<void> => {}

export const getRefreshToken = (): string | null => null

export const getAccessToken = (): string | null => null
