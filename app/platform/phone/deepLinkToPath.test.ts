/*
 * Lists outside links with the page address each becomes, or null where none fits.
 */
import { expect, test } from 'vitest'
import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'
import { deepLinkToPath } from './deepLinkToPath.ts'

test.each([
  ['kestrune://app/?symbol=AAPL#top', '/app?symbol=AAPL#top'],
  ['lanqisou://app', '/app'],
  ['kestrune://indicator/', '/indicator'],
  [`${OFFICIAL_SITE_ORIGIN}/app/?script=7`, '/app?script=7'],
  [`${OFFICIAL_SITE_ORIGIN}//elsewhere.example`, null],
  ['https://elsewhere.example/app', null],
  ['kestrune://admin', null],
  ['ftp://app', null],
  ['no link', null],
])('%s leads to %s', (link, path) => {
  expect(deepLinkToPath(link)).toBe(path)
})
