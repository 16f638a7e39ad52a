/** Whether the person points with a finger: then a focused field brings the keyboard up. */
export const isTouch = (): boolean => window.matchMedia?.('(pointer: coarse)').matches === true
