/*
 * Tells how far the current price lies from the prices of a drawing that was sent along with a
 * question. The prices are picked out of loosely typed data and thinned to a few, and a single
 * quote supplies the price to compare them with. The result steers the caller: true means that the
 * answer is written, while false comes before any text is written, so that the question can still
 * be answered in another way.
 */
import { changeText, listText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'

/** A price on each line of a list would not read as an answer. */
const MAX_PRICES = 4

const DISTANCE: Texts = {
  'zh-CN': '{name}现价 {last}，相对绘图上的价格：{list} {ref}。',
  'zh-TW': '{name}現價 {last}，相對繪圖上的價格：{list} {ref}。',
  en: '{name} is at {last}. Measured from the prices of the drawing: {list} {ref}.',
  ja: '{name}の現在値は{last}です。描画の価格からの差は、{list}です {ref}。',
  ko: '{name} 종목은 현재 {last}입니다. 드로잉 가격과의 차이: {list} {ref}.',
}

const POINT: Texts = {
  'zh-CN': '{price}（{change}）',
  'zh-TW': '{price}（{change}）',
  en: '{price} ({change})',
  ja: '{price}（{change}）',
  ko: '{price}({change})',
}

/** Says where the price stands to a drawing that a question came from. Returns false for other data. */
export async function tellDrawing(
  answering: Answering,
  { object, drawing, instrumentId }: EntryData,
): Promise<boolean> {
  const prices = listOf(fieldsOf(drawing)['points']).map((point) => fieldsOf(point)['price'])
  // Duplicates go before the cut, so that a level line with two equal ends takes one place: 10,
  // 10, 0, 12, 13, 14, 15 gives 10, 12, 13, 14. Zero has to go because each price serves as the
  // base of a percentage.
  const known = [...new Set(prices.filter(isFiniteNumber))].filter((price) => price > 0).slice(0, MAX_PRICES)
  if (object !== 'drawing' || typeof instrumentId !== 'string' || known.length === 0) return false
  // A failed reading and an empty one both leave `quoted` undefined.
  const [quoted] = (await answering.use('read_realtime_quote', { instrumentIds: [instrumentId], terms: 'chart' })) ?? []
  if (!quoted) return false
  const { instrument, quote, evidenceId } = quoted
  const { language } = answering.reading
  // The drawn price is the base: with the last price at 110 and a point at 100, the change is 10%
  // up.
  const points = known.map((price) =>
    fillText(POINT[language], {
      price: priceText(instrument, price),
      change: changeText(percentFromBase(quote.last, price)),
    }),
  )
  answering.say(DISTANCE, {
    name: nameIn(instrument, language),
    last: priceText(instrument, quote.last),
    list: listText(points, language),
    ref: `[${evidenceId}]`,
  })
  answering.writeBlocks()
  return true
}
