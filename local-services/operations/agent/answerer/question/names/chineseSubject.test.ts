/*
 * Puts names into sentence patterns and collects the questions whose subject is lost, then the
 * ordinary phrases wrongly taken for one.
 */
import { expect, test } from 'vitest'
import { chineseSubjectIn } from './chineseSubject.ts'

test('tells a name that no list has from what traders say', () => {
  const names = ['今世缘', '吉比特', '新和成', '平安银行', '中际旭创', '石头', '天山', '西藏矿业', '棕榈油']
  const asked = ['%多少钱', '昨天%涨了吗', '%市盈率', '为什么%跌这么多', '%离支撑位还有多远', '你觉得%能不能追']
  const missed = names.flatMap((name) =>
    asked
      .map((text) => text.replace('%', name))
      .filter((text) => {
        // Where no subject is found, [0] is undefined, which the names don't include, so the
        // question counts as missed.
        return !names.includes(chineseSubjectIn(text)[0]!)
      }),
  )
  const ordinary =
    '比昨天高了多少|现在能买吗|庄家在洗盘吗|箱体上沿在哪|连红几天了|今天股市好不好|下一个压力位是多少|该股成交量|解释一下|洗完了吗|热度怎么样|市场冷清不冷清|兄弟们能冲吗|盈利能力怎么样|天花板在哪|情绪冰点到了吗|教育股咋回事|新手求问压力位|前日終値|増収増益'
  const taken = ordinary.split('|').filter((text) => chineseSubjectIn(text).length > 0)
  // Compared together, so that one failure shows the offending sentences of both kinds.
  expect({ missed, taken }).toEqual({ missed: [], taken: [] })
})
