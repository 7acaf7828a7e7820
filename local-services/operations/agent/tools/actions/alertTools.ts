// What an answer can do to the user's alerts. The service carries it out, after the user's click for every new one.
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { alertChannelsOf } from '#local-services/operations/agent/actions/alertActions.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { alertNameIn } from '#local-services/operations/agent/wording/alertNameIn.ts'
import {
  findVersion,
  keptVersionsOf,
  readLivingRules,
  type StoredRule,
} from '#local-services/operations/alerts/storedAlerts.ts'
import { nameIn, quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { ALERT_CHANGES, type AlertChangeItem, type AlertProposal } from '#packages/core/agent/actions/memberActions.ts'
import { ALERT_FREQUENCIES, defaultOperatorOf, directionOf, type AlertOperator } from '#packages/core/alerts/Alert.ts'
import {
  ALERT_INDICATORS,
  ALERT_INDICATOR_SPECS,
  ALERT_TIMEFRAMES,
  CROSS_PAIR_INDICATORS,
  DEFAULT_ALERT_TIMEFRAME,
  DEFAULT_MA_CROSS,
  DIVERGENCE_INDICATORS,
  isAlertPeriod,
  MAX_ALERT_PERIOD,
  type AlertIndicator,
  type AlertTimeframe,
} from '#packages/core/alerts/alertIndicators.ts'
import { areUsualPeriods, periodsOf, type IndicatorAlertSpec } from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { MARKET_SUPPORTED_TIMEFRAMES } from '#packages/core/markets/timeframes/marketCapability.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { MAX_ALERT_NAME_LENGTH, MAX_ALERTS_OF_ACCOUNT } from '#packages/core/wire/alerts.ts'
import { shownParamsOf } from '#local-services/operations/agent/tools/readIndicator.ts'
import { findListed, quoteArg } from './chartTools.ts'

/**
 * The condition and operator of a way are kept as one pair, so spreading an entry can't leave the
 * two disagreeing. The keys are also the values of the "direction" argument, and movedTo compares
 * stored operators with those of "above" and "below".
 */
const RULES = {
  above: { condition: 'price_above', operator: 'crossing_up' },
  below: { condition: 'price_below', operator: 'crossing_down' },
  either: { condition: 'price_cross', operator: 'crossing' },
} as const

/**
 * What a sign settles by itself. "condition" and "subject" go to the top of the spec, and the rest
 * is spread into its "indicator" part by specOf.
 */
type SignTraits = Pick<IndicatorAlertSpec, 'condition' | 'subject'> & Partial<IndicatorAlertSpec['indicator']>

/** What an indicator can do, as a language model calls it. */
const SIGNS = {
  golden_cross: { condition: 'indicator_cross', direction: 'golden' },
  death_cross: { condition: 'indicator_cross', direction: 'death' },
  bullish_divergence: { condition: 'indicator_divergence', divergenceTypes: ['bullish'] },
  bearish_divergence: { condition: 'indicator_divergence', divergenceTypes: ['bearish'] },
  rises_to: { condition: 'indicator', operator: 'crossing_up' },
  falls_to: { condition: 'indicator', operator: 'crossing_down' },
  close_above: { condition: 'indicator', operator: 'crossing_up', subject: 'close' },
  close_below: { condition: 'indicator', operator: 'crossing_down', subject: 'close' },
  close_crosses: { condition: 'indicator', operator: 'crossing', subject: 'close' },
} satisfies Record<string, SignTraits>
/** Lines that share the scale of the price. */
const PRICE_LINES: readonly AlertIndicator[] = ['MA', 'EMA', 'BOLL']

const period = z.int().min(1).max(MAX_ALERT_PERIOD).optional()
/**
 * The schema checks fields one by one. Which of them belong together depends on the sign and the
 * indicator, so specOf refuses the combinations that make no sense, such as "rises_to" without a
 * level.
 */
const signArgs = z.object({
  name: z.enum(ALERT_INDICATORS),
  sign: z
    .enum(Object.keys(SIGNS) as (keyof typeof SIGNS)[])
    .describe(
      'With "close_above", "close_below" and "close_crosses" (either way), a bar closes beyond the line of MA, EMA or BOLL.',
    ),
  level: z.number().optional().describe('For "rises_to" and "falls_to".'),
  line: z.string().max(20).optional().describe('Such as "dif" or "upper". Without it: the first line.'),
  period: period.describe('For a cross of two averages: the shorter one.'),
  slowPeriod: period.describe('For a cross of two averages.'),
  timeframe: z.enum(ALERT_TIMEFRAMES).optional().describe("Without it: the chart's."),
})

export type IndicatorSign = z.input<typeof signArgs>

/**
 * "price" and "indicator" are both optional here because run demands exactly one of them.
 * "isBackAdjusted" and "direction" are read for a price alone.
 */
const createArgs = z.object({
  quote: quoteArg,
  instrumentId: z.string().max(191),
  price: z.number().positive().optional(),
  isBackAdjusted: z
    .boolean()
    .default(false)
    .describe('The price was read from back-adjusted ("hfq") bars. The alert then waits for the price that is traded.'),
  direction: z
    .enum(['above', 'below', 'either'])
    .optional()
    .describe('Which way the price has to cross the level. Without it: the way from the latest price.'),
  indicator: signArgs.optional().describe('In place of a price.'),
  repeat: z.boolean().default(false).describe('Tells every time, not only the first.'),
})

/**
 * Nothing is stored here. The arguments become a proposal, built from either a price rule or an
 * indicator spec, and the model reads back what was proposed.
 */
export const createPriceAlert = defineTool({
  purpose:
    'Sets an alert that tells the user when a price is reached, or when an indicator gives a sign. The user confirms it first.',
  args: createArgs,
  gives: undefined,
  hasOthersWords: false,
  run(args: z.output<typeof createArgs>, reading) {
    const { quote, instrumentId, price, indicator, repeat } = args
    const instrument = findListed(instrumentId, reading)
    const { displaySymbol } = instrument
    // Both sides are equal when both arguments are given and also when both are missing, so this
    // one test refuses either case.
    if ((price === undefined) === (indicator === undefined)) {
      throw new ToolRefusal('invalid_arguments', 'Give either "price" or "indicator".')
    }
    // Either branch yields an object with a "condition", which is spread both into the proposal
    // and into the data. After the check above, a missing indicator means that the price is there,
    // hence the assertion.
    const condition = indicator
      ? specOf(indicator, instrument, reading)
      : priceRuleOf(instrument, price!, args, reading)
    const alertProposal: AlertProposal = {
      instrumentId,
      symbol: displaySymbol,
      displaySymbol,
      name: nameIn(instrument, reading.language),
      ...condition,
      frequency: repeat ? 'every_time' : 'once',
      channels: alertChannelsOf(reading.docs),
    }
    return {
      data: { proposed: { symbol: displaySymbol, ...condition }, happens: 'after the click of the user' },
      proposal: { type: 'create_price_alert', payload: { alertProposal }, quote },
    }
  },
})

/** An alert waits for prices as they are traded, and a back-adjusted chart shows others. */
function priceRuleOf(
  instrument: Instrument,
  level: number,
  { isBackAdjusted, direction }: z.output<typeof createArgs>,
  reading: Reading,
) {
  // The conversion has to come before the way is chosen, because wayTo compares the level with the
  // latest quote, which is a traded price. If quotedPrice gives zero or nothing usable, the
  // unformed price stays, so that the level doesn't become 0.
  const traded = isBackAdjusted ? reading.markets.tradedPrice(instrument, level, 'hfq') : level
  const price = quotedPrice(instrument, traded) || traded
  return { ...RULES[wayTo(price, direction, lastPriceOf(instrument, reading))], price }
}

/**
 * Picks the key of RULES. With a latest price of 100, a level of 110 gives "above" and a level of
 * 90 gives "below". Without a latest price, and with no way asked for, it is "either".
 */
function wayTo(price: number, asked: keyof typeof RULES | undefined, last: number | undefined): keyof typeof RULES {
  const way = asked ?? (last === undefined ? 'either' : price > last ? 'above' : 'below')
  // A level that the price has already passed is refused. Asking for "above" 90 at a price of 100
  // fails, as 100 >= 90. A level equal to the latest price fails too unless "either" was asked
  // for: 100 at 100 is taken as "below", and 100 <= 100. An unknown latest price refuses nothing.
  const isBehind = last !== undefined && ((way === 'above' && last >= price) || (way === 'below' && last <= price))
  if (isBehind) throw new ToolRefusal('already_reached', `The price is at ${last} already.`)
  return way
}

/**
 * Turns the flat arguments into one of three shapes of spec: a cross of two lines, a divergence,
 * or one line against a level or the close. The first two return early, so the checks on level and
 * line further down concern the third alone.
 */
function specOf(
  { name, sign, level: threshold, line, period, slowPeriod, timeframe }: z.output<typeof signArgs>,
  instrument: Instrument,
  reading: Reading,
): IndicatorAlertSpec {
  // What remains in "traits" is the direction, the divergence types or the operator, depending on
  // the sign.
  const { condition, subject, ...traits }: SignTraits = SIGNS[sign]
  const refuse = (reason: string) => new ToolRefusal('invalid_arguments', reason)
  const shown = reading.request.context?.interval
  // The chart's timeframe is used only if alerts know it and the market of this instrument offers
  // it. Otherwise the default applies, as the chart may show something quite different from the
  // instrument asked about.
  const hasShown = isOneOf(shown, ALERT_TIMEFRAMES) && hasBarsOf(instrument, shown)
  const facts = {
    timeframe: timeframe ?? (hasShown ? shown : DEFAULT_ALERT_TIMEFRAME),
    indicator: name,
    ...traits,
  }
  if (condition === 'indicator_cross') {
    if (!Object.values(CROSS_PAIR_INDICATORS).includes(name)) throw refuse(`${name} has no crosses.`)
    // Crosses other than those of MA take their periods from the chart. Where shownPeriodsOf gives
    // undefined, the key is left out altogether.
    if (name !== 'MA')
      return { condition, indicator: withoutUndefined({ ...facts, periods: shownPeriodsOf(name, reading) }) }
    // Each missing period falls back to its own default, so the pair is compared only after both
    // are filled in. A lone "period" that isn't below the default slow one is refused.
    const periods = [period ?? DEFAULT_MA_CROSS.fast, slowPeriod ?? DEFAULT_MA_CROSS.slow] as const
    if (periods[0] >= periods[1]) throw refuse('"period" has to be below "slowPeriod".')
    // The spread makes an ordinary array of the readonly pair.
    return { condition, indicator: { ...facts, periods: [...periods] } }
  }
  if (condition === 'indicator_divergence') {
    // The names are compared in lower case, unlike those of the other lists.
    if (!DIVERGENCE_INDICATORS.includes(name.toLowerCase())) throw refuse(`${name} has no divergences here.`)
    return { condition, indicator: facts }
  }
  // A comparison with the close makes sense only for a line on the scale of the price. These signs
  // need no level, and the next check asks for one from the others.
  if (subject && !PRICE_LINES.includes(name)) throw refuse(`A price can't cross ${name}.`)
  if (!subject && threshold === undefined) throw refuse('"level" is missing.')
  // An indicator without a default period gets 0, so that its line names can still be worked out
  // below.
  const { lines: linesOf, defaultPeriod = 0 } = ALERT_INDICATOR_SPECS[name]
  // A period that is asked for replaces the whole list of the chart, rather than its first entry.
  const periods = period === undefined ? shownPeriodsOf(name, reading) : [period]
  // The names of the lines can depend on the period, so they are worked out after it is known and
  // before the asked line is checked against them.
  const lines = linesOf(periods?.[0] ?? defaultPeriod)
  if (line !== undefined && !lines.includes(line)) throw refuse(`The lines of ${name} are ${lines.join(', ')}.`)
  // For a sign that compares the close, spreading false adds nothing, so a level given by mistake
  // doesn't reach the spec.
  const indicator = withoutUndefined({ ...facts, line: line ?? lines[0], periods, ...(!subject && { threshold }) })
  return { condition, indicator, ...(subject && { subject }) }
}

/**
 * The user speaks of the line on the chart, which may have other periods than the usual ones. Of several lines, none is
 * meant more than the others.
 */
function shownPeriodsOf(name: AlertIndicator, reading: Reading): number[] | undefined {
  // The chart may keep the settings of an indicator under another type than the alerts do. Without
  // such a type, the name itself is used.
  const { engineType = name, defaultPeriod } = ALERT_INDICATOR_SPECS[name]
  const periods = periodsOf(name, shownParamsOf(engineType, reading))
  // One period that alerts don't accept discards the whole list. An indicator with a default
  // period takes a single one, so a chart with two averages, such as 20 and 50, gives undefined
  // and leaves the choice to the default.
  if (!periods.every(isAlertPeriod) || (defaultPeriod && periods.length > 1)) return undefined
  // Undefined also stands for the usual periods, so a spec carries periods only where they differ.
  return areUsualPeriods(name, periods) ? undefined : periods
}

/** The chart may show another instrument, whose market has longer days. */
function hasBarsOf({ market }: Instrument, timeframe: AlertTimeframe): boolean {
  // Currencies trade around the clock, and have every length of bar.
  if (market === 'FX') return true
  const offered = MARKET_SUPPORTED_TIMEFRAMES.get(market)
  // For a market without an entry the left side is undefined, which isn't false, so the timeframe
  // is accepted. Only a known list without a match says no.
  return offered?.some((id) => normalizeTimeframe(id) === timeframe) !== false
}

/** The one that the alert will be checked against. That of a replay says nothing about it. */
function lastPriceOf(instrument: ReturnType<typeof findListed>, { request, markets }: Reading): number | undefined {
  if (request.context?.replayCutoffMs !== undefined) return undefined
  // A null becomes undefined, the one value that wayTo takes for an unknown price.
  return markets.read((market, nowMs) => market.quote(instrument, nowMs).last) ?? undefined
}

/**
 * Every operation shares this schema, so what a particular one needs stays optional here. The run
 * method checks for whose alerts are meant, and changeOf for the new value.
 */
const manageArgs = z.object({
  quote: quoteArg,
  op: z.enum(ALERT_CHANGES),
  alertIds: z
    .array(z.string().max(64))
    .min(1)
    .max(MAX_ALERTS_OF_ACCOUNT)
    .optional()
    .describe('Not for "delete_by_symbol".'),
  instrumentId: z.string().max(191).optional().describe('For "delete_by_symbol": whose alerts go.'),
  name: z.string().trim().min(1).max(MAX_ALERT_NAME_LENGTH).optional().describe('For "rename".'),
  price: z.number().positive().optional().describe('For "set_threshold".'),
  frequency: z.enum(ALERT_FREQUENCIES).optional().describe('For "set_frequency".'),
  version: z.int().min(1).optional().describe('For "restore_snapshot".'),
})

/**
 * Finds the alerts that are meant, then builds one item for each from describe and changeOf. The
 * change itself is left to the proposal.
 */
export const manageAlert = defineTool({
  purpose: 'Pauses, resumes, changes or deletes alerts that the user has. Deleting waits for their click.',
  args: manageArgs,
  gives: undefined,
  hasOthersWords: false,
  async run(args: z.output<typeof manageArgs>, reading) {
    const { quote, op, alertIds = [], instrumentId } = args
    const isBySymbol = op === 'delete_by_symbol'
    // "delete_by_symbol" goes by the instrument and ignores any ids. All other operations go by
    // the ids and ignore the instrument.
    if (isBySymbol ? instrumentId === undefined : alertIds.length === 0) {
      const missing = isBySymbol ? '"instrumentId" is missing.' : '"alertIds" is missing. "list_alerts" tells them.'
      throw new ToolRefusal('invalid_arguments', missing)
    }
    const rules = await readLivingRules(reading.docs, reading.turns)
    const meant = rules.filter((rule) => {
      return isBySymbol ? rule.instrumentId === instrumentId : alertIds.includes(rule.id)
    })
    // A request by ids is refused as a whole if some aren't found: of three different ids with two
    // known, none is changed.
    if (meant.length === 0 || (!isBySymbol && meant.length < alertIds.length)) {
      throw new ToolRefusal('alert_missing', 'The user has no such alert.')
    }
    // Whoever resumes all of their alerts means those that can still run.
    const changed = op === 'resume' ? meant.filter((rule) => !hasEnded(rule, reading)) : meant
    // Only "resume" can get here, since no other operation takes anything out of a list that has
    // at least one entry.
    if (changed.length === 0) {
      throw new ToolRefusal('alert_ended', 'The user can choose a later last day in the alerts panel.')
    }
    // The fields of changeOf are laid over those of describe. If changeOf refuses one alert, for
    // instance because it is paused already, the refusal ends the whole request.
    const items = changed.map((rule) => ({ ...describe(rule, reading), ...changeOf(rule, args, reading) }))
    const alertChange = { op, items }
    return {
      data: { proposed: { op, alerts: items.map(({ alertId, name }) => ({ alertId, name })) } },
      proposal: { type: 'alert_change', payload: { alertChange }, quote },
    }
  },
})

/** Whether the last day of the alert has passed. */
function hasEnded({ content }: StoredRule, { markets }: Reading): boolean {
  const { expiresAt } = content.params
  // An alert without a numeric last moment never counts as ended. One whose moment is exactly now
  // does.
  return isFiniteNumber(expiresAt) && markets.read((_, nowMs) => expiresAt <= nowMs)
}

/**
 * The part of an item that is the same for all operations: which alert it is, at which version,
 * and what it waits for at present.
 */
function describe(rule: StoredRule, reading: Reading): AlertChangeItem {
  const { id, version, content } = rule
  return {
    alertId: id,
    version,
    name: alertNameIn(rule, reading),
    symbol: content.symbol,
    condition: conditionOf(content),
  }
}

/**
 * Takes the script's text out of the parameters and keeps the rest. Present and restored
 * conditions both pass through here, so they can be compared field by field.
 */
function conditionOf({ type, params }: StoredRule['content']): AlertChangeItem['condition'] {
  const { scriptCode: _longText, ...condition } = params
  return { type, params: condition }
}

/**
 * Gives only the fields that the operation adds to an item. It throws for a value that is missing
 * and for a pause or resume that would change nothing.
 */
function changeOf(
  rule: StoredRule,
  { op, name, price, frequency, version }: z.output<typeof manageArgs>,
  reading: Reading,
): Partial<AlertChangeItem> {
  const missing = (field: string) => new ToolRefusal('invalid_arguments', `"${field}" is missing.`)
  const { params, type } = rule.content
  const isActive = rule.status === 'active'
  switch (op) {
    case 'pause':
    case 'resume':
      // The two sides agree when there is nothing to do: an active alert with "resume" is true and
      // true, and one that isn't active with "pause" is false and false.
      if (isActive === (op === 'resume')) throw new ToolRefusal('view_no_change', 'It is so already.')
      return {}
    case 'rename':
      if (!name) throw missing('name')
      return { toName: name }
    case 'set_threshold': {
      if (price === undefined) throw missing('price')
      // The present level can be stored under either name, and "threshold" goes first.
      const [from, conditions] = [params['threshold'] ?? params['price'], params['conditions']]
      // One new price can replace only one old price. An alert on an indicator, or one with two or
      // more conditions, is refused, which also means that movedTo never flattens several
      // conditions to one level.
      const isPlain = type.startsWith('price_') && !(Array.isArray(conditions) && conditions.length > 1)
      if (!isPlain) throw new ToolRefusal('alert_unsupported', 'This alert waits for more than one price.')
      const fromValue = isFiniteNumber(from) ? from : undefined
      return withoutUndefined({ toValue: price, fromValue, toCondition: movedTo(price, rule, reading) })
    }
    case 'set_frequency':
      if (!frequency) throw missing('frequency')
      return { toFrequency: frequency, fromFrequency: params['repeat'] === true ? 'every_time' : 'once' }
    case 'restore_snapshot': {
      // Only an earlier version can be restored, and it must be among the kept ones. If the
      // current version is 4, asking for 4 or 5 fails.
      const isKept = version !== undefined && version < rule.version && keptVersionsOf(rule).includes(version)
      const old = isKept ? findVersion(reading.docs, rule.id, version) : undefined
      if (!old) {
        // The refusal lists the earlier versions that can really be found, with their times, so
        // that the next attempt can name one of them.
        const known = keptVersionsOf(rule).flatMap((number) => {
          const kept = number < rule.version ? findVersion(reading.docs, rule.id, number) : undefined
          return kept ? `${number} of ${new Date(kept.activatedAt).toISOString()}` : []
        })
        const hint = known.length > 0 ? `It has the versions ${known.join(', ')}.` : 'It has no earlier version.'
        throw new ToolRefusal('invalid_arguments', hint)
      }
      return {
        snapshotVersion: old.version,
        snapshotCreatedAt: new Date(old.activatedAt).toISOString(),
        toCondition: conditionOf(old.content),
      }
    }
    // A deletion has no new value. The fields from describe already tell what goes.
    case 'delete':
    case 'delete_by_symbol':
      return {}
  }
}

/** From the latest price, the new level may lie the other way. An alert that doesn't care from where goes on so. */
function movedTo(
  price: number,
  { instrumentId, content: { type, params } }: StoredRule,
  reading: Reading,
): AlertChangeItem['condition'] {
  const instrument = reading.markets.catalogue.find(instrumentId)
  // An alert stored without an operator gets the usual one of its type.
  const { operator: shown = defaultOperatorOf(type) } = params
  const hasWay = shown === RULES.above.operator || shown === RULES.below.operator
  // An alert with a way is turned if need be: one that waits for a rise to 110 at a price of 100
  // waits for a fall once it is moved to 90. A level equal to the latest price is refused by
  // wayTo. Without a latest price it waits for both ways. If the instrument isn't in the
  // catalogue, type and operator stay as they are.
  const rule =
    instrument && hasWay
      ? RULES[wayTo(price, undefined, lastPriceOf(instrument, reading))]
      : { condition: type, operator: shown as AlertOperator }
  const { condition: toType, operator } = rule
  // The nested condition repeats the type, operator and level, so it has to move along with the
  // outer fields.
  const conditions = listOf(params['conditions']).map((own) => ({
    ...fieldsOf(own),
    type: toType,
    operator,
    value: price,
  }))
  // The level is written under both names, since a reader may look at either. Spreading these
  // fields last lets them replace the old ones, while unrelated parameters stay.
  const moved = { threshold: price, price, operator, condition: directionOf(operator), conditions }
  return { type: toType, params: { ...params, ...moved } }
}
