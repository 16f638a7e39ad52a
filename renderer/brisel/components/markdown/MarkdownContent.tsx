import { memo, useMemo, type ReactNode } from 'react'
import { host } from '../../../platform/host'
import { useTexts } from '../../../lib/i18n'
import { cx } from '../../../ui'
import { useSameRecord } from '../../../lib/same-fields'
import { useSkillLabels } from '../../state/data/skill-catalogue'
import { AnswerContext, type AnswerSettings, type LoadImage } from './answer-context'
import { AnswerBlocks } from './AnswerBlocks'
import { answerClicks } from './answer-clicks'
import { placeFigures, type FigureTable } from './figures/figure-marks'
import { FigureProvider, type FigureActions } from './figures/figure-context'
import { shareRules, type ReadingRules } from './parse-markdown'
import { dedentUserText, isolateFormFences } from './prepare-text'
import { useSteadyText } from '../../lib/steady-text'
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
  /** The person was here while it was written. */
  readonly wasLive?: boolean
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
  /** The figures of the answer, with where each came from. */
  readonly figureSources?: FigureTable | null
  /** Opens the step that found a figure. */
  readonly onOpenFigureStep?: FigureActions['onOpenStep']
  readonly onViewFigureFile?: FigureActions['onViewFile']
}

function useReadingRules(props: MarkdownContentProps): ReadingRules {
  const { isAssistant = false, softBreaks = false, neutralizeLoopback = isAssistant } = props
  const skillLabels = useSkillLabels()
  const localLinkTitle = useTexts('chat')('markdown.artifactLocalLinkTitle')
  return shareRules({
    isAssistant,
    isOfUser: props.variant === 'user',
    softBreaks,
    loopbackIsLocal: host.isWeb && neutralizeLoopback,
    skillLabels,
    localLinkTitle,
  })
}

function useAnswerSettings(props: MarkdownContentProps): AnswerSettings {
  const { id, complete = true, conversationId = null, variant = 'assistant' } = props
  const { enableForms = true, enableCharts = true, codeOverflowCue = false } = props
  const { size, loadImage = null, wasLive = false } = props
  const switches = { enableForms, enableCharts, codeOverflowCue, showsImages: size !== 'steps' }
  return useSameRecord({ id, complete, wasLive, conversationId, variant, loadImage, ...switches })
}

function prepareText(text: string, isOfUser: boolean, enableForms: boolean): string {
  const written = text.replaceAll('\r\n', '\n')
  const dedented = isOfUser ? dedentUserText(written) : written
  return enableForms ? isolateFormFences(dedented) : dedented
}

interface SteadyMarkdownProps extends MarkdownContentProps {
  readonly text: string
  readonly isTorrent: boolean
}

const SteadyMarkdown = memo(function SteadyMarkdown(props: SteadyMarkdownProps) {
  const { text, isTorrent, complete = true, dense, size = dense ? 'dense' : 'default' } = props
  const { variant, enableForms = true, animateStreamingWords = true, figureSources = null } = props
  const settings = useAnswerSettings(props)
  const rules = useReadingRules(props)
  const prepared = useMemo(
    () => prepareText(text, variant === 'user', enableForms),
    [text, variant, enableForms],
  )
  const figures = useMemo(
    () => placeFigures(prepared, text, figureSources),
    [prepared, text, figureSources],
  )
  const isAnimated = !complete && animateStreamingWords
  return (
    <AnswerContext value={settings}>
      <FigureProvider
        figures={figures.length > 0 ? figureSources : null}
        onOpenStep={props.onOpenFigureStep}
        onViewFile={props.onViewFigureFile}
      >
        <div
          className={cx(
            MARKDOWN_CLASS_SETS[size] ?? MARKDOWN_CLASS_SETS.default,
            isAnimated && 'is-streaming',
          )}
          ref={answerClicks}
        >
          <AnswerBlocks
            text={prepared}
            rules={rules}
            figures={figures}
            isLive={isAnimated && !isTorrent}
            grows={!complete}
          />
        </div>
      </FigureProvider>
    </AnswerContext>
  )
})

/** Draws a markdown text: the one way to do so. */
export const MarkdownContent = memo(function MarkdownContent(props: MarkdownContentProps) {
  const steady = useSteadyText(props.text ?? '', props.complete ?? true)
  return <SteadyMarkdown {...props} {...steady} />
})

/** For texts that must not be parsed: shows them as they are, line by line. */
export const PlainTextMarkdown = ({ children }: { readonly children?: ReactNode }) => (
  <div className={MARKDOWN_CLASS_SETS.default}>
    <p className="markdown-plain">{children}</p>
  </div>
)
