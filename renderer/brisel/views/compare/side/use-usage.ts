import { useEffect, useState } from 'react'
import { fetchComparisonUsage } from '../../../api/comparisons'
import { SIDE_LABELS, type BySide } from '../../../lib/comparisons/comparison'
import { readComparisonUsage, type ComparisonUsage } from '../../../lib/comparisons/usage'

/** The server writes the last figures a moment after the answer. */
const READ_AGAIN_MS = 3000

/** What the sides have used, read again whenever one of them has ended its work. */
export function useComparisonUsage(id: string, active: BySide<boolean>): ComparisonUsage | null {
  const [usage, setUsage] = useState<ComparisonUsage | null>(null)
  const [before, setBefore] = useState(active)
  const [endings, setEndings] = useState(0)
  if (SIDE_LABELS.some((side) => before[side] !== active[side])) {
    setBefore(active)
    if (SIDE_LABELS.some((side) => before[side] && !active[side])) setEndings(endings + 1)
  }
  const { a: isActiveA, b: isActiveB } = active
  useEffect(() => {
    let isOver = false
    const read = async () => {
      const answer = await fetchComparisonUsage(id)
      if (!answer || isOver) return
      const next = readComparisonUsage(answer)
      // A side at work keeps its last figures: half a turn would be misread for a whole one.
      setUsage((held) => ({
        a: held && isActiveA ? held.a : next.a,
        b: held && isActiveB ? held.b : next.b,
      }))
    }
    void read()
    const timer = endings > 0 ? setTimeout(() => void read(), READ_AGAIN_MS) : undefined
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [id, endings, isActiveA, isActiveB])
  return usage
}
