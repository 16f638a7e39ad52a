/*
 * Turns the text of a chart fence into a config that can be drawn, or into a translated message
 * that says why not. The text passes the checks from cheap to costly: size, JSON, type, datasets,
 * points. What is left is cleaned entry by entry before it is handed on. Bad input comes back as
 * an error value and is not thrown, so callers look at the error field first. The byte helpers
 * also serve the diagram limits.
 */
import { isRecord, type JsonRecord } from '../../../../../shared/json'
import type { Translate } from '../../../../lib/i18n'

/** Small enough to draw without a pause. */
const CHART_LIMITS = Object.freeze({ maxBytes: 50_000, maxPoints: 500, maxDatasets: 5 })
const CHART_INTENT_TYPES: readonly unknown[] = Object.freeze(['bar', 'line', 'pie', 'scatter'])

/**
 * Counts UTF-8 bytes, not characters: é has length 1 but takes 2 bytes.
 */
export const bytesOf = (text: string): number => new TextEncoder().encode(text).length
export const inKilobytes = (bytes: number): number => Math.round(bytes / 1000)

type ChartText = Translate<'chat'>
export type ChartSpec =
  | { readonly config: JsonRecord; readonly error?: undefined }
  | { readonly error: string }

/**
 * JSON may itself be null or false, so a failed parse needs a value that no text can yield.
 */
const NOT_JSON = Symbol('no JSON')

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return NOT_JSON
  }
}

const isNamed = (type: unknown): type is string => typeof type === 'string' && type !== ''

/** The short form, which no part of the app can draw yet: says what is wrong with it. */
export function chartIntentError(text: string, t: ChartText): string {
  if (text.trim() === '') return t('markdown.chart.invalidSpec')
  const intent = parseJson(text)
  if (intent === NOT_JSON || intent === null) return t('markdown.chart.invalidJson')
  const type = isRecord(intent) ? intent['type'] : undefined
  if (!type) return t('markdown.chart.missingType')
  if (CHART_INTENT_TYPES.includes(type)) return t('markdown.chart.intentUnsupported')
  const supported = CHART_INTENT_TYPES.join(', ')
  return t('markdown.chart.unsupportedType', { type: `${type as string}`, supported })
}

/** Reads a chart that an agent wrote: within the limits, and without anything that could run. */
export function parseChartSpec(text: string, t: ChartText): ChartSpec {
  const { maxBytes, maxPoints, maxDatasets } = CHART_LIMITS
  // Measured before anything is stripped: comments count towards the limit, and the patterns below
  // never run over a longer text.
  if (bytesOf(text) > maxBytes) {
    return { error: t('markdown.chart.tooLarge', { limit: inKilobytes(maxBytes) }) }
  }
  const bare = stripJsonComments(text)
    .trim()
    .replace(/^```(?:json)?/i, '')
    .replace(/```$/, '')
  const spec = parseJson(bare.trim())
  if (spec === NOT_JSON) return { error: t('markdown.chart.invalidJson') }
  if (!isRecord(spec)) return { error: t('markdown.chart.invalidSpec') }
  if (!isNamed(spec['type'])) return { error: t('markdown.chart.missingType') }

  const datasets = isRecord(spec['data']) ? spec['data']['datasets'] : undefined
  if (!Array.isArray(datasets) || datasets.length === 0) {
    return { error: t('markdown.chart.invalidSpec') }
  }
  if (datasets.length > maxDatasets) {
    const count = datasets.length
    return { error: t('markdown.chart.tooManyDatasets', { count, limit: maxDatasets }) }
  }
  // A dataset that is no record yields undefined here, and so fails the array check below.
  const points = datasets.map((set: unknown) => (isRecord(set) ? set['data'] : undefined))
  if (!points.every(Array.isArray)) return { error: t('markdown.chart.invalidSpec') }
  // Flattens one level, so the limit holds for all datasets together: 3 and 4 points make 7, and a
  // point written as a pair still counts once. Exactly 500 pass.
  const count = points.flat().length
  if (count > maxPoints) {
    return { error: t('markdown.chart.tooManyPoints', { count, limit: maxPoints }) }
  }
  // Only the top-level plugins go, where the library takes plugin objects. Those under options
  // stay, and MessageChart reads the title there.
  const { plugins: _, ...config } = spec
  return { config: sanitizeChartValue(config) as JsonRecord }
}

/**
 * Strings are matched first, so slashes inside a label are not taken for a comment. An unclosed
 * string or block comment runs to the end of the text.
 */
const STRING_OR_COMMENT =
  /"(?:\\[\s\S]|[^"\\])*(?:"|$)|'(?:\\[\s\S]|[^'\\])*(?:'|$)|\/\/[^\n]*|\/\*[\s\S]*?(?:\*\/|$)/g

export const stripJsonComments = (text: string): string =>
  text.replaceAll(STRING_OR_COMMENT, (match) => (match.startsWith('/') ? '' : match))

const FUNCTION_HEAD = /^\s*(?:async\s+)?(?:function\b|\([^()]*\)\s*=>|[A-Za-z_$][\w$]*\s*=>)/
const FORBIDDEN_KEYS: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype'])

const isFunctionLike = (value: unknown): boolean =>
  typeof value === 'string' && FUNCTION_HEAD.test(value)

/** Drops what reads like code, and the keys that reach into every object. */
export function sanitizeChartValue(value: unknown): unknown {
  if (Array.isArray(value)) {
    return value.map((entry: unknown) => (isFunctionLike(entry) ? null : sanitizeChartValue(entry)))
  }
  if (!isRecord(value)) return value
  const kept = Object.entries(value).filter(([key, entry]) => {
    return !FORBIDDEN_KEYS.has(key) && !isFunctionLike(entry)
  })
  return Object.fromEntries(kept.map(([key, entry]) => [key, sanitizeChartValue(entry)]))
}
