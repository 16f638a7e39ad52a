import { memo, useMemo, useState, type ReactNode } from 'react'
import { host } from '../../../platform/host'
import { useTexts } from '../../../lib/i18n'
import { cx } from '../../../ui'
import { useSkillLabels } from '../chat/skill-catalogue'
import { AnswerContext, type AnswerSettings, type LoadImage } from './answer-context'
import { createBlockReader, type AnswerBlock } from './answer-blocks'
import { AnswerPart } from './AnswerPart'
import { MarkdownCode } from './code/MarkdownCode'
import { answerClicks } from './answer-clicks'
import type { ReadingRules } from './parse-markdown'
import { dedentUserText, isolateFormFences } from './prepare-text'
import './markdown.css'

const MARKDOWN_CLASS_SETS = {
  default: 'markdown-content',
  dense: 'markdown-content markdown-dense',
  steps: 'markdown-content markdown-steps',
}

export interface MarkdownContentProps {
  readonly text?: string | null
  readonly id?: string
  /** False while more of the text may come. */
  readonly complete?: boolean
  readonly conversationId?: string | null
  readonly dense?: boolean
  readonly size?: 'default' | 'dense' | 'steps'
  readonly variant?: 'assistant' | 'user'
  readonly enableForms?: boolean
  readonly enableCharts?: boolean
  /** New words fade in. */
  readonly animateStreamingWords?: boolean
  /** Lines of inline code become a block, as models mean them. */
  readonly isAssistant?: boolean
  /** Every line break shows as one. */
  readonly softBreaks?: boolean
  readonly codeOverflowCue?: boolean
  /** In a web build, links to servers on this machine lead nowhere. */
  readonly neutralizeLoopback?: boolean
  /** Loads the images that have no address on the web. */
  readonly loadImage?: LoadImage | null
}

interface BlockProps {
  readonly block: AnswerBlock
  readonly rules: ReadingRules
  readonly isLive: boolean
  /** More of the answer may come, and this is its end. */
  readonly grows: boolean
}

const Block = memo(function Block({ block, rules, isLive, grows }: BlockProps) {
  switch (block.kind) {
    case 'text':
      return <AnswerPart text={block.text} rules={rules} isLive={isLive} />
    case 'code': {
      const className = block.language && `language-${block.language}`
      return (
        <MarkdownCode className={className} block grows={grows}>
          {block.code}
        </MarkdownCode>
      )
    }
    case 'list':
      return <ListBlock {...{ block, rules, isLive, grows }} />
    case 'table':
      return <TableBlock {...{ block, rules, isLive, grows }} />
  }
})

function partsOf({ block, rules, isLive }: BlockProps, within: 'ol' | 'ul' | 'tbody'): ReactNode {
  const parts = 'parts' in block ? block.parts : []
  return parts.map((text, index) => (
    <AnswerPart
      // Parts are only ever added.
      // oxlint-disable-next-line react/no-array-index-key
      key={index}
      {...{ text, rules, within }}
      isLive={isLive && index === parts.length - 1}
    />
  ))
}

function ListBlock(props: BlockProps) {
  const [first = ''] = 'parts' in props.block ? props.block.parts : []
  const start = Number.parseInt(first, 10)
  if (Number.isNaN(start)) return <ul>{partsOf(props, 'ul')}</ul>
  return <ol start={start}>{partsOf(props, 'ol')}</ol>
}

function TableBlock(props: BlockProps) {
  const [first = ''] = 'parts' in props.block ? props.block.parts : []
  const head = first.split('\n', 2).join('\n')
  return (
    <div className="markdown-table">
      <table>
        <thead>
          <AnswerPart text={head} rules={props.rules} isLive={false} within="thead" />
        </thead>
        <tbody>{partsOf(props, 'tbody')}</tbody>
      </table>
    </div>
  )
}

function useReadingRules(props: MarkdownContentProps): ReadingRules {
  const { isAssistant = false, softBreaks = false, neutralizeLoopback = isAssistant } = props
  const skillLabels = useSkillLabels()
  const localLinkTitle = useTexts('chat')('markdown.artifactLocalLinkTitle')
  const loopbackIsLocal = host.isWeb && neutralizeLoopback
  return useMemo(
    () => ({ isAssistant, softBreaks, loopbackIsLocal, skillLabels, localLinkTitle }),
    [isAssistant, softBreaks, loopbackIsLocal, skillLabels, localLinkTitle],
  )
}

function useAnswerSettings(props: MarkdownContentProps): AnswerSettings {
  const { id, complete = true, conversationId = null, variant = 'assistant' } = props
  const { enableForms = true, enableCharts = true, codeOverflowCue = false } = props
  const { size, loadImage = null } = props
  const showsImages = size !== 'steps'
  return useMemo(
    () => ({
      id,
      complete,
      conversationId,
      variant,
      enableForms,
      enableCharts,
      codeOverflowCue,
      showsImages,
      loadImage,
    }),
    [
      id,
      complete,
      conversationId,
      variant,
      enableForms,
      enableCharts,
      codeOverflowCue,
      showsImages,
      loadImage,
    ],
  )
}

/** Draws a markdown text. While it grows, only its last block is read and drawn again. */
export const MarkdownContent = memo(function MarkdownContent(props: MarkdownContentProps) {
  const { text, complete = true, dense, size = dense ? 'dense' : 'default' } = props
  const { variant, enableForms = true, animateStreamingWords = true } = props
  const settings = useAnswerSettings(props)
  const rules = useReadingRules(props)
  const [readBlocks] = useState(createBlockReader)

  const written = (text ?? '').replaceAll('\r\n', '\n')
  const ofUser = variant === 'user' ? dedentUserText(written) : written
  const blocks = readBlocks(enableForms ? isolateFormFences(ofUser) : ofUser)
  const isAnimated = !complete && animateStreamingWords
  const last = blocks.at(-1)
  return (
    <AnswerContext value={settings}>
      <div
        className={cx(
          MARKDOWN_CLASS_SETS[size] ?? MARKDOWN_CLASS_SETS.default,
          isAnimated && 'is-streaming',
        )}
        ref={answerClicks}
      >
        {blocks.map((block) => (
          <Block
            key={block.start}
            {...{ block, rules }}
            isLive={isAnimated && block === last}
            grows={!complete && block === last}
          />
        ))}
      </div>
    </AnswerContext>
  )
})

/** For texts that must not be parsed: shows them as they are, line by line. */
export const PlainTextMarkdown = ({ children }: { readonly children?: ReactNode }) => (
  <div className={MARKDOWN_CLASS_SETS.default}>
    <p className="markdown-plain">{children}</p>
  </div>
)
