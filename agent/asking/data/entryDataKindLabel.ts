/*
 * Maps the kind of a question's data to the key of its menu text. Objects on the chart share one
 * kind and are told apart by `object`, so they have a table of their own.
 */
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'

const KINDS: Record<string, string> = {
  market_row: 'askAi.menu.kind.marketRow',
  plate: 'askAi.menu.kind.plate',
  dragon: 'askAi.menu.kind.dragon',
  news: 'askAi.menu.kind.news',
  research_card: 'askAi.menu.kind.researchCard',
  orderflow: 'askAi.menu.kind.orderflow',
  alert_trigger: 'askAi.menu.kind.alertTrigger',
  daily_brief: 'askAi.menu.kind.dailyBrief',
  backtest: 'askAi.menu.kind.backtest',
  optimization: 'askAi.menu.kind.optimization',
  script: 'askAi.menu.kind.script',
  community_script: 'askAi.menu.kind.communityScript',
  training: 'askAi.menu.kind.training',
  review: 'askAi.menu.kind.review',
  lesson: 'askAi.menu.kind.lesson',
}

const CHART_OBJECTS: Record<string, string> = {
  drawing: 'askAi.menu.kind.drawing',
  indicator: 'askAi.menu.kind.indicator',
  divergence: 'askAi.menu.kind.divergence',
  resonance: 'askAi.menu.kind.resonance',
  compare: 'askAi.menu.kind.compare',
  auction: 'askAi.menu.kind.auction',
  pattern: 'askAi.menu.kind.pattern',
  wyckoff: 'askAi.menu.kind.wyckoff',
}

/** The key of a text that says what data goes with a question. Undefined for data of an unknown kind. */
export function entryDataKindLabel({ kind, object }: EntryData): string | undefined {
  // `{ kind: 'chart_object', object: 'pattern' }` gives `askAi.menu.kind.pattern`. A missing
  // `object` becomes the text "undefined", which no table holds. The check for own keys keeps a
  // name such as "constructor" from finding something inherited.
  const [table, name] = kind === 'chart_object' ? [CHART_OBJECTS, String(object)] : [KINDS, kind]
  return Object.hasOwn(table, name) ? table[name] : undefined
}
