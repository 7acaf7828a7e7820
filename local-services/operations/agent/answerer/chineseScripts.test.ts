// Chinese gets the same answer in either script, and what the answer repeats has the user's own characters.
import { afterAll, expect, test } from 'vitest'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { openWorkspaces } from '#local-services/operations/agent/requests/workspaces.testing.ts'

const { services, askIn } = await openWorkspaces()
const ask = askIn('busy')
afterAll(() => services.close())

test.each(['這只股票現在怎麼樣', '開一下20日均線', '刪掉所有預警', '嵐川酒業的本益比', '別刪我的線', '上週漲了多少'])(
  '%s',
  async (traditional) => {
    // Neither call passes a conversationId, so the two scripts are asked as separate questions.
    // The interpretation is simplified before the comparison, because it may differ in script but
    // in nothing else.
    const [one, other] = await Promise.all(
      [traditional, simplifiedText(traditional)].map(async (text) => {
        const turn = await ask(text, { responseLanguage: 'zh-CN' })
        return { text: simplifiedText(turn.answer.interpretation), changes: turn.changes }
      }),
    )
    expect(one).toEqual(other)
    // Two answers that both say "not sure" would be equal too, so equality alone doesn't show that
    // the question was understood.
    expect(one!.text).not.toMatch(/不确定|不清楚/)
  },
)

test.each([
  { asked: '新建一個分組叫長線觀察', stored: '長線觀察' },
  { asked: '在2000畫一條線，標上"壓力關卡"', stored: '壓力關卡' },
])('$asked keeps its name', async ({ asked, stored }) => {
  // Searching the serialized actions finds the name wherever an action holds it. Simplified, it
  // would read 长线观察 and fail.
  expect(JSON.stringify(turnActions(await ask(asked)))).toContain(stored)
})

test('a request goes on from an earlier question in traditional characters', async () => {
  const { conversationId } = await ask('支撐在哪裡')
  const drawn = await ask('畫出來', { conversationId })
  // A second change would add a comma and more text, so this also proves that nothing else was
  // done.
  expect(drawn.changes.join()).toBe('draw levels')
})

test('a name that fits nothing is asked back about as it was written', async () => {
  const { targetClarifications = [] } = await ask('台積電現在多少錢')
  expect(targetClarifications.map(({ query }) => query)).toEqual(['台積電'])
})

test('in Taiwan, the line of a month or a year is an average of days', async () => {
  const [month, year] = await Promise.all(
    ['股價有站上月線嗎', '年線多少'].map(async (text) => (await ask(text, { responseLanguage: 'zh-TW' })).answer),
  )
  // `[^]*` crosses line breaks, so MA20 may stand in a later line than the days.
  expect(month!.interpretation).toMatch(/ 根日K棒[^]*MA20/)
  expect(year!.interpretation).toContain('240 根日K棒均線')
})
