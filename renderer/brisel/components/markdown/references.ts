/**
 * Definitions of links and notes, which stand anywhere in an answer and count for all of it, though
 * its blocks are parsed one by one.
 */
import type { AnswerBlock } from './answer-blocks'

export interface AnswerNote {
  readonly label: string
  readonly text: string
}

export interface References {
  /** What a block must hear to understand its links and the marks of its notes. */
  readonly source: string
  /** In the order in which the answer mentions them, which is how they are counted. */
  readonly notes: readonly AnswerNote[]
}

export const NO_REFERENCES: References = { source: '', notes: [] }

interface Definitions {
  readonly links: readonly string[]
  readonly notes: readonly AnswerNote[]
}
const NO_DEFINITIONS: Definitions = { links: [], notes: [] }

const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m
const LINK = /^ {0,3}\[(?!\^)[^\]\n]+\]:[ \t]*\S.*$/gm
const NOTE = /^ {0,3}\[\^([^\]\s]+)\]:[ \t]*([\s\S]*?)(?=\n {0,3}\[[^\]\n]+\]:|$(?![\s\S]))/gm

const known = new WeakMap<AnswerBlock, Definitions>()

function definitionsIn(block: AnswerBlock): Definitions {
  if (block.kind !== 'text') return NO_DEFINITIONS
  const before = known.get(block)
  if (before) return before
  const found = DEFINITION.test(block.text)
    ? {
        links: block.text.match(LINK) ?? [],
        notes: [...block.text.matchAll(NOTE)].map(([, label = '', text = '']) => ({
          label: label.toLowerCase(),
          text: text.replaceAll(/\n {1,4}/g, '\n').trim(),
        })),
      }
    : NO_DEFINITIONS
  known.set(block, found)
  return found
}

export function readReferences(text: string, blocks: readonly AnswerBlock[]): References {
  const found = blocks.map(definitionsIn).filter((definitions) => definitions !== NO_DEFINITIONS)
  if (found.length === 0) return NO_REFERENCES
  const all = new Map(found.flatMap(({ notes }) => notes).map((note) => [note.label, note]))
  const mentions = text.matchAll(/\[\^([^\]\s]+)\](?!:)/g)
  const labels = new Set(Array.from(mentions, ([, label = '']) => label.toLowerCase()))
  const notes = [...labels].flatMap((label) => all.get(label) ?? [])
  // A mark knows its note's number by what is defined for it.
  const marks = notes.map(({ label }, index) => `[^${label}]: ${index + 1}`)
  return { source: [...found.flatMap(({ links }) => links), ...marks].join('\n\n'), notes }
}

/** Most blocks mention nothing, and need not be read again when a definition comes. */
export const mayMention = (text: string): boolean => text.includes('[')
