import { PREVIEW_TOKEN_NAME } from '../../../../shared/document-preview'

const DIGEST = /^[A-Za-z\d+/]{43}=$/
const TOKEN = /^[\da-f]{32}$/

/** Every frame has its own, which all its messages carry. */
export const newPreviewToken = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('')

/** The frame runs one script and reaches nothing: no network, no workers, no frames of its own. */
export function previewFramePolicy(digest: string): string {
  if (!DIGEST.test(digest)) throw new Error('previewFramePolicy needs a base64 sha256 digest')
  return [
    "default-src 'none'",
    `script-src 'sha256-${digest}'`,
    "style-src 'unsafe-inline'",
    'img-src blob: data:',
    'font-src data:',
    "media-src 'none'",
    "connect-src 'none'",
    "worker-src 'none'",
    "child-src 'none'",
    "frame-src 'none'",
    "object-src 'none'",
    "manifest-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join('; ')
}

const asAttribute = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;')

interface FrameDocument {
  readonly policy: string
  readonly token: string
  readonly scriptText: string
  readonly scriptSha256: string
}

export function buildPreviewSrcdoc({
  policy,
  token,
  scriptText,
  scriptSha256,
}: FrameDocument): string {
  if (policy !== previewFramePolicy(scriptSha256)) {
    throw new Error('buildPreviewSrcdoc takes only the frame policy for its script')
  }
  if (!TOKEN.test(token)) throw new Error('buildPreviewSrcdoc needs a 128-bit hex token')
  // Anything of this would change on its way through the parser, and the digest with it.
  if (/<\/?script/i.test(scriptText) || scriptText.includes('\0') || scriptText.includes('\r')) {
    throw new Error('buildPreviewSrcdoc needs script text without script tags, NUL or CR')
  }
  return [
    `<meta http-equiv="Content-Security-Policy" content="${asAttribute(policy)}">`,
    '<meta http-equiv="x-dns-prefetch-control" content="off">',
    `<meta name="${PREVIEW_TOKEN_NAME}" content="${token}">`,
    `<script>${scriptText}</script>`,
  ].join('')
}
