/*
 * Runs invite and script links through a table of inputs: codes and ids are trimmed and escaped,
 * and blank ones add no query.
 */
import { expect, test } from 'vitest'
import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'
import { buildInviteLink, buildScriptShareLink } from './siteLinks.ts'

test.each([
  [buildInviteLink(' ab&1 '), `${OFFICIAL_SITE_ORIGIN}/?code=AB%261`],
  [buildInviteLink(' '), OFFICIAL_SITE_ORIGIN],
  [buildScriptShareLink(' a/b ', 'https://site.example'), 'https://site.example/app/?script=a%2Fb'],
  [buildScriptShareLink(' '), ''],
])('link %#', (link, expected) => {
  expect(link).toBe(expected)
})
