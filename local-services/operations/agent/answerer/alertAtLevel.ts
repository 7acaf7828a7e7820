// Alerts at a level that an analysis has found.
import type { Texts } from '#local-services/operations/api/languages.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { isKnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import type { Answerer, Answering } from './Answering.ts'
import { tellUnreadable } from './instrumentTopics.ts'
import { addReport, nearestLevel } from './reportTopics.ts'

const NO_LEVEL: Texts = {
  'zh-CN': '那个回答里没有这个价位了。',
  'zh-TW': '那個回答裡沒有這個價位了。',
  en: 'That answer has no such level any more.',
  ja: 'その回答にこの価格はもうありません。',
  ko: '그 답변에는 이 가격대가 더 이상 없습니다.',
}

/** Answers the button below a structure analysis. The price is the one that it has found, whatever the button says. */
export const alertAtLevel: Answerer = async (answering) => {
  const { reading } = answering
  const { request, language } = reading
  const { evidenceId, levelRef } = request.directAction!
  const evidence = reading
    .sourceTurn()
    ?.analysisEvidence?.filter(isKnownEvidence)
    .find(({ id }) => id === evidenceId)
  const level = evidence?.kind === 'structure_analysis' ? evidence.levels[levelRef] : undefined
  if (evidence?.kind !== 'structure_analysis' || !level) return answering.write(NO_LEVEL[language])
  const { instrumentId, asOf } = evidence
  const price = tradedPrice(level.price, { instrumentId, adjustment: asOf.adjustment }, answering)
  await answering.use('create_price_alert', { quote: request.question, instrumentId, price })
}

/** For whoever names no price. The report that knows the level is told with it. */
export async function alertAtNearest(
  answering: Answering,
  { quote, instrumentId, side }: { quote: string; instrumentId: string; side: 'support' | 'resistance' },
): Promise<void> {
  const found = await addReport(answering, instrumentId)
  if (!found) return tellUnreadable(answering)
  const { levels, series } = found
  const level = nearestLevel(side === 'support' ? levels.supports : levels.resistances)
  if (!level) return
  const price = tradedPrice(level.price, { instrumentId, adjustment: series.adjustment }, answering)
  await answering.use('create_price_alert', { quote, instrumentId, price })
}

/** An alert waits for prices as they are traded, and a back-adjusted chart shows others. */
function tradedPrice(
  price: number,
  { instrumentId, adjustment }: { instrumentId: string; adjustment: Adjustment },
  { reading: { markets } }: Answering,
): number {
  const instrument = markets.catalogue.find(instrumentId)!
  const lastClose = (how: Adjustment) => markets.newestBars(instrument, '1d', 1, how).at(-1)!.close
  return quotedPrice(instrument, adjustment === 'hfq' ? (price * lastClose('raw')) / lastClose('hfq') : price)
}
