/*
 * Draws a row of options, one of them chosen, with a pill at the place of the chosen one. The
 * component keeps no choice of its own: a press goes out through `onValueChange`, and the row
 * changes only when a new `value` comes back. After that render usePill finds the chosen segment
 * in the DOM by its `aria-checked`, measures it and hands back the pill's place. While there is no
 * measure, the segments carry `data-filled` instead.
 */
import { Toggle } from '@base-ui/react/toggle'
import { ToggleGroup } from '@base-ui/react/toggle-group'
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { cx } from '../cx'
import { Tooltip } from '../tooltip/Tooltip'
import './segmented.css'

export interface SegmentedOption<V extends string> {
  readonly value: V
  readonly label?: ReactNode
  readonly icon?: ReactNode
  /**
   * Read out as the name when there is no `aria-label`, even beside a `label`. As the browser's
   * own hint it appears only without a `tooltip`.
   */
  readonly title?: string
  readonly tooltip?: ReactNode
  readonly 'aria-label'?: string
}

export interface SegmentedControlProps<V extends string> {
  readonly value: V
  readonly onValueChange?: (value: V) => void
  readonly options: readonly SegmentedOption<V>[]
  readonly size?: 'md' | 'sm'
  readonly disabled?: boolean
  readonly 'aria-label'?: string
  readonly itemPadding?: CSSProperties['padding']
  readonly className?: string
}

/** Two or three words that fit side by side, one of them chosen. */
export function SegmentedControl<V extends string>(props: SegmentedControlProps<V>) {
  const { value, options, size = 'md', disabled = false, itemPadding } = props
  const group = useRef<HTMLDivElement>(null)
  // The number of options goes in so that the effect runs again, and observes the new segments,
  // when one is added or taken away.
  const pill = usePill(group, value, options.length)
  return (
    <ToggleGroup<V>
      ref={group}
      // Those who hear it learn that one is chosen of several, and that the arrows lead to the others.
      role="radiogroup"
      className={cx('segmented', size === 'sm' && 'sm', props.className)}
      aria-label={props['aria-label']}
      value={[value]}
      disabled={disabled}
      onValueChange={([next]) => {
        // Pressing the chosen segment empties the group's array, so `next` is undefined and
        // nothing is reported. With 'light' chosen, a press on it gives [], and one on 'dark'
        // gives ['dark'].
        if (next !== undefined && next !== value) props.onValueChange?.(next)
      }}
    >
      {pill && (
        <span
          className="segmented-pill"
          data-moves={pill.moves || undefined}
          style={{ width: pill.width, transform: `translateX(${pill.left}px)` }}
        />
      )}
      {options.map((option) => (
        <Tooltip key={option.value} content={option.tooltip}>
          <Toggle<V>
            className="segment"
            value={option.value}
            // What is chosen shows by the pill that slides to it.
            // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
            role="radio"
            aria-checked={option.value === value}
            aria-pressed={undefined}
            aria-label={option['aria-label'] ?? option.title}
            // Where the Tab key comes in.
            data-composite-item-active={option.value === value ? '' : undefined}
            title={option.tooltip ? undefined : option.title}
            data-filled={pill ? undefined : ''}
            style={{ padding: itemPadding }}
          >
            {option.icon}
            {option.label}
          </Toggle>
        </Tooltip>
      ))}
    </ToggleGroup>
  )
}

interface Pill {
  readonly left: number
  readonly width: number
  readonly moves: boolean
}

/** Where the chosen option stands. The first placing does not slide. */
function usePill(
  group: { readonly current: HTMLElement | null },
  value: string,
  count: number,
): Pill | undefined {
  const [pill, setPill] = useState<Pill>()
  // Runs before the browser paints, so the pill never shows at the old place beside the new
  // choice.
  useLayoutEffect(() => {
    const box = group.current
    if (!box) return
    const measure = () => {
      const chosen = box.querySelector<HTMLElement>('[aria-checked="true"]')
      const width = chosen?.offsetWidth ?? 0
      const left = chosen?.offsetLeft ?? 0
      setPill((before) => {
        // No option matches the value, or the row is not laid out. The pill goes, and the next
        // real measure counts as a first placing again.
        if (width === 0) return undefined
        // The same object lets React skip the render when the observer reports nothing new.
        if (before?.left === left && before.width === width) return before
        return { left, width, moves: before !== undefined }
      })
    }
    measure()
    if (typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(measure)
    observer.observe(box)
    // A label may grow and push the others along while the row keeps its own width, so watching
    // the row alone would not do.
    for (const segment of box.querySelectorAll('.segment')) observer.observe(segment)
    return () => observer.disconnect()
  }, [group, value, count])
  return pill
}
