import { memo, useContext, useEffect } from 'react'
import type { KatexOptions } from 'katex'
import { createStore, useStore } from '../../../lib/store'
import { AnswerContext } from './answer-context'

type Typeset = (tex: string, options: KatexOptions) => string

const typesetter = createStore<Typeset | null>(null)
let isLoading = false

const FONTS = ['1em KaTeX_Main', 'italic 1em KaTeX_Math']

/** The App has it ready before the first formula: one that is set late pushes what stands below. */
export async function loadTypesetter(): Promise<void> {
  if (isLoading) return
  isLoading = true
  try {
    const [{ default: katex }] = await Promise.all([
      import('katex'),
      import('katex/dist/katex.min.css'),
    ])
    await Promise.all(FONTS.map((font) => document.fonts.load(font)))
    typesetter.set((tex, options) => katex.renderToString(tex, options))
  } catch {
    // The formula stays readable as it was written; the next one tries again.
    isLoading = false
  }
}

/** A formula can neither reach outside itself nor grow without end. */
const MATH_RENDER_OPTIONS = {
  trust: false,
  maxSize: 50,
  maxExpand: 1000,
  errorColor: 'var(--danger)',
  throwOnError: false,
  strict: 'ignore',
} satisfies KatexOptions

export interface MathFormulaProps {
  readonly tex: string
  /** On lines of its own. */
  readonly isBlock: boolean
}

export const MathFormula = memo(function MathFormula({ tex, isBlock }: MathFormulaProps) {
  const typeset = useStore(typesetter)
  const { complete } = useContext(AnswerContext)
  useEffect(() => void loadTypesetter(), [])
  const className = isBlock ? 'math-block' : undefined
  const html = typeset && formulaMarkup(typeset, tex, isBlock, complete)
  if (!html) return <span className={className}>{tex}</span>
  return <span className={className} dangerouslySetInnerHTML={{ __html: html }} />
})

/** Half a formula is no error while the rest may come. */
function formulaMarkup(
  typeset: Typeset,
  tex: string,
  displayMode: boolean,
  complete: boolean,
): string | null {
  try {
    return typeset(tex, { ...MATH_RENDER_OPTIONS, displayMode, throwOnError: !complete })
  } catch {
    return null
  }
}
