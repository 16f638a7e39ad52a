/** Connectors' tokens. There is nothing to refresh before one is connected. */
export const startOrphanRefreshLoops = async (): Promise<void> => {}

export const stopAllRefreshLoops = (): void => {}
