/**
 * Definitions of links and notes, which stand anywhere in an answer and count for all of it, though
 * its blocks are parsed one by one.
 */
import type { AnswerBlock } from './answer-blocks'

export interface AnswerNote {
  readonly label: string
  readonly text: string
}

interface Definition {
  /** As links and marks of notes name it, with its brackets and in small letters. */
  readonly mention: string
  readonly source: string
}

export interface References {
  readonly definitions: readonly Definition[]
  /** In the order in which the answer mentions them, which is how they are counted. */
  readonly notes: readonly AnswerNote[]
}

export const NO_REFERENCES: References = { definitions: [], notes: [] }

interface Definitions {
  readonly links: readonly string[]
  readonly notes: readonly AnswerNote[]
}
const NO_DEFINITIONS: Definitions = { links: [], notes: [] }

const DEFINITION = /^ {0,3}\[[^\]\r\n]+\]:/m
const LINK = /^ {0,3}\[(?!\^)[^\]\r\n]+\]:[ \t]*\S.*$/gm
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
  const mentions = text.matchAll(/\[\^([^[\]\s]+)\](?!:)/g)
  const labels = new Set(Array.from(mentions, ([, label = '']) => label.toLowerCase()))
  const notes = [...labels].flatMap((label) => all.get(label) ?? [])
  const links = found
    .flatMap((definitions) => definitions.links)
    .map((source) => ({
      mention: source.slice(source.indexOf('['), source.indexOf(']:') + 1).toLowerCase(),
      source,
    }))
  // A mark knows its note's number by what is defined for it.
  const marks = notes.map(({ label }, index) => ({
    mention: `[^${label}]`,
    source: `[^${label}]: ${index + 1}`,
  }))
  return { definitions: [...links, ...marks], notes }
}

/** The same definitions stay the same object, so that the blocks that need none rest. */
export function keepReferences(before: References, now: References): References {
  const isSame =
    before.definitions.length === now.definitions.length &&
    before.notes.length === now.notes.length &&
    now.definitions.every(({ source }, index) => source === before.definitions[index]?.source) &&
    now.notes.every(({ text }, index) => text === before.notes[index]?.text)
  return isSame ? before : now
}

/** The definitions that a text needs. Most mention nothing, and need not be read again for one. */
export function definitionsFor(text: string, { definitions }: References): string {
  if (definitions.length === 0 || !text.includes('[')) return ''
  const small = text.toLowerCase()
  const needed = definitions.filter(({ mention }) => small.includes(mention))
  return needed.map(({ source }) => source).join('\n\n')
}
