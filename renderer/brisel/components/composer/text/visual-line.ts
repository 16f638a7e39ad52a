/** Whether two places of a composer's text stand in one line as people see it: a long sentence has several. */
export function isOneLine(field: HTMLTextAreaElement, from: number, to: number): boolean {
  const { value } = field
  // A text area doesn't tell where it has broken its lines. A copy breaks them alike.
  const copy = document.createElement('div')
  copy.className = 'composer-textarea-overlay'
  const text = document.createElement('div')
  const ends = [document.createElement('span'), document.createElement('span')] as const
  text.append(value.slice(0, from), ends[0], value.slice(from, to), ends[1], value.slice(to))
  copy.append(text)
  field.after(copy)
  const isOne = ends[0].offsetTop === ends[1].offsetTop
  copy.remove()
  return isOne
}
