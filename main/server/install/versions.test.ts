/*
 * Pins down how versions are ordered, how one is read from uv's listing, and which release is
 * picked from the index.
 */
import { describe, expect, it } from 'vitest'
import {
  compareVersions,
  meetsMinVersion,
  parseInstalledVersion,
  selectLatestPypiVersion,
} from './versions'

describe('server versions', () => {
  // Candidates compare as numbers: rc2 against rc10 gives 2 - 10 = -8, so the sign is -1. A
  // missing segment reads as 0, which makes 1.2 equal to 1.2.0.
  it.each([
    ['0.26.7.23.1rc2', '0.26.7.23.1', -1],
    ['0.26.7.23.1rc2', '0.26.7.23.1rc10', -1],
    ['0.26.7.23.1rc2', '0.26.7.22.1', 1],
    ['0.1.10', '0.1.9', 1],
    ['1.2', '1.2.0', 0],
    ['1rc1.2', '1rc1.1', 1],
    ['0.1.10.dev3', '0.1.10', Number.NaN],
  ])('%s against %s', (a, b, sign) => {
    expect(Math.sign(compareVersions(a, b))).toBe(sign)
  })

  it('a development tail never meets a floor, unless an earlier segment decides', () => {
    // In the second case 26 - 1 = 25 decides at the second segment, before `dev40` is read.
    expect(meetsMinVersion('0.1.10.dev3', '0.1.10')).toBe(false)
    expect(meetsMinVersion('0.26.7.6.4.dev40', '0.1.10')).toBe(true)
  })

  it.each([
    ['\u001b[1mbrisel-server v0.1.6\u001b[0m\n- brisel-server\n', '0.1.6'],
    ['other v9\nbrisel-server v0.26.7.6.4.dev40+g82a1da968\r\n', '0.26.7.6.4'],
    ['brisel-server v0.26.7.23.1rc1', '0.26.7.23.1rc1'],
    ['- brisel-server\n', null],
  ])('reads %j', (listing, version) => {
    expect(parseInstalledVersion(listing)).toBe(version)
  })

  it('picks pre-releases only when asked, and nothing that cannot be installed', () => {
    // 1.2rc1 is yanked, 1.3 has no files, and 1.4.dev3 and 1!2.0 don't fit the accepted pattern.
    // That leaves 1.0 and 1.1rc1.
    const releases = {
      '1.0': [{}],
      '1.1rc1': [{ yanked: false }],
      '1.2rc1': [{ yanked: true }],
      '1.3': [],
      '1.4.dev3': [{}],
      '1!2.0': [{}],
    }
    const pick = (includePrereleases: boolean, all: typeof releases | null = releases) =>
      selectLatestPypiVersion({ infoVersion: '1.0', releases: all, includePrereleases })
    expect(pick(false)).toBe('1.0')
    expect(pick(true)).toBe('1.1rc1')
    expect(pick(true, null)).toBe('1.0')
  })
})
