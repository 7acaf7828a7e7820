/*
 * Describes what a member has drawn on one instrument's chart. The stored drawings are gathered
 * from every key that leads to the instrument, those that reach past a replay's cutoff are taken
 * out, and the rest are set against the last price.
 */
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { instrumentIdArg } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { latestQuote } from '#local-services/operations/agent/tools/readQuotes.ts'
import { DRAWINGS } from '#local-services/operations/workspace/drawingRoutes.ts'
import { isAiDrawing, readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { scalarText } from '#packages/core/records/readFields.ts'
import { isoOrNull, knownUntilMs, percentBetween } from './memberData.ts'

const MAX_DRAWINGS = 100

const args = z.object({
  instrumentId: instrumentIdArg,
})

export const readMemberDrawings = defineTool({
  purpose:
    'What the user has drawn on the chart of an instrument: lines, figures and texts, with their prices. These and the last ' +
    'price are as the chart shows them, and an adjusted chart may show others than were traded.',
  args,
  gives: undefined,
  hasOthersWords: false,
  async run({ instrumentId }: z.output<typeof args>, reading) {
    const { request, markets, docs } = reading
    // The instrument that was asked for goes before the one on the open chart.
    const instrument = markets.catalogue.find(instrumentId ?? request.context?.instrumentId ?? '')
    if (!instrument) throw new ToolRefusal('unknown_instrument')
    // Drawings are stored by symbol, and several symbols may lead to one instrument. The
    // comparison is by identity, so both lookups must return the same object.
    const keys = docs.keys(DRAWINGS).filter((key) => markets.catalogue.findBySymbol(key) === instrument)
    const drawings = keys.flatMap((key) => readDrawingRecords(docs.get(DRAWINGS, key)?.body))
    // One later point is enough to hide a drawing. A point without a time doesn't compare as
    // later, so it hides nothing.
    const untilMs = knownUntilMs(reading)
    // In a replay, what was drawn on later bars tells where they lie.
    const known = drawings.filter(({ points }) => points.every(({ time }) => !(time > untilMs)))
    const { last } = latestQuote(instrument, reading, 'chart')
    return {
      data: {
        symbol: instrument.displaySymbol,
        lastPrice: last,
        count: known.length,
        drawings: known.slice(0, MAX_DRAWINGS).map((drawing) => describe(drawing, last)),
      },
    }
  },
})

function describe(drawing: DrawingRecord, last: number) {
  const { id, type, points, visible = true, metadata } = drawing
  // A distance makes sense only for a single price. Two points at 1000 leave one entry, and with a
  // last price of 800 the distance is 25; points at 1000 and 1100 leave two entries, and no
  // distance is told.
  const prices = new Set(points.map(({ price }) => price))
  const [price] = prices
  return {
    id,
    type,
    text: scalarText(drawing['text']) ?? metadata?.name ?? metadata?.aiLabel ?? null,
    isVisible: visible,
    isDrawnByAgent: isAiDrawing(drawing),
    points: points.map(({ time, price: value }) => ({ time: isoOrNull(time), price: value })),
    ...(price !== undefined && prices.size === 1 && { distancePercent: percentBetween(last, price) }),
  }
}
