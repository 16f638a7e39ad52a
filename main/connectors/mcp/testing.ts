import type { RequestListener } from 'node:http'
import { createServer, request, type RequestOptions } from 'node:https'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'
import type { GuardedFetchOptions } from './guarded-fetch'

/** A server for every name below example.com, with a key that opens nothing else. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgJ7kajRvWtJQKRcWT
XEoLnd3aCy/1UxcFQJMozQMbtuGhRANCAASZNfScX6506WxmSBfx0qRJCrf+qoal
6OM619j74jAplRz0Q+t1hcl2Txb2R3exUtgVn9wzr35Ud1YKflLuFNFK
-----END PRIVATE KEY-----
`
const cert = `-----BEGIN CERTIFICATE-----
MIIBmzCCAUCgAwIBAgIBATAKBggqhkjOPQQDAjAdMRswGQYDVQQDDBJCcmlzZWwg
dGVzdCBzZXJ2ZXIwIBcNMjAwMTAxMDAwMDAwWhgPMjEyMDAxMDEwMDAwMDBaMB0x
GzAZBgNVBAMMEkJyaXNlbCB0ZXN0IHNlcnZlcjBZMBMGByqGSM49AgEGCCqGSM49
AwEHA0IABJk19JxfrnTpbGZIF/HSpEkKt/6qhqXo4zrX2PviMCmVHPRD63WFyXZP
FvZHd7FS2BWf3DOvflR3Vgp+Uu4U0UqjbzBtMDsGA1UdEQQ0MDKCDSouZXhhbXBs
ZS5jb22CCWxvY2FsaG9zdIcEfwAAAYcQAAAAAAAAAAAAAAAAAAAAATAPBgNVHRMB
Af8EBTADAQH/MB0GA1UdDgQWBBRezdFsXjhsnhNdK0Ry/InJ4uvSJDAKBggqhkjO
PQQDAgNJADBGAiEAhlMeZhTMCdayVEezZEYuEKbZ5fkhZkjDWvfgfRiWNX8CIQDx
aboldnv5ppD4lZE7mOUTwfywr7OnVSmGUxjJhnMeJA==
-----END CERTIFICATE-----
`

/**
 * Hands the guarded fetch an internet that lies on this machine: every name leads here, and what is
 * served here has a certificate that counts.
 */
export const LOCAL_INTERNET = {
  lookupAll: async () => [{ address: '127.0.0.1', family: 4 }],
  isAllowedAddress: (address) => address === '127.0.0.1',
  request: (options: RequestOptions) => request({ ...options, ca: cert }),
} satisfies GuardedFetchOptions

/** Serves over HTTPS until the test ends. Answers the origin under a name of its own. */
export async function serveOnInternet(name: string, listener: RequestListener): Promise<string> {
  const server = createServer({ key, cert }, listener)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.close()
    server.closeAllConnections()
  })
  return `https://${name}.example.com:${(server.address() as AddressInfo).port}`
}
