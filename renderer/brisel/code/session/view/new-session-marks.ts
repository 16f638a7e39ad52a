/** Tasks that the person has just begun: they are shown from their first message on. */
const marks = new Set<string>()

export const markNewCodeSession = (id: string): void => void marks.add(id)

/** Whether a task is new. It is no longer after that. */
export const takeNewSessionMark = (id: string): boolean => marks.delete(id)
