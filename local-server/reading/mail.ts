import PostalMime from 'postal-mime'
import type { Address, Attachment, Email } from 'postal-mime'
import type { DocumentText } from './document-text'
import type { ReadHeld } from './held-files'
import { letterText, mailbox } from './letter'

/** Above each letter of a mailbox stands when it came. */
const NEXT_LETTER = /^From \S+ .*\d\r?\n(?=[\w-]+:)/m

/** What letters say, with the files that came with them. */
export async function readMails(bytes: Buffer, readHeld: ReadHeld): Promise<DocumentText> {
  const letters = bytes
    .toString('latin1')
    .split(NEXT_LETTER)
    .filter((letter) => letter.trim() !== '')
  const texts: string[] = []
  let isCut = false
  for (const letter of letters) {
    const mail = await PostalMime.parse(Buffer.from(letter, 'latin1'))
    const held = await readHeld(mail.attachments.filter(isSent).map(heldFile))
    isCut ||= held.isCut
    texts.push(letterText(letterOf(mail), held.text))
  }
  return { text: texts.join('\n\n---\n\n'), around: '', isCut }
}

/** What belongs to the text itself is mostly a logo, or the looks of a page. */
const isSent = ({ related, mimeType }: Attachment) =>
  !related || !/^(?:image|font)\/|css$|javascript$/.test(mimeType)

const heldFile = ({ filename, mimeType, content }: Attachment) => ({
  name: filename ?? mimeType,
  bytes: typeof content === 'string' ? Buffer.from(content) : new Uint8Array(content),
})

const letterOf = ({
  from,
  to = [],
  cc = [],
  subject = '',
  text = '',
  html = '',
  headers,
}: Email) => ({
  from: from ? named(from) : '',
  to: to.map(named).join(', '),
  cc: cc.map(named).join(', '),
  // As it was where the letter was written.
  date: headers.find(({ key }) => key === 'date')?.value ?? '',
  subject,
  text,
  html,
})

const named = ({ name, address, group }: Address): string =>
  group ? `${name}: ${group.map(named).join(', ')}` : mailbox(name, address)
