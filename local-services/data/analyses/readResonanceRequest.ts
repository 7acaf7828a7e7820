/*
 * Turns an unchecked request body into a complete resonance request, or throws an error that names
 * the field at fault. Missing indicators and a missing threshold get their defaults, which then
 * pass through the same checks as values from a client.
 */
import { readList, readRecord, readText, readTexts, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { buildDefaultMountedIndicators, type MountedResonanceIndicator } from '#packages/core/analysis/resonance.ts'
import { clampResonanceThreshold, DEFAULT_RESONANCE_THRESHOLD } from '#packages/core/analysis/resonanceThreshold.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MAX_RESONANCE_ITEMS, MAX_RESONANCE_TIMEFRAMES, type ResonanceRequest } from '#packages/core/wire/analyses.ts'

/** More than there are rules, since a client may know types that this service does not. Those do not vote. */
const MAX_MOUNTED_INDICATORS = 32

export function readResonanceRequest(body: Body): Required<ResonanceRequest> {
  // An empty list is kept as it is and means that nobody votes. Only a missing or null field
  // brings in the defaults.
  const mounted = body['mountedIndicators'] ?? buildDefaultMountedIndicators()
  const given = body['threshold'] ?? DEFAULT_RESONANCE_THRESHOLD
  const threshold = clampResonanceThreshold(given)
  // Clamping serves as the range check: 1.2 becomes 1, differs from what was given, and is refused
  // instead of being quietly corrected.
  if (threshold !== given) throw new InvalidField('threshold', 'must be a number from 0.5 to 1')
  return {
    items: readList('items', body['items'], MAX_RESONANCE_ITEMS).map(readItem),
    timeframes: readTexts('timeframes', body['timeframes'], MAX_RESONANCE_TIMEFRAMES),
    mountedIndicators: readList('mountedIndicators', mounted, MAX_MOUNTED_INDICATORS).map(readIndicator),
    threshold,
  }
}

function readItem(value: unknown, index: number) {
  // The index goes into the error, as in "items[0].symbol", so the sender can find the bad entry.
  const name = `items[${index}]`
  const { symbol, instrumentId } = readRecord(name, value)
  return { symbol: readText(`${name}.symbol`, symbol), instrumentId: readText(`${name}.instrumentId`, instrumentId) }
}

function readIndicator(value: unknown, index: number): MountedResonanceIndicator {
  const name = `mountedIndicators[${index}]`
  // Only a missing "enabled" counts as true. Null fails the check below, whereas null overrides
  // are read as none.
  const { type, enabled = true, ruleOverrides } = readRecord(name, value)
  if (typeof enabled !== 'boolean') throw new InvalidField(`${name}.enabled`, 'must be true or false')
  // Only the values are checked here. The keys are passed on as they came.
  const overrides = Object.entries(readRecord(`${name}.ruleOverrides`, ruleOverrides ?? {})).map(([key, setting]) => {
    if (!isFiniteNumber(setting)) throw new InvalidField(`${name}.ruleOverrides`, 'must hold numbers')
    return [key, setting] as const
  })
  return { type: readText(`${name}.type`, type), enabled, ruleOverrides: Object.fromEntries(overrides) }
}
