// What an answer can do to the user's alerts. The service carries it out, after the user's click for every new one.
import { z } from 'zod'
import { alertChannelsOf } from '#local-services/operations/agent/actions/alertActions.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  findVersion,
  keptVersionsOf,
  rulesOf,
  type StoredRule,
} from '#local-services/operations/alerts/storedAlerts.ts'
import { ALERT_CHANGES, type AlertChangeItem, type AlertProposal } from '#packages/core/agent/actions/memberActions.ts'
import { ALERT_FREQUENCIES } from '#packages/core/alerts/Alert.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { MAX_ALERT_NAME_LENGTH } from '#packages/core/wire/alerts.ts'
import { findListed, quoteArg } from './chartTools.ts'

const MAX_CHANGED = 50

const RULES = {
  above: { condition: 'price_above', operator: 'crossing_up' },
  below: { condition: 'price_below', operator: 'crossing_down' },
  either: { condition: 'price_cross', operator: 'crossing' },
} as const

const createArgs = z.object({
  quote: quoteArg,
  instrumentId: z.string().max(191),
  price: z.number().positive(),
  direction: z
    .enum(['above', 'below', 'either'])
    .optional()
    .describe('Which way the price has to cross the level. Without it: the way from the latest price.'),
  repeat: z.boolean().default(false).describe('Tells every crossing, not only the first.'),
})

export const createPriceAlert = defineTool({
  purpose: 'Sets an alert that tells the user when a price is reached. The user confirms it first.',
  args: createArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, instrumentId, price, direction, repeat }: z.output<typeof createArgs>, reading) {
    const instrument = findListed(instrumentId, reading)
    const { displaySymbol, names } = instrument
    const last = lastPriceOf(instrument, reading)
    const way = direction ?? (last === undefined ? 'either' : price > last ? 'above' : 'below')
    const isBehind = last !== undefined && ((way === 'above' && last >= price) || (way === 'below' && last <= price))
    if (isBehind) throw new ToolRefusal('already_reached', `The price is at ${last} already.`)
    const alertProposal: AlertProposal = {
      instrumentId,
      symbol: displaySymbol,
      displaySymbol,
      name: reading.language.startsWith('zh') ? names.zh : names.en,
      ...RULES[way],
      price,
      frequency: repeat ? 'every_time' : 'once',
      channels: alertChannelsOf(reading.docs),
    }
    return {
      data: { proposed: { symbol: displaySymbol, ...RULES[way], price }, happens: 'after the click of the user' },
      proposal: { type: 'create_price_alert', payload: { alertProposal }, quote },
    }
  },
})

/** The one that the alert will be checked against. That of a replay says nothing about it. */
function lastPriceOf(instrument: ReturnType<typeof findListed>, { request, markets }: Reading): number | undefined {
  if (request.context?.replayCutoffMs !== undefined) return undefined
  return markets.read((market, nowMs) => market.quote(instrument, nowMs).last) ?? undefined
}

const manageArgs = z.object({
  quote: quoteArg,
  op: z.enum(ALERT_CHANGES),
  alertIds: z.array(z.string().max(64)).min(1).max(MAX_CHANGED).optional().describe('Not for "delete_by_symbol".'),
  instrumentId: z.string().max(191).optional().describe('For "delete_by_symbol": whose alerts go.'),
  name: z.string().trim().min(1).max(MAX_ALERT_NAME_LENGTH).optional().describe('For "rename".'),
  price: z.number().positive().optional().describe('For "set_threshold".'),
  frequency: z.enum(ALERT_FREQUENCIES).optional().describe('For "set_frequency".'),
  version: z.int().min(1).optional().describe('For "restore_snapshot".'),
})

export const manageAlert = defineTool({
  purpose: 'Pauses, resumes, changes or deletes alerts that the user has. Deleting waits for their click.',
  args: manageArgs,
  gives: undefined,
  hasOthersWords: false,
  run(args: z.output<typeof manageArgs>, reading) {
    const { quote, op, alertIds = [], instrumentId } = args
    const rules = rulesOf(reading.docs).filter(({ status }) => status !== 'deleted')
    const meant = rules.filter((rule) => {
      return op === 'delete_by_symbol' ? rule.instrumentId === instrumentId : alertIds.includes(rule.id)
    })
    if (meant.length === 0 || (op !== 'delete_by_symbol' && meant.length < alertIds.length)) {
      throw new ToolRefusal('alert_missing', 'The user has no such alert.')
    }
    if (meant.length > MAX_CHANGED) throw new ToolRefusal('too_many_operations', `At most ${MAX_CHANGED} at once.`)
    const items = meant.map((rule) => ({ ...describe(rule), ...changeOf(rule, args, reading) }))
    const alertChange = { op, items }
    return {
      data: { proposed: { op, alerts: items.map(({ alertId, name }) => ({ alertId, name })) } },
      proposal: { type: 'alert_change', payload: { alertChange }, quote },
    }
  },
})

function describe({ id, version, content }: StoredRule): AlertChangeItem {
  const { name, symbol, type, params } = content
  const { scriptCode: _longText, ...condition } = params
  return { alertId: id, version, name, symbol, condition: { type, params: condition } }
}

function changeOf(
  rule: StoredRule,
  { op, name, price, frequency, version }: z.output<typeof manageArgs>,
  { docs }: Reading,
): Partial<AlertChangeItem> {
  const missing = (field: string) => new ToolRefusal('invalid_arguments', `"${field}" is missing.`)
  const { params, type } = rule.content
  const isActive = rule.status === 'active'
  switch (op) {
    case 'pause':
    case 'resume':
      if (isActive === (op === 'resume')) throw new ToolRefusal('view_no_change', 'It is so already.')
      return {}
    case 'rename':
      if (!name) throw missing('name')
      return { toName: name }
    case 'set_threshold': {
      if (price === undefined) throw missing('price')
      const [from, conditions] = [params['threshold'] ?? params['price'], params['conditions']]
      const isPlain = type.startsWith('price_') && !(Array.isArray(conditions) && conditions.length > 1)
      if (!isPlain) throw new ToolRefusal('alert_unsupported', 'This alert waits for more than one price.')
      return withoutUndefined({ toValue: price, fromValue: isFiniteNumber(from) ? from : undefined })
    }
    case 'set_frequency':
      if (!frequency) throw missing('frequency')
      return { toFrequency: frequency, fromFrequency: params['repeat'] === true ? 'every_time' : 'once' }
    case 'restore_snapshot': {
      const isKept = version !== undefined && version < rule.version && keptVersionsOf(rule).includes(version)
      const old = isKept ? findVersion(docs, rule.id, version) : undefined
      if (!old) throw new ToolRefusal('invalid_arguments', 'There is no such version.')
      return { snapshotVersion: old.version, snapshotCreatedAt: new Date(old.activatedAt).toISOString() }
    }
    case 'delete':
    case 'delete_by_symbol':
      return {}
  }
}
