/*
 * Checks the rules for files that need credentials: which name a download gets, which addresses
 * may be asked with a token, and which types are shown instead of saved.
 */
import { expect, test } from 'vitest'
import { assertApiFileUrl, filenameFromContentDisposition, isViewable } from './auth-files'

// A UTF-8 filename* wins over the plain name, another charset falls back to it, and only the last
// part of a path stays.
test.each([
  [`attachment; filename*=UTF-8''My%20list.csv; filename="x"`, 'My list.csv'],
  [`attachment; filename*=latin1''a; filename="b.txt"`, 'b.txt'],
  [String.raw`attachment; FileName="say \"hi\".txt"`, 'say "hi".txt'],
  ['attachment; filename=../../etc/passwd', 'passwd'],
  [`attachment; filename*=UTF-8''..%5C..%5Cevil.exe`, 'evil.exe'],
  ['attachment', 'download'],
  [null, 'download'],
])('%s names %s', (header, name) => expect(filenameFromContentDisposition(header)).toBe(name))

test('credentials of a hosted page go to its API alone', () => {
  const hosted = { isWeb: true, getApiOrigin: () => 'https://app.example' }
  const allowed = (url: string) => () => assertApiFileUrl(url, hosted as never)
  expect(allowed('/api/v1/files/a')).not.toThrow()
  expect(allowed('/api/v1')).not.toThrow()
  // Addresses are resolved before they are compared: "/api/v1/../../a" becomes "/a", and
  // "/api/v10/a" lacks the slash after "v1".
  for (const url of [
    'https://other.example/api/v1/a',
    '/api/v10/a',
    '/api/v1/../../a',
    '//other.example/api/v1/',
  ]) {
    expect(allowed(url), url).toThrow('outside the Brisel API')
  }
  expect(allowed('https://')).toThrow('invalid file URL')
})

test('a picture that can run scripts is saved, not shown', () => {
  const shows = (type: string) => isViewable(new Blob([], { type }))
  expect(['image/png', 'text/plain;charset=utf-8', 'video/mp4'].every(shows)).toBe(true)
  // A blob without a type is saved too.
  expect(['image/svg+xml', 'text/html', ''].some(shows)).toBe(false)
})
