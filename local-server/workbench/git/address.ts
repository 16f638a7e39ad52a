import { isAbsolute } from 'node:path'

/** Of a repository elsewhere, or a folder. Git can be told to run programs by other addresses. */
export const isAddress = (address: string): boolean =>
  isAbsolute(address) || /^(https:\/\/|ssh:\/\/|[\w.-]+@[\w.-]+:)\S+$/i.test(address)

/** Some people keep the key in it with which they sign in. */
export const withoutKey = (address: string): string =>
  address.replace(/^(https?:\/\/)[^/@]*@/i, '$1')
