/*
 * Checks the texts of ChanLun: that explanations made by the real calculator from generated bars
 * are fully translated, and that MACD areas, their decay and prices come out with suitable digits.
 */
import { expect, test } from 'vitest'
import { ChanLunCalculator } from '#analysis/chanlun/ChanLunCalculator.ts'
import { localizeChanLunText } from '#app/i18n/localizeChanLunText.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { ChanLunDivergence } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { describeMacdAreas, withChartPrices } from './chanLunTexts.ts'

test.each(['en', 'ko'] as const)('no Chinese is left in the explanations in %s', async (locale) => {
  await speak(locale)
  // The bars must be many enough to bring up a wide choice of explanations in both modes.
  const bars = toBarColumns(generateBars({ count: 20_000 }))
  const texts = (['theory', 'assisted'] as const).flatMap((signalMode) => {
    const { buySellPoints, divergences } = new ChanLunCalculator().calculate(bars, { signalMode })
    return [...buySellPoints, ...divergences].flatMap(
      ({ explain: { triggers, missing, invalidation, selectionMeta } }) =>
        [triggers, missing, invalidation, selectionMeta?.candidates ?? [], selectionMeta?.discarded ?? []].flat(),
    )
  })

  // With no texts at all, the check below would pass without testing anything.
  expect(texts.length).toBeGreaterThan(100)
  // A text fails if a Chinese character is left in it, or if it contains 'chartMisc'.
  expect(texts.map(localizeChanLunText).filter((text) => /[\u3400-\u9fff]|chartMisc/.test(text))).toEqual([])
})

test.each([
  { macdArea1: 10, macdArea2: 4, entering: '10.00', leaving: '4.00' },
  { macdArea1: 0.0000025, macdArea2: 0.000001, entering: '0.0000025', leaving: '0.0000010' },
])('areas of $macdArea1 and $macdArea2 have lost 60 %', ({ entering, leaving, ...areas }) => {
  // These areas carry no origin, so the decay comes from the areas: 1 − 4 / 10 is 60 %.
  expect(describeMacdAreas(areas as ChanLunDivergence)).toEqual({ entering, leaving, decayPercent: 60 })
})

test.each([
  { origin: 'theory', decayPercent: 6.5 },
  { origin: 'assisted', decayPercent: undefined },
])('where the second area is larger, a signal by $origin has lost $decayPercent %', ({ origin, decayPercent }) => {
  // The theory's figure comes from the score, 6.50441 rounded to 6.5, whatever the areas say.
  const signal = { macdArea1: 2, macdArea2: 9, origin, explain: { divergenceScore: 0.0650441 } }
  expect(describeMacdAreas(signal as ChanLunDivergence).decayPercent).toBe(decayPercent)
})

test("an explanation writes its prices with the instrument's decimals", () => {
  const context = { priceDecimals: 2 } as PassContext
  expect(withChartPrices(context, '突破二类向下转折高点(2314.9973)')).toBe('突破二类向下转折高点(2315.00)')
})
