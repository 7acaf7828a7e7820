// Alerts at a level that an analysis has found.
import type { Texts } from '#local-services/operations/api/languages.ts'
import { isKnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { Answerer, Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { addReport, nearestLevel } from '#local-services/operations/agent/answerer/reportTopics.ts'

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
  const { request } = reading
  const { evidenceId, levelRef } = request.directAction!
  const source = reading.sourceTurn()
  const evidence = source?.analysisEvidence?.filter(isKnownEvidence).find(({ id }) => id === evidenceId)
  const level = evidence?.kind === 'structure_analysis' ? evidence.levels[levelRef] : undefined
  if (evidence?.kind !== 'structure_analysis' || !level) return answering.say(NO_LEVEL)
  const { instrumentId, asOf } = evidence
  const instrument = answering.instrument(instrumentId)
  const isBackAdjusted = asOf.adjustment === 'hfq'
  // A payout since then has lowered what the share costs. A replay's adjusted prices are those of today already.
  const isOfToday = asOf.adjustment === 'qfq' && source?.context?.replayCutoffMs !== undefined
  const isStale = instrument && !isBackAdjusted && !isOfToday
  const scale = isStale ? reading.markets.loweredBetween(instrument, asOf.time - 1) : 1
  await answering.use('create_price_alert', {
    quote: request.question,
    instrumentId,
    price: level.price * scale,
    isBackAdjusted,
  })
}

/** For whoever names no price. The report that knows the level is told with it. */
export async function alertAtNearest(
  answering: Answering,
  { quote, instrumentId, side }: { quote: string; instrumentId: string; side: 'support' | 'resistance' },
): Promise<void> {
  const found = await addReport(answering, instrumentId)
  if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
  const { levels, series } = found
  const level = nearestLevel(side === 'support' ? levels.supports : levels.resistances)
  if (!level) return
  const isBackAdjusted = series.adjustment === 'hfq'
  await answering.use('create_price_alert', { quote, instrumentId, price: level.price, isBackAdjusted })
}
