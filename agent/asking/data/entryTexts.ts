import { t } from '#app/i18n/i18n.ts'
import type { AttachedEntry } from '#packages/core/agent/Turn.ts'
import type { EntryData, EntryKind } from '#packages/core/agent/TurnRequest.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/** What a label tells of the object after its kind. */
const DETAILS: Partial<Record<EntryKind, (data: EntryData) => unknown[]>> = {
  backtest: ({ symbol, interval }) => [fieldsOf(symbol)['code'], interval],
  optimization: ({ script }) => [cleanText(fieldsOf(script)['title'], 24)],
  script: ({ script }) => [cleanText(fieldsOf(script)['title'], 24)],
  news: ({ title }) => [cleanText(title, 24)],
  community_script: ({ title }) => [cleanText(title, 24)],
  plate: ({ name }) => [cleanText(name, 16)],
  alert_trigger: ({ name }) => [cleanText(name, 24)],
  market_row: ({ symbol }) => [fieldsOf(symbol)['code']],
  chart_object: ({ instrumentId }) => [instrumentCode(instrumentId)],
  research_card: ({ instrumentId }) => [instrumentCode(instrumentId)],
  orderflow: ({ instrumentId }) => [instrumentCode(instrumentId)],
  daily_brief: ({ date }) => [date],
  review: ({ date }) => [date],
}

/** By the beginning of a scene's name. The first that fits holds. */
const SCENE_BADGES = {
  'chart.': 'chart',
  'watchlist.': 'watchlist',
  'research.': 'research',
  'rankings.': 'rankings',
  'auction.': 'auction',
  'dragon.': 'dragon',
  'news.': 'news',
  orderflow: 'orderflow',
  'alert.': 'alert',
  dailyBrief: 'brief',
  'backtest.': 'backtest',
  'script.': 'script',
  'community.': 'community',
  'training.': 'training',
  'review.': 'review',
  'trade.': 'trade',
  'learning.': 'lesson',
  'patterns.': 'patterns',
  'wyckoff.': 'wyckoff',
}

/** Names the data that goes with a question, before it is sent. */
export function entryDataLabel(data: EntryData): string {
  return joinFacts([kindLabel(data.kind), ...(DETAILS[data.kind]?.(data) ?? [])])
}

/** Says under a question which data the answer has used. */
export function entryAttachedLabel({ kind, instrumentId, dataDate, truncated }: Partial<AttachedEntry>): string | null {
  if (!kind) return null
  const label = joinFacts([
    kindLabel(kind),
    instrumentCode(instrumentId),
    dataDate,
    truncated && t('chartAgent.entry.clipped'),
  ])
  return t('chartAgent.entry.attached', { label })
}

export function entrySceneBadge(scene: string | undefined): string | null {
  const badge = Object.entries(SCENE_BADGES).find(([prefix]) => scene?.startsWith(prefix))?.[1]
  return badge ? t(`chartAgent.entry.badge.${badge}`) : null
}

/** Says from which screen a question comes, unless the chart shows its object or the data's own label tells the same. */
export function entryOriginLabel({ scene, data }: { scene: string; data?: EntryData }): string | null {
  const badge = entrySceneBadge(scene)
  if (data?.kind === 'chart_object' || data?.kind === 'training') return null
  return badge && data && entryDataLabel(data).startsWith(badge) ? null : badge
}

function kindLabel(kind: EntryKind): string {
  return t(`chartAgent.entry.kind.${kind}`)
}

function instrumentCode(instrumentId: unknown): string {
  return trimmedText(instrumentId).split('.').at(-1)!.toUpperCase()
}

function joinFacts(facts: unknown[]): string {
  return facts.filter((fact) => typeof fact === 'string' && fact !== '').join(' · ')
}

/** Other people's text on one line, without characters that could hide or turn around what follows. */
function cleanText(value: unknown, maxLength: number): string {
  const text = trimmedText(trimmedText(value).replaceAll(/[\p{Cc}\p{Cf}\s]+/gu, ' '))
  const characters = Array.from(text)
  return characters.length > maxLength ? `${characters.slice(0, maxLength).join('')}…` : text
}
