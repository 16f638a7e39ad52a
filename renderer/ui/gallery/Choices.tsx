/*
 * Shows checkboxes, switches, radios and segmented controls, first in a table of states and then
 * as groups that can be used. Some groups are controlled by state held here, while others start
 * from a default and keep their own choice. The state affects nothing beyond these samples.
 */
import { useState } from 'react'
import { Checkbox, Icon, Radio, RadioGroup, SegmentedControl, Switch } from '..'
import type { SectionProps } from './samples'
import { StateTable } from './states'

export function Choices({ words }: SectionProps) {
  // Controls the two card radios, so its values must match theirs, "auto" and "ask". The effort
  // radios below have only a defaultValue and report nothing here.
  const [mode, setMode] = useState('auto')
  // Read by the light and dark control alone; choosing "light" changes which option is marked and
  // no other sample in this section.
  const [theme, setTheme] = useState('dark')
  // Shared by the md and sm segmented controls, so choosing high in either one marks it in both.
  // The effort radios also start at "low" but are not tied to it.
  const [level, setLevel] = useState('low')
  // In the table, a radio is selected through its group: the group's defaultValue "on" equals the
  // radio's value, and changing one without the other would leave it unselected. The state's props
  // go to the radio, not to the group around it.
  return (
    <>
      <StateTable
        rows={[
          ['checkbox', (state) => <Checkbox aria-label="Off" {...state} />],
          ['checked', (state) => <Checkbox aria-label="On" defaultChecked {...state} />],
          ['mixed', (state) => <Checkbox aria-label="Some" indeterminate {...state} />],
          ['small', (state) => <Checkbox aria-label="Small" size="sm" defaultChecked {...state} />],
          ['switch', (state) => <Switch aria-label="Off" {...state} />],
          ['switch, on', (state) => <Switch aria-label="On" defaultChecked {...state} />],
          [
            'switch, small',
            (state) => <Switch aria-label="On" size="sm" defaultChecked {...state} />,
          ],
          [
            'radio',
            (state) => (
              <RadioGroup aria-label="Radio" defaultValue="on">
                <Radio value="on" aria-label="On" {...state} />
              </RadioGroup>
            ),
          ],
        ]}
      />
      <RadioGroup aria-label={words.autopilot} className="two" value={mode} onValueChange={setMode}>
        <Radio value="auto" variant="card">
          {words.autopilot}
          <span className="radio-hint">{words.autopilotHint}</span>
        </Radio>
        <Radio value="ask" variant="card">
          {words.askFirst}
          <span className="radio-hint">{words.askFirstHint}</span>
        </Radio>
      </RadioGroup>
      <RadioGroup aria-label={words.effort} className="row" defaultValue="low">
        <Radio value="low">{words.low}</Radio>
        <Radio value="medium" size="sm">
          {words.medium}
        </Radio>
        <Radio value="high" indicator="end">
          {words.high}
        </Radio>
        <Radio value="off" disabled>
          {words.locked}
        </Radio>
      </RadioGroup>
      <div className="row">
        <SegmentedControl
          aria-label={words.light}
          value={theme}
          onValueChange={setTheme}
          options={[
            { value: 'light', label: words.light, icon: <Icon of="sun" size={14} /> },
            { value: 'dark', label: words.dark, icon: <Icon of="moon" size={14} /> },
          ]}
        />
        {(['md', 'sm'] as const).map((size) => (
          <SegmentedControl
            key={size}
            size={size}
            aria-label={words.effort}
            value={level}
            onValueChange={setLevel}
            options={[
              { value: 'low', label: words.low },
              { value: 'medium', label: words.medium },
              { value: 'high', label: words.high, tooltip: words.highHint },
            ]}
          />
        ))}
        <SegmentedControl
          disabled
          size="sm"
          aria-label={words.locked}
          value="on"
          options={[
            { value: 'off', label: words.low },
            { value: 'on', label: words.high },
          ]}
        />
      </div>
    </>
  )
}
