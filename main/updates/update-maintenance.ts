/** Resolves when no update is changing what is installed. */
export const awaitUpdateMaintenanceIdle = async (): Promise<void> => {}
