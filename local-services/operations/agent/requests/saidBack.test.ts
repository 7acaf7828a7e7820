/*
 * Checks that what the agent tells its users to say is something it understands. The first test
 * collects the advised sentences from the source text of the answerer and its wording, asks each
 * one, and lists those that lead to nothing. The second asks the examples of the empty panel and
 * expects the same changes in five languages.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import en from '#locales/chartAgent/empty/en.ts'
import ja from '#locales/chartAgent/empty/ja.ts'
import ko from '#locales/chartAgent/empty/ko.ts'
import zhCN from '#locales/chartAgent/empty/zh-CN.ts'
import zhTW from '#locales/chartAgent/empty/zh-TW.ts'
import { openWorkspaces } from './workspaces.testing.ts'

/** How an answer tells its reader what to say. */
const ADVICE: Record<string, RegExp> = {
  en: /(?:as in|[Ss]ay|as in "[^"]+" or) "([^"]+)"/g,
  'zh-CN': /(?:例如|比如|可以说|说)「([^」]+)」/g,
  ja: /「([^「」]+)」(?:のように|と頼め|と言)/g,
  ko: /'([^']+)'(?:처럼|라고|(?:이)?라고)/g,
}

/**
 * Lines of comments are left out, so that an example in a comment isn't taken for advice. Escaped
 * apostrophes become plain ones, since the Korean pattern looks for a sentence between two of
 * them.
 */
const sources = ['../answerer', '../wording']
  .map((folder) => join(import.meta.dirname, folder))
  .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)))
  .filter((path) => path.endsWith('.ts') && !path.includes('.test'))
  .flatMap((path) => readFileSync(path, 'utf8').split('\n'))
  .filter((line) => !/^\s*(?:\/\/|\/?\*)/.test(line))
  .join('\n')
  .replaceAll(String.raw`\'`, "'")

test.each(Object.entries(ADVICE))(
  'what answers tell the user to say is understood (%s)',
  async (responseLanguage, told) => {
    const { services, askIn } = await openWorkspaces()
    onTestFinished(() => services.close())
    const sentences = [...new Set([...sources.matchAll(told)].map(([, sentence]) => sentence!))]
    // If the patterns or folders no longer matched, there would be no sentences and the test would
    // pass without asking anything.
    expect(sentences.length).toBeGreaterThan(3)
    const lost: string[] = []
    for (const sentence of sentences) {
      const turn = await askIn('busy')(sentence, { responseLanguage })
      const isScreen = turn.answerBlocks?.some(({ blockType }) => blockType === 'table')
      // A draft of a script or a table counts as understood, even though neither changes the
      // workspace.
      if (turn.changes.length === 0 && !turn.pineDraft && !isScreen)
        lost.push(`${sentence}: ${turn.answer.interpretation}`)
    }
    // Sentences are collected and not checked one by one, so a failure shows all that were lost,
    // with what the agent said to each.
    expect(lost).toEqual([])
  },
)

test.each([
  { language: 'en', name: 'Lanchuan Spirits', texts: en },
  { language: 'zh-CN', name: '岚川酒业', texts: zhCN },
  { language: 'zh-TW', name: '嵐川酒業', texts: zhTW },
  { language: 'ja', name: 'Lanchuan Spirits', texts: ja },
  { language: 'ko', name: 'Lanchuan Spirits', texts: ko },
])('what the empty panel offers in $language is carried out', async ({ language, name, texts: { example } }) => {
  const { services, askIn } = await openWorkspaces()
  onTestFinished(() => services.close())
  const offered = ['openMacd', 'openBoll', 'weekly', 'drawLevels', 'trendline', 'alertLevel', 'alertSupport'] as const
  const done: string[] = []
  for (const key of offered) {
    const text = example[key].replace('{name}', name).replace('{level}', '2100')
    // Each example is asked in the unchanged empty workspace, so none builds on the one before.
    const { changes } = await askIn('empty')(text, { responseLanguage: language })
    done.push(changes.join('; '))
  }
  // In the order of `offered`. An example that leads to several changes would have them joined in
  // one entry.
  expect(done).toEqual([
    'add MACD',
    'add BOLL',
    'timeframe 1w',
    'draw levels',
    'draw trendLine 2211.69,2099.44',
    'alert 600519.SH above 2100',
    'alert 600519.SH below 1999.15',
  ])
})
