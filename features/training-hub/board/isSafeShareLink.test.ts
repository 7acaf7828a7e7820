/*
 * Runs isSafeShareLink over allowed and refused links, with a fixed page address in place of the
 * browser's.
 */
import { expect, test } from 'vitest'
import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'
import { isSafeShareLink } from './isSafeShareLink.ts'

/**
 * Base for relative links: 'poster.png' becomes /app/poster.png on this host and counts as the
 * same site.
 */
const HERE = 'https://workspace.example/app/'
/**
 * Taken from the setting, so the cases follow a change of the official origin.
 */
const { host } = new URL(OFFICIAL_SITE_ORIGIN)

test.each([
  [`${OFFICIAL_SITE_ORIGIN}/?code=AB12`, true],
  [`//${host}/join`, true],
  ['poster.png', true],
  ['/app/?share=1', true],
  ['', false],
  ['  ', false],
  ['//elsewhere.example/', false],
  ['/api/v1/drills', false],
  ['javascript:alert(1)', false],
  // A browser reads these like the two above.
  ['java\tscript:alert(1)', false],
  ['\\\\elsewhere.example', false],
  ['/\\elsewhere.example', false],
  [`https://${host}@elsewhere.example/`, false],
])('%j may be shared: %s', (link, isSafe) => {
  expect(isSafeShareLink(link, HERE)).toBe(isSafe)
})
