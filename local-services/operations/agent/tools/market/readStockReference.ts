/*
 * Answers one of two questions about an A-share: at which prices its holders bought, or when it
 * stood on the Dragon-Tiger list, which is left to readDragonHistory. For the first, readChips
 * reads a row of key figures and the rows of single prices, and joins the latter into a few bands.
 * One scale is applied to the prices of both datasets, so that costs and bands can be compared.
 * The result is a piece of evidence and, if there are bands, a bar chart.
 */
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { draftBlock, sourceOf, tableText, type BlockDraft } from '#local-services/operations/agent/blocks/draftBlock.ts'
import {
  defineTool,
  ToolRefusal,
  type Finding,
  type Reading,
} from '#local-services/operations/agent/tools/AgentTool.ts'
import { chooseSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { readDataset } from '#local-services/operations/agent/tools/readDataset.ts'
import { adjustmentOfPrices } from '#local-services/operations/agent/tools/readQuotes.ts'
import { nameIn, percentText, priceText } from '#local-services/operations/agent/wording/figures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { ChipEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { adjustPrice } from '#packages/core/wire/staticBars.ts'
import { readDragonHistory, type DragonHistory } from './readDragonTiger.ts'

/**
 * The first gives a row of key figures, the second a row with a price and its percentage for each
 * level.
 */
const CHIP_DATASETS = { costs: 'cyq_perf', prices: 'cyq_chips' }
/** Long enough to find the last closed day. */
const SEARCHED_DAYS = 30
const BANDS = 12

const CHIPS: Texts = {
  'zh-CN': '筹码分布',
  'zh-TW': '籌碼分布',
  en: "Holders' costs",
  ja: '保有コストの分布',
  ko: '보유 단가 분포',
}
const SHARE: Texts = { 'zh-CN': '占比', 'zh-TW': '占比', en: 'Share', ja: '割合', ko: '비중' }

export interface ChipReading {
  instrument: Instrument
  evidence: ChipEvidence
}

/** Told apart by the kind of its evidence. */
type StockReference = ChipReading | DragonHistory

const args = z.object({
  instrumentId: z.string().max(191).optional().describe("An A-share's id. Without it: the chart's."),
  topic: z.enum(['dragon_tiger', 'chips']).describe('"chips": at which prices the holders have bought.'),
  date: z.iso.date().optional().describe('The listing whose seats are told. Without it: the latest.'),
})

export const readStockReference = defineTool({
  purpose: 'What is published about an A-share: its days on the Dragon-Tiger list, or the costs of its holders.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  run(
    { instrumentId, topic, date }: z.output<typeof args>,
    reading,
  ): Promise<Finding<StockReference, 'analysisEvidence'>> {
    const { instrument } = chooseSeries({ instrumentId }, reading)
    // The date is passed on for the list only; for chips it has no effect.
    return topic === 'chips' ? readChips(instrument, reading) : readDragonHistory(instrument, reading, date)
  },
})

async function readChips(instrument: Instrument, reading: Reading) {
  // Other asset classes are refused before any dataset is read.
  if (instrument.assetClass !== 'cn-stock') throw new ToolRefusal('no_data')
  const { markets } = reading
  const code = { ts_code: instrument.displaySymbol }
  const since = dateKeyOfDay(markets.catalogue.day - SEARCHED_DAYS)
  // The first row stands for the last closed day, and its trade_date dates the evidence. Without a
  // row in the searched days there is nothing to tell, and the tool refuses.
  const [costs] = await readDataset(CHIP_DATASETS.costs, { ...code, start_date: since }, reading, 1)
  if (!costs) throw new ToolRefusal('no_data')
  const prices = await readDataset(CHIP_DATASETS.prices, { ...code, start_date: since }, reading)
  const day = dayOfDateKey(String(costs['trade_date']))
  // The figures belong to the close of that day, so the scale is asked for as of the end of its
  // last trading window.
  const closeMs = instrument.schedule.windowsOf(day).at(-1)?.endMs
  const scale = markets.scaleTo(instrument, adjustmentOfPrices(instrument, reading), closeMs)
  // A missing figure becomes null and not 0, which would read as a real cost or rate.
  const numberOf = (column: string) => (isFiniteNumber(costs[column]) ? costs[column] : null)
  // Prices need the scale. The winner rate is a percentage and goes through numberOf alone.
  const priceOf = (column: string) => {
    const price = numberOf(column)
    return price === null ? null : adjustPrice(price, scale)
  }
  const evidence: ChipEvidence = {
    id: reading.newEvidenceId(),
    kind: 'chip_distribution',
    source: `${DATA_ROUTES.reference}/${CHIP_DATASETS.costs}`,
    quality: 'complete',
    instrumentId: instrument.instrumentId,
    tradeDate: dateKeyOfDay(day),
    winnerRatePct: numberOf('winner_rate'),
    weightAvgCost: priceOf('weight_avg'),
    cost5: priceOf('cost_5pct'),
    cost15: priceOf('cost_15pct'),
    cost50: priceOf('cost_50pct'),
    cost85: priceOf('cost_85pct'),
    cost95: priceOf('cost_95pct'),
    hisLow: priceOf('his_low'),
    hisHigh: priceOf('his_high'),
    bands: joinBands(prices, scale),
  }
  const data: ChipReading = { instrument, evidence }
  // Without bands there is no chart, but the key figures still go out.
  return { data, evidence: [evidence], blocks: evidence.bands.length > 0 ? [drawBands(data, reading)] : [] }
}

/** A dozen bands of equal height. The dataset has hundreds of prices. */
function joinBands(rows: ReferenceRow[], scale: number): ChipEvidence['bands'] {
  // Scaled before the bands are laid out, so that their bounds are in the same terms as the costs.
  const levels = rows.map(({ price, percent }) => ({ price: Number(price) * scale, percent: Number(percent) }))
  // The minimum and maximum of an empty list would be infinite.
  if (levels.length === 0) return []
  const [low, high] = [Math.min(...levels.map(({ price }) => price)), Math.max(...levels.map(({ price }) => price))]
  // If all levels have one price, the height would be 0 and the index below 0 / 0. A height of 1
  // puts them all into the first band.
  const height = (high - low) / BANDS || 1
  // Only the bounds that are shown get rounded; the sorting below works with the exact low and
  // height. Prices from 10 to 22 give a height of 1 and bands of 10 to 11, 11 to 12 and so on.
  const bands = Array.from({ length: BANDS }, (_, i) => ({
    priceLow: roundTo(low + i * height, 2),
    priceHigh: roundTo(low + (i + 1) * height, 2),
    percent: 0,
  }))
  for (const { price, percent } of levels) {
    // A band includes its lower bound and leaves the upper one to the next. The highest price
    // would land one past the end and is held to the last band: from 10 to 22, a price of 12.5
    // goes to index 2, and 22 to index 11 instead of 12.
    bands[Math.min(BANDS - 1, Math.floor((price - low) / height))]!.percent += percent
  }
  // Rounded after the sums, so that the errors of many small percentages do not add up.
  return bands.map((band) => ({ ...band, percent: roundTo(band.percent, 2) }))
}

function drawBands({ instrument, evidence }: ChipReading, { language, retrievedAt }: Reading): BlockDraft {
  const { bands } = evidence
  // Serves as the categories of the chart and, by index, as the first column of the text, so it
  // must keep the order of the bands.
  const labels = bands.map((band) => `${priceText(instrument, band.priceLow)}–${priceText(instrument, band.priceHigh)}`)
  return draftBlock({
    type: 'chart',
    title: `${nameIn(instrument, language)} · ${CHIPS[language]}`,
    sources: [sourceOf({ ...evidence, asOf: evidence.tradeDate }, CHIPS[language], retrievedAt)],
    components: [{ component: 'SeriesChart', data: { path: '/chart' }, kind: 'bar' }],
    data: {
      chart: {
        x: { kind: 'category', values: labels },
        series: [
          {
            name: SHARE[language],
            role: 'value',
            format: { style: 'percent', digits: 2 },
            values: bands.map(({ percent }) => percent),
          },
        ],
      },
    },
    text: tableText(
      [CHIPS[language], SHARE[language]],
      bands.map(({ percent }, i) => [labels[i]!, percentText(percent)]),
    ),
  })
}
