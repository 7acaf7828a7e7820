// How a question names what it is about.
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { clipEntryText, normalizeEntryInstrumentId } from '#packages/core/agent/entryChecks.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { AppState } from '#state/workspace/AppState.ts'

const MAX_NAME_LENGTH = AGENT_SCHEMA_LIMITS.Mention.name.maxLength

/** Undefined for an instrument without an identifier: the service could not find it. */
export function instrumentMentionFor(stock: StockInfo): { label: string; mentions: Mention[] } | undefined {
  const id = normalizeEntryInstrumentId(stock.instrumentId)
  const label = plainMentionLabel(instrumentDisplayName(stock) || stock.displaySymbol || toQualifiedCode(stock))
  return id && label ? { label, mentions: [{ kind: 'instrument', id, name: label }] } : undefined
}

/** A name on one line, without signs that a mention in the question would end at. */
export function plainMentionLabel(name: string): string {
  return clipEntryText(name.replaceAll(/[\p{Cc}\p{Cf}\s@]+/gu, ' '), MAX_NAME_LENGTH)
}

export function buildAlertMention(alert: { cloudAlertId?: string; name: string }): Mention | undefined {
  const { cloudAlertId: id } = alert
  const name = plainMentionLabel(alert.name)
  return id && name ? { kind: 'alert', id, name } : undefined
}

/** The instrument of the first chart. */
export function selectMainChartStock({ currentSymbol }: Pick<AppState, 'currentSymbol'>): StockInfo | undefined {
  return currentSymbol ?? undefined
}
