import { escapeHtml } from '../../../shared/text/escape-html'
import { roomPage } from '../../../shared/web-page/room-page'
import { hiddenFields } from '../hidden-fields'

/** Who can be connected. Two, so that a service can have a second account. */
export const PEOPLE = [
  { name: 'Alex Reed', email: 'alex@example.com' },
  { name: 'Nordlicht Bakery', email: 'hello@nordlicht.example' },
] as const

/** Asks which account the app may use. All that it asked for travels along in the form. */
export function consentPage(request: URLSearchParams): string {
  const service = request.get('service') ?? 'This service'
  const people = PEOPLE.map(
    ({ name, email }) =>
      `<button name="email" value="${email}"><b>${name}</b><span>${email}</span></button>`,
  )
  return roomPage({
    title: service,
    body: `<p>Which account may Brisel use?</p>
<form method="post" action="authorize">${hiddenFields(request)}${people.join('')}<button name="refuse" value="1"><b>Don’t allow</b></button></form>
<p>This page stands in for ${escapeHtml(service)} while you try the app. Nothing leaves this machine.</p>`,
  })
}
