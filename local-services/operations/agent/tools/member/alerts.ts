/*
 * Reads a member's own alerts and the record of their hits. The list starts from the living rules
 * and adds to each the distance of the price, while the events come from stored hits, which carry
 * their own name and price. Both stop at knownUntilMs, so a replay learns nothing from after its
 * cutoff. Each answer also sets its own mark for others' words, depending on whether an alert on a
 * script is among what it returns.
 */
import { z } from 'zod'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  HIT,
  readLivingRules,
  type StoredHit,
  type StoredRule,
} from '#local-services/operations/alerts/storedAlerts.ts'
import { alertNameIn } from '#local-services/operations/agent/wording/alertNameIn.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isoOrNull, knownUntilMs, percentBetween } from './memberData.ts'

const MAX_EVENTS = 100

const listArgs = z.object({
  instrumentId: z.string().max(191).optional().describe('Only the alerts of this instrument.'),
})

export const listAlerts = defineTool({
  purpose: "The user's own alerts: what each one waits for, how far the price is from it, and when it was last hit.",
  args: listArgs,
  gives: undefined,
  hasOthersWords: false,
  async run({ instrumentId }: z.output<typeof listArgs>, reading) {
    const untilMs = knownUntilMs(reading)
    const rules = (await readLivingRules(reading.docs, reading.turns))
      .filter(({ storedAtMs }) => storedAtMs <= untilMs)
      .filter((rule) => !instrumentId || rule.instrumentId === instrumentId)
    const alerts = rules.map((rule) => describeRule(rule, reading))
    return { data: { count: rules.length, alerts }, hasOthersWords: alerts.some(isNamedByOthers) }
  },
})

/** An alert on a script may be named after it, and somebody else may have written that script. */
function isNamedByOthers({ type }: { type: string }): boolean {
  return type === 'script'
}

function describeRule({ id, content, status, statusReason, instrumentId, ...rule }: StoredRule, reading: Reading) {
  const { symbol, type, targetScope, params } = content
  // The script itself would fill the page. What it is called stands in the name.
  const { scriptCode: _scriptCode, ...condition } = params
  // `threshold` goes before `price`. A rule with neither has no level, and so no distance is told.
  const level = params['threshold'] ?? params['price']
  const instrument = reading.markets.catalogue.find(instrumentId)
  const last = instrument && reading.markets.read((market, nowMs) => market.quote(instrument, nowMs).last)
  // The distance needs a price alert, a finite level and a known last price; if one is missing,
  // both figures are left out.
  const isPrice = type.startsWith('price_') && isFiniteNumber(level) && last !== undefined
  const untilMs = knownUntilMs(reading)
  // An alert that was never hit gets Infinity. In a replay that lies after the cutoff, and outside
  // one isoOrNull turns it into null.
  const { lastHitMs = Infinity, triggerCount } = rule
  // With a last price of 50 and a level of 55, `distancePercent` is 10; a level below the price
  // gives a negative number.
  return {
    id,
    name: alertNameIn({ instrumentId, content }, reading),
    symbol,
    type,
    watches: targetScope,
    condition,
    ...(isPrice && { lastPrice: last, distancePercent: percentBetween(last, level) }),
    // In a replay, a later hit would tell where the price goes, and so would an alert that has stopped after it.
    lastTriggeredAt: lastHitMs <= untilMs ? isoOrNull(lastHitMs) : null,
    ...(untilMs === Infinity && { status, statusReason: statusReason ?? null, triggerCount }),
  }
}

const eventArgs = z.object({
  alertId: z.string().max(64).optional(),
  instrumentId: z.string().max(191).optional(),
  limit: z.int().min(1).max(MAX_EVENTS).default(30),
})

export const readAlertEvents = defineTool({
  purpose: "When the user's own alerts were triggered, and at which price. The newest first.",
  args: eventArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ alertId, instrumentId, limit }: z.output<typeof eventArgs>, reading) {
    const untilMs = knownUntilMs(reading)
    // Sorting comes last, after the filters, and the cut to `limit` follows it, so the hits that
    // are kept are the newest.
    const hits = reading.docs
      .list<StoredHit>(HIT)
      .map(({ body }) => body.event)
      .filter((event) => event.timestamp <= untilMs)
      .filter((event) => !alertId || event.alertId === alertId)
      .filter(({ symbol }) => {
        // A hit is matched by its symbol through the catalogue. One whose symbol the catalogue
        // can't find is dropped when an instrument is asked for.
        return !instrumentId || reading.markets.catalogue.findBySymbol(symbol)?.instrumentId === instrumentId
      })
      .toSorted((a, b) => b.timestamp - a.timestamp)
    // Also reached when the filters or the replay's cutoff leave nothing over.
    if (hits.length === 0) throw new ToolRefusal('no_data', 'None of these alerts has been triggered.')
    const events = hits.slice(0, limit).map((event) => ({
      alertId: event.alertId,
      name: event.alertName,
      symbol: event.symbol,
      type: event.type,
      reading: event.price,
      // What a strategy has done.
      ...(event.source && { source: event.source, direction: event.direction }),
      triggeredAt: isoOrNull(event.timestamp),
    }))
    // `count` covers all hits that matched, while the mark looks only at the events that are
    // returned.
    return { data: { count: hits.length, events }, hasOthersWords: events.some(isNamedByOthers) }
  },
})
