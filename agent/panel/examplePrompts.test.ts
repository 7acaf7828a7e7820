/*
 * Checks which examples are offered for which instrument, and that the built-in rules find the
 * same topics in their translations. The first test compares the ids from `buildExamplePrompts`.
 * The second sends the raw locale texts through `topicOf`, with English as the measure.
 */
import { expect, test } from 'vitest'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { topicOf, TOPICS } from '#local-services/operations/agent/answerer/topics.ts'
import en from '#locales/chartAgent/empty/en.ts'
import ja from '#locales/chartAgent/empty/ja.ts'
import ko from '#locales/chartAgent/empty/ko.ts'
import zhCN from '#locales/chartAgent/empty/zh-CN.ts'
import zhTW from '#locales/chartAgent/empty/zh-TW.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { buildExamplePrompts } from './examplePrompts.ts'

// No price is given, so the alert is the one about a support. Its id would be the same with a
// price. The levels come early for an index, which has no news, and after the chips for a share.
test('what is offered fits the instrument', () => {
  const idsOf = (...about: Parameters<typeof buildExamplePrompts>) => buildExamplePrompts(...about).map(({ id }) => id)
  const index = { code: '000300', name: 'CSI 300', market: 'SH', type: 'index' } as const
  const share = { code: '600519', name: 'Lanchuan', market: 'SH', type: 'stock' } as const
  const always = ['rsi', 'volume', 'trendline', 'boll', 'weekly']
  expect({ none: idsOf(null, ''), index: idsOf(index, 'CSI 300'), share: idsOf(share, 'Lanchuan') }).toEqual({
    none: ['analyze', 'macd', 'news'],
    index: ['analyze', 'macd', 'levels', 'alert', 'timeframes', ...always],
    share: [
      'analyze',
      'macd',
      'news',
      'alert',
      'financials',
      'chips',
      'levels',
      'timeframes',
      'announcements',
      ...always,
    ],
  })
  // An indicator that is already on the chart is not offered again.
  const withMacd = buildExamplePrompts(share, 'Lanchuan', { indicators: ['MACD'] })
  expect(withMacd.map(({ id }) => id)).not.toContain('macd')
})

/** The others ask for a change of the chart. */
const QUESTIONS = [
  'analyzeChart',
  'analyzeSymbol',
  'marketNews',
  'symbolNews',
  'financials',
  'chips',
  'levels',
  'multiTimeframe',
  'announcements',
  'rsi',
  'volume',
] as const

test.each([
  { language: 'ja', texts: ja },
  { language: 'ko', texts: ko },
  { language: 'zh-CN', texts: zhCN },
  { language: 'zh-TW', texts: zhTW },
])('the built-in rules understand the examples in $language as in English', ({ texts }) => {
  const catalogue = new Catalogue(dayOfDateKey('2026-03-06'))
  const asked = (text: string) => text.replace('{name}', '600519.SH')
  // Topics are compared by their place in `TOPICS`. A text that no topic fits gives -1, which
  // differs from English unless that fails there too.
  const topicsOf = (example: Record<string, string>) =>
    QUESTIONS.map((key) => [key, TOPICS.indexOf(topicOf(asked(example[key]!), catalogue)!)])
  expect(topicsOf(texts.example)).toEqual(topicsOf(en.example))
})
