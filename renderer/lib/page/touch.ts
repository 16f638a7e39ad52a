/** Whether the person points with a finger: then a focused field brings the keyboard up, over half of the page. */
export const isTouch = (): boolean => window.matchMedia?.('(pointer: coarse)').matches === true
