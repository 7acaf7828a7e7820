/*
 * Checks the rules behind the indicator settings without mounting a component: reading typed
 * numbers, suggesting periods, resolving a source, editing line looks, and translating names.
 * Instances come from the catalogue and pass through the same pure functions in sequence, so one
 * test can follow a look through several edits. Colours are mostly compared after the chart's own
 * mapping, since a stored colour and the drawn one may differ. The texts depend on the current
 * language, which is shared state, so the tests that read them await speak first.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { indicatorColors } from '#chart/engine/color/indicatorColors.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { finalizeIndicatorParams, migrateLegacyPeriods } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { AVAILABLE_INDICATORS, getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'
import { CLASSIC_DARK_THEME, THEMES } from '#packages/core/theme/themes.ts'
import { isFreeParamKey, readNumber, suggestPeriod, usedSourceOf } from './input/paramRules.ts'
import { withColorsFor, withLineStyle, withoutGoneLines } from './style/lineStyles.ts'
import { styleRowsOf } from './style/styleRows.ts'
import { splitLabelSuffix, translateWording } from './texts/translateWording.ts'
import { WORDING_KEYS } from './texts/wordingKeys.ts'

/**
 * The tests below rely on this type having a period list and four catalogue colours.
 */
const MA = getIndicatorMeta('MA')!

// Number alone would read "0x10" as 16, so the pattern has to refuse it first. The 400 nines do
// match the pattern but overflow to Infinity, which the finite check turns into undefined.
// Full-width digits become plain ones through NFKC.
test.each([
  ['', undefined],
  ['-', undefined],
  ['0x10', undefined],
  ['1,000', undefined],
  ['9'.repeat(400), undefined],
  ['1e3', 1000],
  ['12,5', 12.5],
  [' １２．５', 12.5],
  ['−60', -60],
])('"%s" reads as %s', (text, value) => {
  expect(readNumber(text)).toBe(value)
})

// In the last row no suggestion exceeds 500, so the larger of 505 and 750 is tried; 750 is taken,
// which leaves 751. With 500 as both the last period and the maximum, the search steps to 501 and
// gives up.
test.each([
  { periods: [5, 10, 20, 60], max: 9999, next: 90 },
  { periods: [250], max: 500, next: 500 },
  { periods: [500], max: 500, next: undefined },
  { periods: [750, 500], max: 9999, next: 751 },
])('after $periods up to $max comes $next', ({ periods, max, next }) => {
  expect(suggestPeriod(periods, max)).toBe(next)
})

// "constructor" fits the key pattern and is refused only because the "in" operator also finds
// inherited names. "periods" is refused as a default parameter of the type, "taken" as one already
// set.
test('a manual parameter needs a name of its own', () => {
  const names = ['', 'periods', '__proto__', 'constructor', 'taken', 'fastLimit']
  expect(names.filter((name) => isFreeParamKey(name, MA, { taken: 1 }))).toEqual(['fastLimit'])
})

// The expected lists show that the order typed is kept, while the repeated 10 and the 0 drop out
// and 7.6 rounds to 8. Numbered periods are ordered by their number, not by their place in the
// record.
test('records are finished without the keys of older versions', () => {
  expect(finalizeIndicatorParams('MA', { periods: [10, 5, 10, 0, 7.6], period1: 3 })).toEqual({ periods: [10, 5, 8] })
  expect(finalizeIndicatorParams('MACD', { period: 9, fast: 500 })).toEqual({ fast: 100 })
  expect(migrateLegacyPeriods('MA', { period3: 30, period1: 10 })['periods']).toEqual([10, 30])
})

// The chain from RSI is RSI, MACD and stops before RSI would come again. MACD is its last link and
// falls back to the close, while RSI keeps MACD, its lower-case source being normalised. Alone in
// the list, RSI has no input and also uses the close.
test('the source shown is the one that the chart uses', () => {
  const circle = [
    createIndicatorInstance('RSI', { source: 'macd' }),
    createIndicatorInstance('MACD', { source: 'RSI' }),
  ]
  expect(circle.map((indicator) => usedSourceOf(indicator, circle))).toEqual(['MACD', 'close'])
  expect(usedSourceOf(circle[0]!, circle.slice(0, 1))).toBe('close')
})

// The chosen colour equals the catalogue's, so it is stored in another spelling to escape the
// calmer mapping; hence the comparison by parsed value. The fifth line has no catalogue colour and
// takes the fallback at index 4.
test('an edit writes one colour, and a chosen one is drawn as it is even where the catalogue has the same', () => {
  const { style } = createIndicatorInstance('MA')
  const { colors } = withLineStyle(style, MA, 0, { color: MA.defaultColors[0]! })
  const drawn = indicatorColors('MA', colors, CLASSIC_DARK_THEME)
  expect(parseRgba(drawn[0]!)).toEqual(parseRgba('#f5a623'))
  expect(drawn.slice(1)).toEqual(['#5b8def', '#c8738f', '#9877b5'])
  expect(withColorsFor(style, MA, { periods: [1, 2, 3, 4, 5] }).colors).toEqual([...MA.defaultColors, '#00bcd4'])
})

// Width and visibility are written as lists for all four lines, so dropping a period must cut the
// same place out of each list that exists.
test('a period that goes takes its look along, and the others keep theirs', () => {
  const { style } = createIndicatorInstance('MA')
  const wide = withLineStyle(style, MA, 1, { lineWidth: 3, lineStyle: 'dashed' })
  const hidden = withLineStyle(wide, MA, 3, { visible: false })
  const [before, after] = [{ periods: [5, 10, 20, 60] }, { periods: [5, 10, 20] }]
  const left = withoutGoneLines(hidden, MA, before, after)
  expect(left).toMatchObject({ lineVisibility: [true, true, true], lineWidths: [1, 3, 1] })
  const drawn = (shown: IndicatorStyle) => indicatorColors('MA', shown.colors, CLASSIC_DARK_THEME)
  // The first period goes this time, so the look of 10 moves from the second place to the first,
  // with its width of 3 and its dashes.
  const fewer = withoutGoneLines(left, MA, after, { periods: [10, 20] })
  expect({ widths: fewer.lineWidths, dashes: fewer.lineStyles, colors: drawn(fewer) }).toEqual({
    widths: [3, 1],
    dashes: ['dashed', 'solid'],
    colors: drawn(style).slice(1, 3),
  })
  // The catalogue's third colour is still worn by the line of 20, now in second place, so the line
  // of 30 must get a different one.
  const more = drawn(withColorsFor(fewer, MA, { periods: [10, 20, 30] }))
  expect(new Set(more).size, `the new line differs among ${more.join()}`).toBe(3)
  // The list is as long as before, though 60 has become a second 10 for the moment. The very same
  // object must come back, or the look of the fourth line would be lost while typing.
  expect(withoutGoneLines(hidden, MA, before, { periods: [5, 10, 20, 10] }), 'a field in typing').toBe(hidden)
})

// Removing the first line shifts the others to places with different catalogue colours, where an
// unconverted colour would be drawn differently.
test.each(Object.values(THEMES))('every line keeps its colour when the first of five goes, in $name', (theme) => {
  const [before, after] = [{ periods: [5, 10, 20, 60, 90] }, { periods: [10, 20, 60, 90] }]
  const five = withColorsFor(createIndicatorInstance('MA').style, MA, before)
  // Somebody has chosen for the second line what the catalogue has for the first, where it is drawn calmer.
  const chosen = withLineStyle(five, MA, 1, { color: MA.defaultColors[0]! })
  for (const style of [five, chosen]) {
    // Colours are compared parsed because a moved line may store its colour in another spelling.
    const drawn = ({ colors }: IndicatorStyle) => indicatorColors('MA', colors, theme).map((color) => parseRgba(color))
    expect(drawn(withoutGoneLines(style, MA, before, after))).toEqual(drawn(style).slice(1))
  }
})

// Both sides count distinct colours, so a colour that the catalogue itself repeats is no failure;
// only two different ones drawn alike are.
test.each(Object.values(THEMES))('lines that differ in the catalogue still differ in $name', (theme) => {
  const merged = AVAILABLE_INDICATORS.filter(({ type, defaultColors }) => {
    return new Set(indicatorColors(type, defaultColors, theme)).size < new Set(defaultColors).size
  })
  expect(merged.map(({ type }) => type)).toEqual([])
})

test.each(['en', 'ko', 'ja', 'zh-TW', 'zh-CN'] as const)('%s has every text of the catalogue', async (locale) => {
  await speak(locale)
  const texts = [
    ...[...INDICATOR_INFO_TEXTS.values()].flatMap(({ name, brief, usage }) => [name, brief, usage]),
    ...AVAILABLE_INDICATORS.flatMap((entry) => [
      ...[
        ...entry.paramsMeta.flatMap(({ label, description = '', unit = '' }) => [label, description, unit]),
        ...(entry.presets ?? []).map(({ name }) => name),
      ].map((wording) => translateWording(wording, t)),
      ...styleRowsOf(entry, entry.defaultParams, t).map(({ label }) => label),
    ]),
  ]
  // "Ui." betrays a translation key shown in place of its text. Han characters betray untranslated
  // wording only in English and Korean, since Japanese and Chinese use them too.
  const foreign = locale === 'en' || locale === 'ko' ? /\p{Script=Han}|Ui\./u : /Ui\./
  expect(texts.filter((text) => foreign.test(text))).toEqual([])
})

test('a word of the catalogue has its own text, which in Chinese is the word itself', async () => {
  await speak('zh-CN')
  const plain = (text: string) => text.replaceAll(' ', '')
  // Words that are partly English, such as "Secondary RSI", are translated.
  const chinese = Object.keys(WORDING_KEYS).filter((wording) => !/[A-Z][a-z]/.test(wording))
  // With an empty list the next check would pass without testing anything.
  expect(chinese.length).toBeGreaterThan(0)
  expect(chinese.filter((wording) => plain(translateWording(wording, t)) !== plain(wording))).toEqual([])
})

// Joining the labels checks their number and order along with the wording.
test.each([
  ['AO', 'Growing bars, Shrinking bars'],
  ['NETVOL', 'Rising, Falling'],
  ['SQUEEZE', 'Bars above zero, Bars below zero, Squeeze dots'],
  ['HALFTREND', 'Up, Down, Rising channel, Falling channel'],
  ['WADDAH', 'Rising, Falling, Explosion'],
  ['POCKETVOL', 'Pocket pivot, Heavy rise, Heavy fall, Dried up, Other bars'],
  ['MKTBREADTH', 'Line, Bars below zero'],
])('the colours of %s are named %s', async (type, names) => {
  await speak('en')
  const entry = getIndicatorMeta(type)!
  expect(
    styleRowsOf(entry, entry.defaultParams, t)
      .map(({ label }) => label)
      .join(', '),
  ).toBe(names)
})

// Only a bracket at the very end with something in it counts as a suffix, in either width, and the
// main part may be empty.
test.each([
  ['经典（紧凑） ', { main: '经典', detail: '紧凑' }],
  ['(a)', { main: '', detail: 'a' }],
  ['a (b) c', { main: 'a (b) c' }],
  ['a ()', { main: 'a ()' }],
])('the label "%s" splits into %o', (label, parts) => {
  expect(splitLabelSuffix(label)).toEqual(parts)
})
