import type { Turns } from '#local-services/http/turns.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import {
  findCanvasField,
  isMarketField,
  isMemberField,
  parametersOf,
  type CanvasField,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import type { Values } from '#local-services/operations/agent/screener/placesAmong.ts'
import { NOW, readNow } from '#local-services/operations/canvases/filter/CanvasDay.ts'
import { numbersOf, type Judging } from '#local-services/operations/canvases/filter/judgeLeaf.ts'
import { fillText, type Language } from '#local-services/operations/api/languages.ts'
import { describedField } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import type { ConditionTimeframe } from '#packages/core/canvas/conditions.ts'
import type { ReviewFact } from '#packages/core/canvas/ReviewCanvas.ts'
import { factOf, type Telling } from './facts.ts'

/** What a prompt is answered with: the stocks that have come this far, and everything that is known about their day. */
export interface Asking extends Judging, Telling {
  /** The stocks are all that the user holds, and no block has taken any of them away. */
  isWholeLedger?: boolean
  turns: Turns
  /** Aborts when the service ends. */
  signal: AbortSignal
}

/** A field's figures of all stocks, each with its source. */
export interface Figures {
  label: string
  value: (index: number) => number | undefined
  fact: (index: number) => ReviewFact | undefined
}

interface FigureOptions {
  args?: number[]
  /** Other than days only for a field that is a line of the chart. */
  timeframe?: ConditionTimeframe
  ofMarket?: boolean
}

/**
 * Reads a number of the stocks that have entered, or of all stocks where the answer compares with them. A whole market is
 * read once for everybody, but a few stocks are read much sooner by themselves.
 */
export async function readFigures(
  asking: Asking,
  id: string,
  { args = [], timeframe = '1d', ofMarket = false }: FigureOptions = {},
): Promise<Figures> {
  const { day, entering, language } = asking
  const field = findCanvasField(id)!
  const parameters = parametersOf(field, { args })
  const isFew = !ofMarket && entering.length * MANY < day.table.stocks.length
  const values = isFew
    ? await readFew(asking, { field, parameters, timeframe })
    : await numbersOf({ id, args }, asking, timeframe, NOW)
  const value = (index: number) => (Number.isNaN(values[index]) ? undefined : values[index])
  const stockAt = (index: number): StockDay => day.table.stocks[index]!
  const name = nameWith(field, parameters, language)
  const label = timeframe === '1d' ? name : `${name} · ${timeframeName(timeframe, language)}`
  return {
    label,
    value,
    fact: (index) => factOf(field, value(index), { stock: stockAt(index), label }, asking),
  }
}

function nameWith({ id, label }: CanvasField, parameters: readonly number[], language: Language): string {
  if (parameters.length === 0) return label[language]
  const numberedName = describedField(id, language)?.numberedName
  return numberedName ? fillText(numberedName, { n: parameters[0]! }) : `${label[language]} (${parameters.join(', ')})`
}

/** The part of the market from which on all of it is read. */
const MANY = 4

interface FigureAsked {
  field: CanvasField
  parameters: readonly number[]
  timeframe: ConditionTimeframe
}

async function readFew(asking: Asking, { field, parameters, timeframe }: FigureAsked): Promise<Values> {
  const { day, entering, member, turns } = asking
  const values = new Float64Array(day.table.stocks.length).fill(NaN)
  if (isMarketField(field)) return values
  if ('prepare' in field && field.prepare) await turns.run(field.prepare(day, 1))
  for (const index of entering) {
    const stock = day.table.stocks[index]!
    if (isMemberField(field)) values[index] = Number(field.read(stock, member) ?? NaN)
    else if (field.kind === 'number' || field.kind === 'percent')
      values[index] = readNow(stock, { field, parameters }, timeframe) ?? NaN
    if (turns.isOver) await turns.next()
  }
  return values
}
