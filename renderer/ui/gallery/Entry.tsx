/*
 * Shows form fields in their various states, plus a textarea in a fieldset. The name, address and
 * instructions can be edited because their text is held here and handed back through onChange; the
 * other samples are fixed pictures.
 */
import { useState } from 'react'
import { Fieldset, FormField, Icon, Input, Kbd, Textarea } from '..'
import type { SectionProps } from './samples'

export function Entry({ words }: SectionProps) {
  const [name, setName] = useState('Workshop server')
  const [address, setAddress] = useState('http://10.0.4.7')
  // The words are read on the first render only, so words that change later leave this text as it
  // was.
  const [text, setText] = useState(words.instructionsText)
  // Samples without onChange keep what they are given. Input turns a missing value into an empty
  // string, so their placeholder stays in view even when somebody types.
  return (
    <>
      <div className="two">
        <FormField label={words.name} help={words.nameHelp} required>
          <Input value={name} onChange={setName} />
        </FormField>
        <FormField label={words.address} error={words.addressError}>
          <Input variant="mono" value={address} onChange={setAddress} />
        </FormField>
        <FormField label="Focus">
          <Input className="is-focus" value={words.question} />
        </FormField>
        <FormField label="Hover">
          <Input className="is-hover" placeholder="Verdile" />
        </FormField>
        <FormField label="Disabled" optional>
          <Input disabled placeholder={words.locked} />
        </FormField>
        <FormField label="Addons">
          <Input
            placeholder={words.search}
            leading={<Icon of="search" size={14} />}
            trailing={<Kbd>/</Kbd>}
          />
        </FormField>
        <FormField label="Small">
          <Input size="sm" placeholder={words.search} />
        </FormField>
        <FormField label="Small, addons">
          <Input size="sm" disabled leading={<Icon of="search" size={14} />} value="churn" />
        </FormField>
      </div>
      <Fieldset legend={words.instructions}>
        <Textarea aria-label={words.instructions} value={text} onChange={setText} />
      </Fieldset>
    </>
  )
}
