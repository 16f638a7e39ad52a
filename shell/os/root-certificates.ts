/*
 * Collects the system's certificates as one text, from a keychain tool, a PowerShell script or a
 * bundle file, and cuts it into single PEM blocks. If a source is missing the list is empty;
 * duplicates stay.
 */
import { readFile } from 'node:fs/promises'
import { run, runPowerShell } from './run'

/** Each Linux keeps all its authorities in one file; the first that is there counts. */
const bundles = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/ca-trust/extracted/pem/tls-ca-bundle.pem',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
]

/** The certificate authorities that this system trusts, those of an administrator included. */
export async function rootCertificates(files = bundles): Promise<readonly string[]> {
  // Base64 has no hyphen, so a match can't run on into the next certificate, and names between the
  // blocks fall away.
  return (
    (await readAll(files)).match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? []
  )
}

async function readAll(files: readonly string[]): Promise<string> {
  if (process.platform === 'darwin') {
    const keychains = [
      '/System/Library/Keychains/SystemRootCertificates.keychain',
      '/Library/Keychains/System.keychain',
    ]
    return (await run(['security', 'find-certificate', '-a', '-p', ...keychains]))?.output ?? ''
  }
  if (process.platform === 'win32') return (await runPowerShell(readOnWindows))?.output ?? ''
  for (const file of files) {
    const text = await readFile(file, 'utf8').catch(() => null)
    // A file that can be read ends the search, even one without certificates.
    if (text !== null) return text
  }
  return ''
}

/**
 * Writes the same PEM frame as the other systems, so one pattern fits all.
 */
const readOnWindows = `
  Get-ChildItem Cert:\\LocalMachine\\Root, Cert:\\CurrentUser\\Root | ForEach-Object {
    '-----BEGIN CERTIFICATE-----'
    [Convert]::ToBase64String($_.RawData, 'InsertLineBreaks')
    '-----END CERTIFICATE-----'
  }`
