import { type RefObject, useLayoutEffect } from 'react'

/** Makes a text area as high as its text in browsers that don't know `field-sizing`. */
export function useTextHeight(area: RefObject<HTMLTextAreaElement | null>, text: string): void {
  useLayoutEffect(() => {
    if (area.current) fitHeight(area.current)
  }, [area, text])
}

function fitHeight(field: HTMLTextAreaElement): void {
  if (Reflect.has(field.style, 'fieldSizing')) return
  field.style.height = 'auto'
  field.style.height = `${field.scrollHeight}px`
}
