import { escapeHtml } from '../../shared/text/escape-html'

/** All that was asked for travels along in the form. */
export const hiddenFields = (request: URLSearchParams): string =>
  Array.from(
    request,
    ([name, value]) =>
      `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(value)}">`,
  ).join('')
