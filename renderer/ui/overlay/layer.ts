import { createContext, use } from 'react'

/** Where popups lie: above the page, or above the dialog that they are opened from. */
export const FloatLayer = createContext(95)

export const useFloatLayer = (given?: number): number => {
  const layer = use(FloatLayer)
  return given ?? layer
}
