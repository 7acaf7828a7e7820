import type { Turns } from '#local-services/http/turns.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { findCanvasField, parametersOf } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { NOW } from '#local-services/operations/canvases/filter/CanvasDay.ts'
import { numbersOf, type Judging } from '#local-services/operations/canvases/filter/judgeLeaf.ts'
import type { ReviewFact } from '#packages/core/canvas/ReviewCanvas.ts'
import { factOf, type Telling } from './facts.ts'

/** What a prompt is answered with: the stocks that have come this far, and everything that is known about their day. */
export interface Asking extends Judging, Telling {
  /** The user. */
  owner: string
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

export async function readFigures(asking: Asking, id: string, args: number[] = []): Promise<Figures> {
  const field = findCanvasField(id)!
  const parameters = parametersOf(field, { args })
  const values = await numbersOf({ id, args }, asking, '1d', NOW)
  const value = (index: number) => (Number.isNaN(values[index]) ? undefined : values[index])
  const stockAt = (index: number): StockDay => asking.day.table.stocks[index]!
  return {
    label: field.label[asking.language],
    value,
    fact: (index) => factOf(field, value(index), { stock: stockAt(index), parameters }, asking),
  }
}

export function stocksOf({ day, entering }: Pick<Asking, 'day' | 'entering'>): StockDay[] {
  return entering.map((index) => day.table.stocks[index]!)
}
