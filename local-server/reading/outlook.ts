import MsgReader from '@kenjiuno/msgreader'
import type { FieldsData } from '@kenjiuno/msgreader'
import type { DocumentText } from './document-text'
import type { ReadHeld } from './held-files'
import { letterText, mailbox } from './letter'

/** Node hands over the whole module as its default, and the tests' runner the class in it. */
const { default: Reader = MsgReader } = MsgReader as typeof MsgReader & {
  readonly default?: typeof MsgReader
}

/** A letter as Outlook saves it. Null for what other programs keep in the same form. */
export async function readOutlook(bytes: Buffer, readHeld: ReadHeld): Promise<DocumentText | null> {
  const reader = new Reader(new Uint8Array(bytes).buffer)
  const letter = reader.getFileData()
  return letter.messageClass ? readLetter(reader, letter, readHeld) : null
}

async function readLetter(
  reader: MsgReader,
  letter: FieldsData,
  readHeld: ReadHeld,
): Promise<DocumentText> {
  const { attachments = [], recipients = [], html } = letter
  const toWhom = (type: string) =>
    recipients
      .filter(({ recipType = 'to' }) => recipType === type)
      .map(({ name, smtpAddress, email }) => mailbox(name, smtpAddress ?? email))
      .join(', ')
  const held = await readHeld(
    attachments
      .filter(({ attachmentHidden }) => !attachmentHidden)
      .map((one) => reader.getAttachment(one))
      .map(({ fileName, content }) => ({ name: fileName, bytes: content })),
  )
  const text = letterText(
    {
      from: mailbox(letter.senderName, letter.senderSmtpAddress ?? letter.senderEmail),
      to: toWhom('to'),
      cc: toWhom('cc'),
      date: letter.clientSubmitTime ?? letter.messageDeliveryTime ?? '',
      subject: letter.subject ?? '',
      text: letter.body ?? '',
      html: letter.bodyHtml ?? (html ? Buffer.from(html).toString() : ''),
    },
    held.text,
  )
  return { text, around: '', isCut: held.isCut }
}
