// What can be done with which thing. A new one is a row here, and its words are rows of `vocabulary.ts`.
import type {
  DrawingType,
  HowMany,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { CHART_GRIDS, chartCountOf } from '#packages/core/agent/actions/ChartOp.ts'
import type { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { TF_MINUTES } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { alertsIn } from './alertsAsked.ts'
import {
  asked,
  detailsOf,
  instrumentsOf,
  lookOf,
  numbersOf,
  oldNumbersOf,
  pricesOf,
  says,
  type AskedThing,
  type Spoken,
} from './AskedThing.ts'
import type { Role, ThingKind } from './Word.ts'

/**
 * Turns one thing that a clause speaks of into the actions that the user requests. `ROWS` holds,
 * for each kind of thing, an ordered list of rows, and `row` parses the compact strings in which
 * verbs and details are written. `actionsFor` goes through the rows that fit the thing's verb,
 * passes over those whose details don't fit, and takes the first whose `act` gives a result. An
 * `act` can thus decline by returning undefined, which hands the thing to the next row, so the
 * order of rows is part of their meaning. `takes` and `canBe` put questions to the same table
 * without running an `act`.
 */
type Act = (thing: AskedThing, spoken: Spoken) => RequestedAction | readonly RequestedAction[] | undefined

interface Row {
  verbs: ReadonlySet<string>
  details: ReadonlySet<string>
  /**
   * Each of these is in `details` too, since `row` fills both from one string. A row is passed
   * over if one of them is missing.
   */
  needed: readonly string[]
  act: Act
}

/** "-" stands for no verb. */
const APPEARS = 'add show open on'
const SEEN = `${APPEARS} see want`
/**
 * The leading "-" lets these rows match a thing without a verb, because `rowsFor` looks up "-"
 * when the verb is undefined.
 */
const BECOMES = `- set change ${SEEN}`
/**
 * "hide" is left out, and `GOES` adds it. Indicators need the two apart, as removing and hiding
 * them are different actions.
 */
const ENDS = 'remove clear off cancel'
const GOES = `${ENDS} hide without`

/** The verbs, the details that may stand beside them, with "!" those that must, and what is done. */
function row(verbs: string, details: string, act: Act): Row {
  // An empty string splits into one empty word, which the filter drops. So '' means a row that
  // takes no details. "look! all" gives the details look and all, of which look is needed.
  const listed = details.split(' ').filter(Boolean)
  return {
    verbs: new Set(verbs.split(' ')),
    details: new Set(listed.map((detail) => detail.replace('!', ''))),
    needed: listed.flatMap((detail) => (detail.endsWith('!') ? detail.slice(0, -1) : [])),
    act,
  }
}

/** "Delete the alert" is one, "delete my alerts" are all, and 删掉提醒 can be either. */
function howManyOf(thing: AskedThing): HowMany {
  // Asked first, so "all" wins if a word such as "it" stands beside it.
  if (says(thing, 'all') || thing.value === 'all') return 'all'
  // Undefined leaves open whether one or all are meant, for whoever carries out the action.
  return says(thing, 'it') || says(thing, 'some') || thing.value === 'one' ? 'one' : undefined
}

const MINUTES_OF_HOUR = 60
/** "90 minutes" become a timeframe of the user's own, in the form that the charts know. */
function timeframeOf({ value, number = 1 }: AskedThing): string {
  // A leading "#" marks a unit that has to be counted with `number`. Other values are timeframes
  // already.
  if (!value.startsWith('#')) return value
  const minutes = value === '#H' ? number * MINUTES_OF_HOUR : number
  // A standard interval of the same length is preferred. "#H" with 2 is 120 minutes: if an
  // interval has 120, that one is returned, otherwise `custom_2H`, which keeps the user's number
  // and unit rather than the minutes.
  return BAR_INTERVALS.find((interval) => TF_MINUTES.get(interval) === minutes) ?? `custom_${number}${value.slice(1)}`
}

function gridOf({ value, number }: AskedThing): (typeof CHART_GRIDS)[number] | undefined {
  // "#charts" asks by count, and the first grid with that many charts wins. Other values must be
  // the grid's own name. With no match the result is undefined, and the row declines.
  return CHART_GRIDS.find((grid) => (value === '#charts' ? chartCountOf(grid) === number : grid === value))
}

/**
 * Taking a scale away needs another in its place, so "without log" becomes a request for linear.
 * Linear itself stays linear.
 */
const NOT_ON = { linear: 'linear', log: 'linear', percent: 'linear' } as const

/**
 * Put a narrower row before a wider one with the same verb, as the first that gives a result wins.
 * For an instrument, "add" with a place must come before the bare "add", which would accept it as
 * well. A kind with an empty list, such as `rest`, can be spoken of but gives no action by itself.
 */
const ROWS: Record<ThingKind, readonly Row[]> = {
  timeframe: [
    row(`${BECOMES} move`, 'chart beside', (thing) => ({
      ...asked(thing),
      kind: 'timeframe',
      timeframe: timeframeOf(thing),
    })),
  ],
  type: [
    row(`${BECOMES} create`, 'newCharts!', (thing) => {
      return { ...asked(thing), kind: 'newCharts', chartType: thing.value as ChartType }
    }),
    row(`${BECOMES} create draw`, 'chart', (thing) => {
      // "From this candle on" asks for no candles.
      if (thing.value === 'candles' && !thing.verb) return undefined
      // The word's value is plural while the chart type is singular, so this one is translated and
      // the others pass through.
      const chartType = thing.value === 'candles' ? 'candle' : (thing.value as ChartType)
      return { ...asked(thing), kind: 'type', chartType }
    }),
  ],
  scale: [
    row(`${BECOMES} create`, 'chart', (thing) => {
      return { ...asked(thing), kind: 'scale', scale: thing.value as keyof typeof NOT_ON }
    }),
    row(GOES, '', (thing) => ({ ...asked(thing), kind: 'scale', scale: NOT_ON[thing.value as keyof typeof NOT_ON] })),
  ],
  theme: [
    row(BECOMES, 'chart', (thing) => {
      return { ...asked(thing), kind: 'theme', brightness: thing.value as 'dark' | 'light' }
    }),
  ],
  colors: [
    row(BECOMES, 'direction look', (thing) => {
      return { ...asked(thing), kind: 'priceColors', colors: thing.value as 'red_up' | 'green_up' | 'swapped' }
    }),
  ],
  direction: [
    row('- set change show see', 'look!', (thing) => {
      const { color } = lookOf(thing) ?? {}
      // The thing's value becomes the key, so that one direction alone gets the color. A look
      // without a color, such as a line width, gives no action.
      return color ? { ...asked(thing), kind: 'priceColors', colors: { [thing.value]: color } } : undefined
    }),
  ],
  grid: [
    row(`${BECOMES} create`, 'beside chart', (thing) => {
      // "more" names no grid, so it is handled before `gridOf` would look for one.
      if (thing.value === 'more') return { ...asked(thing), kind: 'addChart' }
      const grid = gridOf(thing)
      return grid && { ...asked(thing), kind: 'grid', grid }
    }),
  ],
  chart: [
    row(`${ENDS} hide exit`, 'place!', (thing) => ({ ...asked(thing), kind: 'closeCharts' })),
    row('only', 'place!', (thing) => ({ ...asked(thing), kind: 'keepCharts' })),
  ],
  view: [
    row('- set change see show move', 'chart it degree', (thing) => {
      return { ...asked(thing), kind: 'view', view: thing.value as 'in' | 'out' | 'newest' }
    }),
  ],
  volume: [
    row(APPEARS, 'it', (thing) => ({ ...asked(thing), kind: 'volume', isShown: true })),
    row(GOES, 'it', (thing) => ({ ...asked(thing), kind: 'volume', isShown: false })),
  ],
  switch: [
    row(`${APPEARS} draw`, 'it', (thing) => switched(thing, true)),
    row(GOES, 'it', (thing) => switched(thing, false)),
  ],
  panel: [row(`${SEEN} change`, 'it', (thing) => ({ ...asked(thing), kind: 'panel', panel: thing.value }))],
  analysis: [
    row(`${APPEARS} draw start`, 'chart', (thing) => analysed(thing, true)),
    row(`${GOES} exit`, 'chart', (thing) => analysed(thing, false)),
  ],
  instrument: [
    row('- show open see set change on', 'chart beside it', (thing) => {
      return { ...asked(thing), kind: 'show', instrumentId: thing.value }
    }),
    row('add set move', 'into!', (thing, { group }) => {
      // `group` comes from what was said before, not from this thing, and may be undefined.
      return { ...asked(thing), kind: 'watch', instrumentIds: [thing.value], group }
    }),
    row('add', 'place! chart', (thing) => ({ ...asked(thing), kind: 'show', instrumentId: thing.value })),
    row('add', '', (thing, { isChartNew }) => {
      // After a new chart was asked for, "add" fills that chart, which is the last one. Otherwise
      // it puts the instrument on the watchlist.
      return isChartNew
        ? { ...asked(thing), kind: 'show', instrumentId: thing.value, charts: ['last'] }
        : { ...asked(thing), kind: 'watch', instrumentIds: [thing.value] }
    }),
  ],
  indicator: [
    row('- set change raise lower', 'param! number! period it', setParam),
    row('- set change raise lower', 'number length old look! period all it', setIndicator),
    row('set change raise lower', 'number! old period all it', setIndicator),
    row('set change raise lower', 'length! old period all it', setIndicator),
    row(`add draw overlay want ${APPEARS}`, 'number length look period pane some it param', addIndicator),
    row(`${ENDS} without`, 'number length all both it', (thing) => ({
      ...asked(thing),
      kind: 'removeIndicator',
      indicatorId: thing.value,
      numbers: numbersOf(thing),
    })),
    row('hide', 'number length all both it', (thing) => ({
      ...asked(thing),
      kind: 'hideIndicator',
      indicatorId: thing.value,
      numbers: numbersOf(thing),
    })),
  ],
  indicators: [
    row(`${ENDS} without`, 'all both pane it rest', (thing) => ({
      ...asked(thing),
      kind: 'removeIndicators',
      pane: paneOf(thing),
    })),
    row('hide', 'all both pane it rest', (thing) => ({ ...asked(thing), kind: 'hideIndicators', pane: paneOf(thing) })),
    row('show on', 'all both pane it rest', (thing) => ({
      ...asked(thing),
      kind: 'showIndicators',
      pane: paneOf(thing),
    })),
  ],
  rest: [],
  drawing: [
    row('- set change', 'look! all number old it some', (thing) => {
      return { ...asked(thing), kind: 'setDrawings', look: lookOf(thing)!, ...drawingsOf(thing) }
    }),
    row('move change raise lower', 'number! old it some', (thing) => {
      // Exactly one new number is accepted. With two it would be unclear where the drawing should
      // go.
      const [to, ...others] = numbersOf(thing) ?? []
      const [price] = oldNumbersOf(thing) ?? []
      if (to === undefined || others.length > 0) return undefined
      // `price` must come after the spread. `drawingsOf` falls back to the new number if no old
      // one is told, so "move the line to 110" would otherwise look for a line at 110. "From 100
      // to 110" gives `to` 110 and `price` 100.
      return { ...asked(thing), kind: 'moveDrawing', to, ...drawingsOf(thing), price }
    }),
    row('- draw create set add see want', 'number days field latest look name some levels purpose', drawLines),
    row('show open see on', 'all it', (thing) => ({ ...asked(thing), kind: 'showDrawings', ...drawingsOf(thing) })),
    row('remove clear cancel', 'number all both it some', (thing) => {
      return { ...asked(thing), kind: 'removeDrawings', ...drawingsOf(thing) }
    }),
    row('hide off without', 'number all both it some', (thing) => {
      // "off" hides drawings, while for indicators it is among the verbs that remove.
      return { ...asked(thing), kind: 'hideDrawings', ...drawingsOf(thing) }
    }),
  ],
  drawings: [
    row('- set change', 'look! all both it', (thing) => {
      return { ...asked(thing), kind: 'setDrawings', look: lookOf(thing)!, howMany: 'all' }
    }),
    row('remove clear cancel', 'all both it rest', (thing) => ({
      ...asked(thing),
      kind: 'removeDrawings',
      howMany: 'all',
    })),
    row('hide off without', 'all both it rest', (thing) => ({ ...asked(thing), kind: 'hideDrawings', howMany: 'all' })),
    row('show open see on', 'all both it rest', (thing) => ({ ...asked(thing), kind: 'showDrawings', howMany: 'all' })),
  ],
  levels: [
    row(`draw create set ${SEEN}`, 'number! look', (thing) => {
      return { ...asked(thing), kind: 'draw', type: 'horizontalLine', prices: numbersOf(thing), look: lookOf(thing) }
    }),
    row(`draw ${APPEARS}`, 'levels all it', (thing) => {
      // Undefined stands for no particular side: either the word names none, or levels are
      // mentioned again among the details.
      const side = thing.value === '.' || says(thing, 'levels') ? undefined : (thing.value as 'support' | 'resistance')
      return { ...asked(thing), kind: 'drawLevels', side }
    }),
  ],
  alerts: [
    row('change move set', 'number! old instrument it indicator', (thing) => {
      const [to, ...others] = numbersOf(thing) ?? []
      // "Set" is also how a new alert is asked for. It counts as a move if "it" or an old number
      // shows that the alert exists. "Set an alert at 200" therefore declines here and reaches the
      // row of `alertsIn`, while "move" and "change" need no such sign.
      const isPlaced = thing.verb !== 'set' || says(thing, 'it') || oldNumbersOf(thing) !== undefined
      if (to === undefined || others.length > 0 || !isPlaced) return undefined
      // The old numbers replace the `prices` of `alertsOf`, which are the new ones. They tell
      // which alert is meant, and are undefined if none was told.
      return { ...asked(thing), kind: 'moveAlert', to, ...alertsOf(thing), prices: oldNumbersOf(thing) }
    }),
    row(
      `- alert set create draw ${APPEARS}`,
      'number percent instrument relation sign indicator field days latest levels when it some purpose',
      alertsIn,
    ),
    row('pause off hide exit', 'instrument number all both it rest indicator', (thing) => {
      // "off" pauses alerts and keeps them, so that "on" in the next row can resume them.
      return { ...asked(thing), kind: 'pauseAlerts', ...alertsOf(thing) }
    }),
    row('resume on open start play', 'instrument number all both it rest indicator', (thing) => {
      return { ...asked(thing), kind: 'resumeAlerts', ...alertsOf(thing) }
    }),
    row('remove cancel clear', 'instrument number all both it rest indicator some', (thing) => {
      return { ...asked(thing), kind: 'removeAlerts', ...alertsOf(thing) }
    }),
    row('show see', 'all', (thing) => ({ ...asked(thing), kind: 'panel', panel: 'alerts' })),
  ],
  watchlist: [
    row('- add set move follow', 'instrument it', (thing, spoken) => watched(thing, spoken, 'watch')),
    row('remove off cancel unfollow', 'instrument it', (thing, spoken) => watched(thing, spoken, 'unwatch')),
    row('- show open see on', '', (thing) => ({ ...asked(thing), kind: 'panel', panel: 'watchlist' })),
  ],
  position: [
    row('set change move add pin', 'position instrument watchlist it', (thing, { instrumentIds }) => {
      // Instruments named beside the thing win over those spoken of before. If both lists are
      // empty, `find` gives undefined.
      const meant = [instrumentsOf(thing), instrumentIds].find((ids) => ids.length > 0)
      const position = thing.value as 'first' | 'last'
      const reorder = { ...asked(thing), kind: 'reorder' as const, position, instrumentIds: meant }
      const isNew = thing.verb === 'add' && says(thing, 'watchlist')
      // The instrument is put on the list first and moved second, since a position means nothing
      // for one that isn't there yet. `actionsFor` passes the pair on in this order.
      return isNew ? [{ ...asked(thing), kind: 'watch', instrumentIds: meant }, reorder] : reorder
    }),
  ],
  group: [
    row('- add set move change', 'name! instrument it watchlist', (thing, { instrumentIds, textOf }) => {
      const meant = [instrumentsOf(thing), instrumentIds].find((ids) => ids.length > 0)
      return { ...asked(thing), kind: 'watch', group: nameOf(thing, textOf), instrumentIds: meant }
    }),
    row('create add set', 'name! watchlist', (thing, { textOf }) => {
      return { ...asked(thing), kind: 'createGroup', group: nameOf(thing, textOf) }
    }),
    row('rename change', 'name! old watchlist', (thing, { textOf }) => {
      // Read from all details, whether marked as old or not, because the name to be replaced
      // counts too. The order in the text decides: the present name first, the new one second.
      const names = thing.details.filter(({ role }) => role === 'name').map(textOf)
      const [group = '', name = ''] = names
      // With one name or three it can't be told what is renamed to what, so the row declines.
      return names.length === 2 ? { ...asked(thing), kind: 'renameGroup', group, name } : undefined
    }),
    row('remove cancel clear', 'name! watchlist', (thing, { textOf }) => {
      return { ...asked(thing), kind: 'deleteGroup', group: nameOf(thing, textOf) }
    }),
  ],
  replay: [
    row(`- start add create ${APPEARS} change play`, 'days', (thing, { textOf }) => {
      const [days] = detailsOf(thing, 'days').map(textOf)
      // "Play" continues a replay unless days are told. With days, it starts one from there, like
      // the other verbs of this row.
      return thing.verb === 'play' && !days
        ? { ...asked(thing), kind: 'playReplay' }
        : { ...asked(thing), kind: 'startReplay', days }
    }),
    row('pause', '', (thing) => ({ ...asked(thing), kind: 'pauseReplay' })),
    row('resume play', '', (thing) => ({ ...asked(thing), kind: 'playReplay' })),
    row('exit off cancel', '', (thing) => ({ ...asked(thing), kind: 'exitReplay' })),
    row('step move', 'bars', (thing) => {
      // One step if no bars are mentioned, or if they come without a number.
      const [{ number = 1 } = {}] = detailsOf(thing, 'bars')
      return { ...asked(thing), kind: 'stepReplay', steps: number }
    }),
    row('- set change play see', 'degree!', (thing) => {
      const [{ value } = { value: '' }] = detailsOf(thing, 'degree')
      // "Play faster" gets here because the first replay row doesn't take a degree, though it has
      // the verb "play".
      return { ...asked(thing), kind: 'replaySpeed', speed: value as 'faster' | 'slower' }
    }),
  ],
  speed: [
    row('- set change raise lower', 'number degree replay', (thing) => {
      const [number] = numbersOf(thing) ?? []
      const [degree] = detailsOf(thing, 'degree')
      // From the most explicit to the least: a number among the details, the thing's own number,
      // "faster" or "slower", and last the value itself read as a number. A value of "." carries
      // no speed.
      const speed = number ?? thing.number ?? degree?.value ?? (thing.value === '.' ? undefined : Number(thing.value))
      // This also turns away 0 and the NaN of a value that isn't a number, which `??` lets
      // through.
      return speed ? { ...asked(thing), kind: 'replaySpeed', speed: speed as number | 'faster' | 'slower' } : undefined
    }),
  ],
  nextBar: [row('- show see step', 'replay', (thing) => ({ ...asked(thing), kind: 'stepReplay', steps: 1 }))],
  undo: [
    row('undo cancel remove change', 'it all both', (thing) => {
      // "Both" is accepted as a detail but doesn't count as all.
      return { ...asked(thing), kind: 'undo', howMany: says(thing, 'all') || thing.value === 'all' ? 'all' : undefined }
    }),
  ],
  days: [
    row('see show change move open set', 'chart last all', (thing, { textOf }) => {
      // The days are handed on in the user's own words and not turned into dates here.
      return { ...asked(thing), kind: 'view', view: { days: textOf(thing) } }
    }),
  ],
  bars: [
    row('see show change', 'last!', (thing) => {
      // A missing number and 0 both give no action.
      return thing.number ? { ...asked(thing), kind: 'view', view: { lastBars: thing.number } } : undefined
    }),
  ],
}

function switched(thing: AskedThing, isShown: boolean): RequestedAction {
  // The cast isn't checked at run time. The values that the vocabulary gives to a switch have to
  // be names in `DISPLAY_SWITCHES`.
  return { ...asked(thing), kind: 'display', name: thing.value as (typeof DISPLAY_SWITCHES)[number], isShown }
}

function analysed(thing: AskedThing, isShown: boolean): RequestedAction {
  return { ...asked(thing), kind: 'analysis', analysis: thing.value as AdvancedIndicatorType, isShown }
}

function paneOf(thing: AskedThing): 'main' | 'sub' | undefined {
  // Undefined if no pane was named. Of several, the first counts.
  return detailsOf(thing, 'pane')[0]?.value as 'main' | 'sub' | undefined
}

/**
 * With a parameter, the number belongs to that parameter and not to the indicator's periods, so
 * two actions result: add, then set. If `setParam` declines, nothing is added either, rather than
 * an indicator without the setting that was asked for.
 */
function addIndicator(thing: AskedThing): RequestedAction | readonly RequestedAction[] | undefined {
  if (says(thing, 'param')) {
    const set = setParam(thing)
    return set && [{ ...asked(thing), kind: 'addIndicator', indicatorId: thing.value }, set]
  }
  return {
    ...asked(thing),
    kind: 'addIndicator',
    indicatorId: thing.value,
    numbers: numbersOf(thing),
    look: lookOf(thing),
    pane: paneOf(thing),
  }
}

/** "Bollinger bands with 2.5 standard deviations" */
function setParam(thing: AskedThing): RequestedAction | undefined {
  const [param] = detailsOf(thing, 'param')
  const [value, ...others] = numbersOf(thing) ?? []
  // One parameter takes one value. 2.5 ends up in `params` under the parameter's own key, while
  // two numbers make the request unclear.
  if (!param || value === undefined || others.length > 0) return undefined
  return { ...asked(thing), kind: 'setIndicator', indicatorId: thing.value, params: { [param.value]: value } }
}

function setIndicator(thing: AskedThing): RequestedAction | undefined {
  // "From 14 to 9" gives `numbers` [9] and `old` [14], so the old value can tell which of several
  // is to change.
  const [numbers, old, look] = [numbersOf(thing), oldNumbersOf(thing), lookOf(thing)]
  // Without a new number or a look there is nothing to set.
  if (!numbers && !look) return undefined
  return { ...asked(thing), kind: 'setIndicator', indicatorId: thing.value, numbers, old, look }
}

/**
 * A plain "line" is drawn as a horizontal one. Things that are missing here make `drawLines`
 * decline.
 */
const DRAWN: Record<string, DrawingType> = {
  line: 'horizontalLine',
  horizontalLine: 'horizontalLine',
  trendLine: 'trendLine',
  rectangle: 'rectangle',
  fibonacci: 'fibonacci',
}

function drawLines(thing: AskedThing, spoken: Spoken): RequestedAction | undefined {
  const type = DRAWN[thing.value]
  const prices = pricesOf(thing, spoken)
  const isAtPrice = type === 'horizontalLine' || type === 'rectangle'
  // Prices must be there exactly when the type is placed by price: a horizontal line without one
  // is declined, and so is a trend line with one. A rectangle needs two, its upper and lower edge,
  // so 1900 alone is not enough.
  if (!type || prices.length > 0 !== isAtPrice || (type === 'rectangle' && prices.length !== 2)) return undefined
  const [name] = detailsOf(thing, 'name')
  const label = name && spoken.textOf(name)
  return { ...asked(thing), kind: 'draw', type, prices: isAtPrice ? prices : undefined, look: lookOf(thing), label }
}

function drawingsOf(thing: AskedThing) {
  // When drawings are looked up, "line" is taken loosely and leaves the type open, unlike in
  // `DRAWN`, where it becomes a horizontal line.
  const isAny = thing.value === 'line'
  // An old number tells better where the drawing is now. Without one, as in "remove the line at
  // 100", the plain number does. Further numbers are ignored.
  const [price] = oldNumbersOf(thing) ?? numbersOf(thing) ?? []
  return { type: isAny ? undefined : thing.value, price, howMany: howManyOf(thing) }
}

/**
 * Describes which alerts are meant. What wasn't said stays undefined instead of an empty list, so
 * it doesn't narrow the choice.
 */
function alertsOf(thing: AskedThing) {
  const [instrumentIds, indicator] = [instrumentsOf(thing), detailsOf(thing, 'indicator')[0]]
  return {
    instrumentIds: instrumentIds.length > 0 ? instrumentIds : undefined,
    prices: numbersOf(thing),
    indicatorId: indicator?.value,
    howMany: howManyOf(thing),
  }
}

function watched(thing: AskedThing, { instrumentIds }: Spoken, kind: 'watch' | 'unwatch'): RequestedAction | undefined {
  const named = instrumentsOf(thing)
  // Instruments in the thing itself come before those mentioned earlier. If there are neither, the
  // action is still returned, with `instrumentIds` undefined.
  const meant = named.length > 0 ? named : instrumentIds
  return { ...asked(thing), kind, instrumentIds: meant.length > 0 ? meant : undefined }
}

function nameOf({ details }: AskedThing, textOf: Spoken['textOf']): string {
  // The assertion rests on the rows: call this from a row with "name!", or `textOf` is given
  // undefined.
  return textOf(details.find(({ role }) => role === 'name')!)
}

/**
 * Filtering keeps the order of `ROWS`, on which `actionsFor` depends.
 */
const rowsFor = (kind: ThingKind, verb = '-') => ROWS[kind].filter(({ verbs }) => verbs.has(verb))

/** Whether a thing can have this detail beside such a verb. */
export function takes(kind: ThingKind, verb: string | undefined, detail: Role): boolean {
  // True if at least one row takes the detail. Needed details and the other details present aren't
  // considered, so `actionsFor` may still find nothing.
  return rowsFor(kind, verb).some(({ details }) => details.has(detail))
}

/**
 * Whether the verb makes sense with such a thing at all, whatever its details.
 */
export function canBe(kind: ThingKind, verb: string | undefined): boolean {
  return rowsFor(kind, verb).length > 0
}

/** What is to be done, or undefined if no row is for the thing with all of its details. */
export function actionsFor(thing: AskedThing, spoken: Spoken): readonly RequestedAction[] | undefined {
  const roles = new Set<string>(thing.details.map(({ role }) => role))
  // "place" and "old" are not read from the roles of words: one comes from the charts that are
  // meant, the other from the mark on a detail. An old number adds both "number" and "old", so a
  // row has to list the two.
  if (thing.charts) roles.add('place')
  if (thing.details.some(({ isOld }) => isOld)) roles.add('old')
  for (const { details, needed, act } of rowsFor(thing.kind, thing.verb)) {
    // A detail that the row doesn't know rules it out, so that no part of the request is silently
    // dropped. A place is let through everywhere, as it doesn't depend on the row.
    const isWhole = [...roles].every((role) => role === 'place' || details.has(role))
    if (!isWhole || !needed.every((role) => roles.has(role))) continue
    const done = act(thing, spoken)
    // An undefined result doesn't end the search: a later row with the same verb may still fit.
    if (done) return Array.isArray(done) ? done : [done as RequestedAction]
  }
  return undefined
}
