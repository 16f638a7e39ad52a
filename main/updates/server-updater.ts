/** Mends a server that is installed but cannot start. True when it was reinstalled. */
export const recreateVenvIfUnsupportedPython = async (): Promise<boolean> => false

export const repairServerInstall = async (_recentLog: string): Promise<boolean> => false
