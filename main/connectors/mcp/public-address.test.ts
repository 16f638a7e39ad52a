import { expect, test } from 'vitest'
import { isIpLiteralHost, isPublicAddress } from './public-address'

const publicOnes = `
  100.63.255.255 100.128.0.1 172.32.0.1 198.20.0.1 203.0.114.1 8.8.8.8 [8.8.8.8]
  ::ffff:203.0.114.1 ::FFFF:cb00:7201 2400::1 [2606:4700::1111]`
const others = `
  10.1.2.3 127.0.0.1 169.254.169.254 100.64.0.1 100.127.255.255 172.31.255.255 192.0.0.8 198.19.255.255
  0.0.0.0 224.0.0.1 255.255.255.255 [127.0.0.1]
  :: ::1 [::1] ::ffff:127.0.0.1 ::ffff:7f00:1 0:0:0:0:0:ffff:7f00:1 0:0:0:0:0:ffff:8.8.8.8 ::127.0.0.1
  64:ff9b::a00:1 64:ff9b:1::a00:1 2001::1 2001:db8::1 2002:a00:1:: 3fff::1 5f00::1 fe80::1 fe80::1%eth0
  2400::1%eth0 fd00::1 fec0::1 ff02::1
  example.com localhost 999.1.1.1 ::ffff:999.1.1.1 1.2.3 2130706433 0x7f.1 [] [[8.8.8.8]]`
const split = (text: string) => text.trim().split(/\s+/)

test('only addresses of the public internet are public, however they are written', () => {
  expect(split(publicOnes).filter((address) => !isPublicAddress(address))).toEqual([])
  expect([...split(others), '', ' 8.8.8.8'].filter(isPublicAddress)).toEqual([])
})

test('a host is told from an address', () => {
  expect(['1.2.3.4', '[::1]'].every(isIpLiteralHost)).toBe(true)
  expect(['example.com', '1.2.3.4.example.com', 'face.b00c'].some(isIpLiteralHost)).toBe(false)
})
