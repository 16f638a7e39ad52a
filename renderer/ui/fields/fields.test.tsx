/*
 * Checks how a form field ties its label, ids and messages to a control, and how an input reports
 * typing and key presses. Fields are looked up by their label, so a broken link between label and
 * control fails a test before its later expectations run.
 */
import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { Card } from '../containers/Card'
import { FormField } from './FormField'
import { Input } from './Input'

// Unmounts what a test rendered; otherwise a field labelled Name would still be there when the
// next test looks for one.
afterEach(cleanup)

describe('a form field', () => {
  test('names its control and says what is wrong in place of the help', () => {
    render(
      <FormField label="Address" help="With the port" error="Could not be reached" required>
        <Input aria-describedby="more" />
      </FormField>,
    )
    const field = screen.getByLabelText(/^Address/)
    const error = screen.getByRole('alert')
    expect(error.textContent).toBe('Could not be reached')
    expect(screen.queryByText('With the port')).toBeNull()
    // The control keeps its own description id in front, and the id of the message is added after
    // it.
    expect(field.getAttribute('aria-describedby')).toBe(`more ${error.id}`)
    expect(error.id).toBe(`${field.id}-message`)
    expect(field.getAttribute('aria-invalid')).toBe('true')
    expect(field.getAttribute('aria-required')).toBe('true')
  })

  // An htmlFor on the form field wins over the id of the control: "given" against "own" yields
  // "given", and undefined leaves "own".
  test.each([
    [undefined, 'own', 'own'],
    ['given', 'own', 'given'],
  ])('with the id %s and a control called %s points at %s', (htmlFor, own, expected) => {
    render(
      <FormField label="Name" htmlFor={htmlFor}>
        <Input id={own} />
      </FormField>,
    )
    expect(screen.getByLabelText('Name').id).toBe(expected)
  })

  test('leaves what is no control as it is', () => {
    render(<FormField label="Name">Set by your organization</FormField>)
    expect(screen.getByText('Set by your organization')).toBeTruthy()
  })
})

describe('an input', () => {
  test('tells the text first and stays in the hands of its owner', async () => {
    const heard = vi.fn()
    function Owner() {
      const [text, setText] = useState<string>()
      return (
        <Input
          aria-label="Name"
          value={text}
          trailing="km"
          onChange={(next, event) => {
            heard(next, event.type)
            setText(next.toUpperCase())
          }}
        />
      )
    }
    render(<Owner />)
    // Owner puts the text back in upper case after each key: "a" is stored as "A", so typing b
    // reports "Ab", and the field ends at "AB".
    await userEvent.type(screen.getByLabelText('Name'), 'ab')
    expect(heard.mock.calls).toEqual([
      ['a', 'change'],
      ['Ab', 'change'],
    ])
    expect(screen.getByLabelText<HTMLInputElement>('Name').value).toBe('AB')
  })

  test('keeps the keys of an input method to itself', () => {
    const inside = vi.fn()
    const around = vi.fn()
    render(
      <Card onKeyDown={around}>
        <Input aria-label="Name" onKeyDown={inside} />
      </Card>,
    )
    const field = screen.getByLabelText('Name')
    // Two marks of composing are tried: the isComposing flag, and key code 229 under a key that
    // still reads Enter. Neither press may reach the input's handler or the card around it.
    fireEvent(field, createEvent.keyDown(field, { key: 'Enter', isComposing: true }))
    fireEvent(field, createEvent.keyDown(field, { key: 'Enter', keyCode: 229 }))
    expect(inside).not.toHaveBeenCalled()
    expect(around).not.toHaveBeenCalled()
    fireEvent.keyDown(field, { key: 'Enter' })
    expect(inside).toHaveBeenCalledOnce()
    expect(around).toHaveBeenCalledOnce()
  })
})
