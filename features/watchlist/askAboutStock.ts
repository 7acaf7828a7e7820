// The ways from a row of the watchlist to the agent.
import { askAiSceneBlockedReason, openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { askAiSceneLabel, isAskAiSceneEnabled } from '#agent/asking/entry/askScenes.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { Point } from '#packages/core/math/Point.ts'

const ASK_SCENE = 'watchlist.row'

/** Returns nothing where the agent can't be asked at all, and a reason while it can't be asked now. */
export function stockQuestion(): { label: string; blockedReason: string | undefined } | undefined {
  if (!isAskAiSceneEnabled(ASK_SCENE)) return undefined
  return { label: askAiSceneLabel(ASK_SCENE), blockedReason: askAiSceneBlockedReason(ASK_SCENE) }
}

/** Opens the menu of questions at a point of the window. */
export function askAboutStock(stock: StockInfo, anchor?: Point): void {
  // A guest's rows have no identifiers yet. The service finds their instruments by the code in the question.
  const { label: symbol, mentions } = instrumentMentionFor(stock) ?? { label: toQualifiedCode(stock), mentions: [] }
  const object = entryObjectKey('stock-chart', stock.instrumentId)
  openAskAi({ scene: ASK_SCENE, values: { symbol }, mentions, object, ...(anchor && { anchor }) })
}
