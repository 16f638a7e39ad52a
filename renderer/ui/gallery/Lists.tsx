/*
 * Shows lists that can be searched: comboboxes over shared groups, and a command list with its own
 * query. A popover sits among them. The chosen model and the query are held here, while the groups
 * and found items are built anew from the words on each render.
 */
import { useState } from 'react'
import {
  Badge,
  Button,
  Combobox,
  type ComboboxGroup,
  Command,
  CommandFooter,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  Icon,
  Kbd,
  Popover,
} from '..'
import type { SectionProps } from './samples'

interface Found {
  readonly id: string
  readonly title: string
}

/**
 * The value identifies the group and serves as its React key; the text shown above the items comes
 * from the label given to CommandGroup.
 */
interface FoundGroup {
  readonly value: string
  readonly items: readonly Found[]
}

export function Lists({ words }: SectionProps) {
  const [model, setModel] = useState('sable-2')
  // Only the text of the query lives here. The items are passed on whole, with itemToStringValue
  // naming the title as the text that stands for an item.
  const [query, setQuery] = useState('')
  // The second group is generated to make the list long: n runs from 0 to 13, giving "local-0"
  // labelled Workshop 1 up to "local-13" labelled Workshop 14. At n = 3 the option "local-3",
  // Workshop 4, is disabled.
  const groups: readonly ComboboxGroup[] = [
    {
      key: 'a',
      name: 'Verdile',
      items: [
        { value: 'sable-2', label: 'Sable 2', note: words.medium },
        { value: 'sable-2-mini', label: 'Sable 2 mini', note: words.low, tag: 'new' },
        { value: 'sable-pro', label: 'Sable Pro', icon: <Icon of="sparkles" size={14} /> },
      ],
    },
    {
      key: 'b',
      name: words.locked,
      items: Array.from({ length: 14 }, (_, n) => ({
        value: `local-${n}`,
        label: `Workshop ${n + 1}`,
        disabled: n === 3,
      })),
    },
  ]
  // The title doubles as the id, and the id as the React key, so the three texts must differ from
  // one another.
  const found: readonly FoundGroup[] = [
    {
      value: 'tasks',
      items: [words.instructionsText, words.info, words.question].map((title) => ({
        id: title,
        title,
      })),
    },
  ]
  // A group without a name, whose one option is disabled but carries a button. The tabIndex of -1
  // takes that button out of the Tab order.
  const outOfReach: ComboboxGroup = {
    key: 'c',
    items: [
      {
        value: 'sable-max',
        label: 'Sable Max',
        disabled: true,
        action: (
          <Button size="xxs" tabIndex={-1}>
            {words.link}
          </Button>
        ),
      },
    ],
  }
  // Spread before a sample's own props, so the second combobox can replace the groups and the
  // value. Its "somewhere-else" matches none of the options, and since that value is fixed, a
  // choice made there sets the model and shows in the first combobox instead.
  const shared = { groups, value: model, onValueChange: setModel, ariaLabel: words.effort }
  return (
    <>
      <div className="two">
        <Combobox {...shared} menuLabel={words.effort} />
        <Combobox
          {...shared}
          data-test="with-actions"
          groups={[outOfReach, ...groups]}
          value="somewhere-else"
          footer={
            <Button size="xs" variant="subtle">
              {words.newTask}
            </Button>
          }
        />
      </div>
      <div className="row">
        <Combobox {...shared} variant="pill" />
        <Combobox {...shared} variant="quiet" value="" />
        <Popover
          title={words.allowance}
          trigger={<Button data-test="popover">{words.state}</Button>}
          arrow
        >
          {words.allowanceText}
        </Popover>
      </div>
      <div className="framed">
        <Command<Found>
          items={found}
          value={query}
          onValueChange={setQuery}
          itemToStringValue={(item) => item.title}
        >
          <CommandInput
            aria-label={words.search}
            placeholder={words.search}
            leading={<Icon of="search" />}
            trailing={<Kbd>Esc</Kbd>}
          />
          <CommandList<FoundGroup>>
            {(group) => (
              <CommandGroup<Found> key={group.value} items={group.items} label={words.search}>
                {(item) => (
                  <CommandItem key={item.id} value={item}>
                    <Icon of="chat" />
                    <span className="option-text">{item.title}</span>
                    <Badge size="xs" variant="muted">
                      {words.draft}
                    </Badge>
                  </CommandItem>
                )}
              </CommandGroup>
            )}
          </CommandList>
          <CommandFooter>
            <Kbd>↵</Kbd> {words.restore}
          </CommandFooter>
        </Command>
      </div>
    </>
  )
}
