/*
 * Checks how canvas font texts are built and how long the interface font's family is remembered.
 */
import { afterEach, expect, test } from 'vitest'
import {
  canvasFont,
  getUiFontFamily,
  provideUiFontFamily,
  resetUiFontFamilyCache,
  UI_FONT_FALLBACK,
} from './canvasFont.ts'

// The provider and its cache belong to the module, so a family left by one test would reach the
// next.
afterEach(() => provideUiFontFamily(() => ''))

test.each([
  [700, 600],
  ['bold', 600],
  [550, 500],
  ['normal', 400],
  [300, 400],
] as const)('weight %s is drawn as %i', (asked, drawn) => {
  expect(canvasFont(14, asked)).toBe(`${drawn} 14px ${UI_FONT_FALLBACK}`)
})

test('the fallback serves until the family is known, which then holds until a reset', () => {
  let family = ''
  provideUiFontFamily(() => family)
  expect(getUiFontFamily()).toBe(UI_FONT_FALLBACK)
  // Blanks and line breaks, as a style sheet may contain, shrink to single blanks.
  family = ' "Plex",\n  serif'
  expect(getUiFontFamily()).toBe('"Plex", serif')
  family = 'Other'
  expect(getUiFontFamily()).toBe('"Plex", serif')
  resetUiFontFamilyCache()
  expect(getUiFontFamily()).toBe('Other')
})
