import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openWorkspaces } from './workspaces.testing.ts'

/** How an answer tells its reader what to say. */
const ADVICE: Record<string, RegExp> = {
  en: /(?:as in|[Ss]ay|as in "[^"]+" or) "([^"]+)"/g,
  'zh-CN': /(?:例如|比如|可以说|说)「([^」]+)」/g,
  ja: /「([^「」]+)」(?:のように|と頼め|と言)/g,
  ko: /'([^']+)'(?:처럼|라고|(?:이)?라고)/g,
}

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
    expect(sentences.length).toBeGreaterThan(3)
    const lost: string[] = []
    for (const sentence of sentences) {
      const turn = await askIn('busy')(sentence, { responseLanguage })
      const isScreen = turn.answerBlocks?.some(({ blockType }) => blockType === 'table')
      if (turn.changes.length === 0 && !turn.pineDraft && !isScreen)
        lost.push(`${sentence}: ${turn.answer.interpretation}`)
    }
    expect(lost).toEqual([])
  },
)
