import { memo, startTransition, useEffect, useState, type ReactNode } from 'react'
import type { FigurePlacement } from '../../lib/turn/figure-sources'
import { createBlockReader, type AnswerBlock } from './answer-blocks'
import { groupBlocks, groupClass, guessGroupHeight, type AnswerGroup } from './answer-groups'
import { GrowingContext } from './answer-context'
import { AnswerPart, MarkdownTable, type AnswerPartProps } from './AnswerPart'
import { MarkdownCode } from './code/MarkdownCode'
import { marksWithin } from './figures/figure-marks'
import type { ReadingRules } from './parse-markdown'
import {
  NO_REFERENCES,
  keepReferences,
  definitionsFor,
  readReferences,
  type AnswerNote,
  type References,
} from './references'
import './markdown.css'

/** What all blocks of an answer are drawn with. */
interface Surroundings {
  readonly rules: ReadingRules
  /** The text that the blocks were cut from. */
  readonly answer: string
  readonly references: References
  readonly figures: readonly FigurePlacement[]
}

interface BlockProps extends Omit<Surroundings, 'answer'> {
  readonly block: AnswerBlock
  /** Null where no figure needs it: a settled block must not change with every letter. */
  readonly answer: string | null
  /** Its new words fade in. */
  readonly isLive: boolean
}

interface Stretch {
  readonly text: string
  /** Where it comes from in the answer. */
  readonly from: number
  /** What stands before it in its text, though not in the answer. */
  readonly prefix?: string
}

const Block = memo(function Block(props: BlockProps) {
  const { block, answer, rules, references, figures, isLive } = props
  const part = ({ text, from, prefix = '' }: Stretch): AnswerPartProps => ({
    text: prefix + text,
    rules,
    references: definitionsFor(text, references),
    marks:
      answer === null
        ? undefined
        : marksWithin(figures, answer, { from, to: from + text.length, offset: prefix.length }),
  })

  switch (block.kind) {
    case 'text':
      return <AnswerPart {...part({ text: block.text, from: block.start })} isLive={isLive} />
    case 'code':
      return (
        <MarkdownCode className={block.language && `language-${block.language}`} block>
          {`${block.code}\n`}
        </MarkdownCode>
      )
    case 'list': {
      const parts = drawParts(block.parts, block.start, '', isLive, (stretch) => ({
        ...part(stretch),
        within: 'list',
      }))
      const start = Number.parseInt(block.parts[0] ?? '', 10)
      return Number.isNaN(start) ? <ul>{parts}</ul> : <ol start={start}>{parts}</ol>
    }
    case 'table': {
      const { head, rowsStart } = block
      return (
        <MarkdownTable>
          <thead>
            <AnswerPart {...part({ text: head, from: block.start })} within="thead" />
          </thead>
          <tbody>
            {drawParts(block.parts, rowsStart, `${head}\n`, isLive, (stretch) => ({
              ...part(stretch),
              within: 'tbody',
            }))}
          </tbody>
        </MarkdownTable>
      )
    }
  }
})

/** Parts are only ever added, and only the last one grows. */
function drawParts(
  texts: readonly string[],
  start: number,
  prefix: string,
  isLive: boolean,
  part: (stretch: Stretch) => AnswerPartProps,
): ReactNode {
  const lineBreak = prefix ? 1 : 0
  let from = start
  return texts.map((text, index) => {
    const props = part({ text, from, prefix })
    from += text.length + lineBreak
    // oxlint-disable-next-line react/no-array-index-key
    return <AnswerPart key={index} {...props} isLive={isLive && index === texts.length - 1} />
  })
}

interface GroupProps extends Omit<BlockProps, 'block'> {
  readonly group: AnswerGroup
  /** More of the answer may come, and this is its end. */
  readonly grows: boolean
  readonly className: string
  readonly isLast: boolean
  /** Only its room is there yet. */
  readonly waits: boolean
}

/** All but the last group of a long answer cost nothing while they are off the screen. */
const Group = memo(function Group(props: GroupProps) {
  const { group, grows, className, isLast, waits, ...surroundings } = props
  const last = group.at(-1)
  const height = guessGroupHeight(group)
  if (waits) return <div className={className} style={{ height }} />
  return (
    <div
      className={className}
      style={isLast ? undefined : { containIntrinsicBlockSize: `auto ${height}px` }}
    >
      {group.map((block) => (
        <GrowingContext key={block.start} value={grows && block === last}>
          <Block {...surroundings} block={block} isLive={surroundings.isLive && block === last} />
        </GrowingContext>
      ))}
    </div>
  )
})

/** What a person sees of a long answer first: its end in a chat, its beginning elsewhere. */
const FIRST_DRAWN = 1
const LAST_DRAWN = 2
const GROUPS_AT_ONCE = 2

/** More than a person could have read meanwhile. */
const MUCH_AT_ONCE = 4

/** The groups that are not drawn yet, from the first up to the last. They follow when the page has time. */
function useWaitingGroups(count: number): (index: number) => boolean {
  const [{ seen, first, end }, setWaiting] = useState({
    seen: count,
    first: FIRST_DRAWN,
    end: count - LAST_DRAWN,
  })
  if (count !== seen) {
    const comesAtOnce = count - seen > MUCH_AT_ONCE && end <= first
    const next = comesAtOnce ? { first: seen, end: count - LAST_DRAWN } : { first, end }
    setWaiting({ seen: count, ...next })
  }
  useEffect(() => {
    if (end <= first) return
    startTransition(() => setWaiting((now) => ({ ...now, end: now.end - GROUPS_AT_ONCE })))
  }, [first, end])
  return (index) => index >= first && index < end
}

function Notes({ notes, rules }: { readonly notes: readonly AnswerNote[]; rules: ReadingRules }) {
  if (notes.length === 0) return null
  return (
    <ol className="markdown-notes">
      {notes.map(({ label, text }, index) => (
        <li key={label} data-note={index + 1} tabIndex={-1}>
          <AnswerPart text={text} rules={rules} />
        </li>
      ))}
    </ol>
  )
}

export interface AnswerBlocksProps extends Pick<GroupProps, 'rules' | 'isLive' | 'grows'> {
  readonly text: string
  readonly figures: readonly FigurePlacement[]
}

function createGroupReader() {
  const readBlocks = createBlockReader()
  let groups: readonly AnswerGroup[] = []
  let references = NO_REFERENCES
  return (text: string) => {
    const blocks = readBlocks(text)
    groups = groupBlocks(blocks, groups)
    references = keepReferences(references, readReferences(text, blocks))
    return { groups, references }
  }
}

/** Draws a text block by block. While it grows, only its last block is read and drawn again. */
export const AnswerBlocks = memo(function AnswerBlocks(props: AnswerBlocksProps) {
  const { text, figures, rules, isLive, grows } = props
  const [readGroups] = useState(createGroupReader)
  const { groups, references } = readGroups(text)
  const end = groups.length - 1
  const isWaiting = useWaitingGroups(groups.length)
  return (
    <>
      {groups.map((group, index) => (
        <Group
          // Groups are only ever added.
          // oxlint-disable-next-line react/no-array-index-key
          key={index}
          {...{ group, rules, figures }}
          answer={figures.length > 0 ? text : null}
          references={references}
          className={groupClass(group, groups[index - 1])}
          isLast={index === end}
          waits={isWaiting(index)}
          isLive={isLive && index === end}
          grows={grows && index === end}
        />
      ))}
      <Notes notes={references.notes} rules={rules} />
    </>
  )
})
