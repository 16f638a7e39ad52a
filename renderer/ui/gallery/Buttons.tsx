/*
 * Lays out button samples: a table of variants, a row of sizes, and a row with busy, icon, key and
 * link examples. Table rows pair a name with a function that takes a state's props and spreads
 * them last, so a state overrides what the row sets itself.
 */
import { Button, type ButtonSize, type ButtonVariant, Icon, IconButton, Kbd, Spinner } from '..'
import type { SectionProps } from './samples'
import { StateTable } from './states'

/**
 * The type rejects a misspelt size, but a size added to ButtonSize appears here only once it is
 * listed.
 */
const SIZES: readonly ButtonSize[] = ['xxs', 'xs', 'sm', 'md', 'lg', 'xl']

export function Buttons({ words }: SectionProps) {
  // Becomes table rows below: ['danger', words.remove] turns into a row named danger whose
  // function draws a danger button reading words.remove.
  const labels: readonly (readonly [ButtonVariant, string])[] = [
    ['primary', words.restore],
    ['default', words.cancel],
    ['subtle', words.cancel],
    ['tinted', words.cancel],
    ['danger', words.remove],
    ['danger-solid', words.remove],
  ]
  return (
    <>
      <StateTable
        rows={[
          ...labels.map(
            ([variant, label]) =>
              [
                variant,
                (state: object) => (
                  <Button variant={variant} {...state}>
                    {label}
                  </Button>
                ),
              ] as const,
          ),
          ['icon', (state) => <IconButton of="copy" label="Copy" {...state} />],
          [
            'send',
            (state) => <IconButton of="arrowUp" variant="primary" label="Send" {...state} />,
          ],
        ]}
      />
      <div className="row">
        {SIZES.map((size) => (
          <Button key={size} size={size}>
            {words.retry}
          </Button>
        ))}
      </div>
      <div className="row">
        <Button variant="primary" busy>
          <Spinner />
          {words.saving}
        </Button>
        <Button>
          <Icon of="plus" />
          {words.newTask}
        </Button>
        <Kbd>⌘</Kbd>
        <Kbd>K</Kbd>
        <Kbd>Esc</Kbd>
        <a className="link" href="#link">
          {words.link}
        </a>
      </div>
    </>
  )
}
