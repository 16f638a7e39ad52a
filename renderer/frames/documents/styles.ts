import base from './base.css?inline'

const write = (text: string): void => {
  document.head.append(Object.assign(document.createElement('style'), { textContent: text }))
}

/** Gives the frame's document styles: it starts with none. */
export const addStyles = (text: string): void => write(base + text)
