/*
 * Holds the sidebar's navigation choices in state and saves them whenever they change.
 */
import { useState } from 'react'
import {
  readCodeTaskNavigation,
  saveCodeTaskNavigation,
  type CodeTaskNavigation,
} from '../../lib/code-tasks/list'

/** How the person likes the sidebar's tasks ordered. */
export function useNavigationPreference() {
  const [navigation, setNavigation] = useState(readCodeTaskNavigation)
  const change = (fields: Partial<CodeTaskNavigation>) => {
    // Merged with the present choices, so a caller passes only the fields that differ.
    const next = { ...navigation, ...fields }
    setNavigation(next)
    saveCodeTaskNavigation(next)
  }
  return [navigation, change] as const
}
