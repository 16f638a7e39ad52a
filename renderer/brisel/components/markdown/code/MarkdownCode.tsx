import { useContext, useState, type ReactNode } from 'react'
import { AnswerContext, GrowingContext } from '../answer-context'
import { fenceNamed } from '../fences'
import { MathFormula } from '../MathFormula'
import { CodeBlock } from './CodeBlock'

export interface MarkdownCodeProps {
  readonly className?: string
  readonly children?: ReactNode
  /** A block, though it names no language. */
  readonly block?: boolean
}

const textOf = (children: ReactNode): string => {
  if (Array.isArray(children)) return children.map(textOf).join('')
  return typeof children === 'string' || typeof children === 'number' ? `${children}` : ''
}

/** All code of an answer: within a line, as a block, or as what a special fence makes of it. */
export function MarkdownCode({ className, children, block = false }: MarkdownCodeProps) {
  const answer = useContext(AnswerContext)
  const grows = useContext(GrowingContext)
  // Kept as it was: the end of an answer draws none of its code again.
  const [isLive] = useState(!answer.complete)
  const name = className?.replace('language-', '') ?? ''
  const text = textOf(children)

  if (name === 'math' || name.startsWith('math '))
    return <MathFormula tex={text} isBlock={!name.includes('inline')} />
  const fence = fenceNamed(name)
  if (fence && (fence.group === 'forms' ? answer.enableForms : answer.enableCharts)) {
    const { Block } = fence
    const { id, complete, wasLive, conversationId } = answer
    return <Block {...{ name, text, id, complete, wasLive, conversationId }} />
  }
  if (!name && !block) return <code className="vekko-inline-code">{children}</code>
  return (
    <CodeBlock
      name={name}
      text={text.replace(/\n$/, '')}
      isComplete={!grows}
      isLive={isLive}
      overflowCue={answer.codeOverflowCue}
    />
  )
}
