import { expect, test } from 'vitest'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { classifyClause, classifyQuestion } from './classify.ts'
import { isHeldOut, readExamples } from './examples.ts'

const catalogue = new Catalogue(dayOfDateKey('2026-03-06'))

/**
 * Many of these examples are hard on purpose, and for some of them two kinds would do. The figures lie two or three points
 * below what the classifier reaches, so that a few more examples fail nobody. Whoever makes it better raises them.
 */
test.each([
  { set: 'topics', classify: classifyQuestion, least: { 'zh-CN': 85, 'zh-TW': 88, en: 83, ja: 86, ko: 84 } },
  { set: 'requests', classify: classifyClause, least: { 'zh-CN': 87, 'zh-TW': 87, en: 85, ja: 88, ko: 88 } },
] as const)('of the $set that it has not learnt, it knows its share in each language', ({ set, classify, least }) => {
  const unseen = readExamples(set).filter(isHeldOut)
  for (const [language, percent] of Object.entries(least)) {
    const asked = unseen.filter((example) => example.language === language)
    const known = asked.filter(({ text, kind }) => classify(text, catalogue)[0]!.kind === kind)
    expect.soft((100 * known.length) / asked.length, language).toBeGreaterThanOrEqual(percent)
  }
})

test('a name of the catalogue says nothing of the topic, whatever word it holds', () => {
  expect(classifyQuestion('澄岳银行多少钱', catalogue)[0]!.kind).toBe('quoteTopic')
})
