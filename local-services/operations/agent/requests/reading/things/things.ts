// What can be done with which thing. A new one is a row here, and its words are rows of the tables in `../words/`.
import type {
  ActionOf,
  DrawingsMeant,
  DrawingType,
  HowMany,
  Move,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { CHART_GRIDS, chartCountOf } from '#packages/core/agent/actions/ChartOp.ts'
import type { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { alertsIn } from './alertsAsked.ts'
import {
  detailsOf,
  instrumentsMeant,
  instrumentsOf,
  lookOf,
  numbersOf,
  ownerOf,
  oldNumbersOf,
  pricesOf,
  says,
  type AskedThing,
  type UnquotedAction,
  type Spoken,
} from './AskedThing.ts'
import { timeframeOf } from './timeframeOf.ts'
import {
  AVERAGES,
  LONGEST_AVERAGE,
  type Role,
  type ThingKind,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

interface Row {
  verbs: ReadonlySet<string>
  details: ReadonlySet<string>
  needed: readonly string[]
  act: (thing: AskedThing, spoken: Spoken) => UnquotedAction | readonly UnquotedAction[] | undefined
}

/**
 * The verbs, "-" for none, the details that may stand beside them, with "!" those that must, and what is done. "Old" are
 * details that tell what is there: the 14 of "from 14 to 9". Any detail that no row takes refuses the request.
 */
function row(verbs: string, details: string, act: Row['act']): Row {
  const listed = details.split(' ').filter(Boolean)
  return {
    verbs: new Set(verbs.split(' ')),
    details: new Set(listed.map((detail) => detail.replace('!', ''))),
    needed: listed.flatMap((detail) => (detail.endsWith('!') ? detail.slice(0, -1) : [])),
    act,
  }
}

const PUTS = 'add show open on'
const SHOWS = 'show open on see want'
const CHOOSES = `- set change move ${SHOWS}`
const DELETES = 'remove clear off cancel'
const TAKES = `${DELETES} hide without`

const ROWS: Record<ThingKind, readonly Row[]> = {
  timeframe: [
    // "Add the hourly chart next to this one"
    row('add create', 'period', (thing, { newChart }) => {
      return newChart ? { kind: 'timeframe', timeframe: timeframeOf(thing) } : undefined
    }),
    row(`${CHOOSES} start play`, 'beside period all both some it', (thing) => {
      // "Left BTC, right ETH, both 1h"
      const charts = says(thing, 'all') || says(thing, 'both') ? (['all'] as const) : thing.charts
      return { kind: 'timeframe', timeframe: timeframeOf(thing), ...(charts && { charts }) }
    }),
  ],
  type: [
    row(`${CHOOSES} add create`, 'newCharts!', ({ value }) => ({ kind: 'newCharts', chartType: chartTypeOf(value) })),
    row(`${CHOOSES} add create`, 'number!', (thing) => {
      const [size, ...others] = numbersOf(thing) ?? []
      return thing.value === 'renko' && size !== undefined && others.length === 0
        ? { kind: 'type', chartType: 'renko', settings: { renkoBrickSizeMode: 'fixed', renkoFixedBrickSize: size } }
        : undefined
    }),
    row(`${CHOOSES} add create draw`, '', ({ value, verb }) => {
      // "From this candle on" asks for no candles, and "so that I see the candles" neither.
      const isAsked = value !== 'candles' || ['set', 'change', 'show', 'want'].includes(verb ?? '')
      return isAsked ? { kind: 'type', chartType: chartTypeOf(value) } : undefined
    }),
  ],
  scale: [
    row(`${CHOOSES} add create`, '', ({ value }) => ({ kind: 'scale', scale: value as 'linear' | 'log' | 'percent' })),
    row(TAKES, '', ({ value }) => (value === 'linear' ? undefined : { kind: 'scale', scale: 'linear' })),
  ],
  theme: [row(`${CHOOSES} add`, '', ({ value }) => ({ kind: 'theme', brightness: value as 'dark' | 'light' }))],
  colors: [
    row(CHOOSES, 'direction look', ({ value }) => {
      return { kind: 'priceColors', colors: value as 'red_up' | 'green_up' | 'swapped' }
    }),
  ],
  direction: [
    row('- set change show see want', 'look!', (thing) => {
      const { color } = lookOf(thing) ?? {}
      return color ? { kind: 'priceColors', colors: { [thing.value]: color } } : undefined
    }),
  ],
  grid: [
    row(`${CHOOSES} add create`, 'beside', (thing, { chartCount }) => {
      // "Next to this one" is the other chart, if there is one.
      if (thing.value === 'next') return chartCount > 1 ? [] : { kind: 'addChart' }
      const grid = gridOf(thing)
      const isMore = thing.value === 'more' || (grid === '1x1' && ['add', 'open', 'create'].includes(thing.verb ?? ''))
      return isMore ? { kind: 'addChart' } : grid && { kind: 'grid', grid }
    }),
  ],
  chart: [
    row('clear', '', () => ({ kind: 'removeIndicators' })),
    row('clear', 'all!', () => [{ kind: 'removeIndicators' }, { kind: 'removeDrawings', howMany: 'all' }]),
    row('remove off cancel hide exit', 'place!', () => ({ kind: 'closeCharts' })),
    row('only', 'place!', () => ({ kind: 'keepCharts' })),
    // "Remove everything"
    row('remove', 'all!', (thing) => {
      const isWhole = detailsOf(thing, 'all').some(({ value }) => value === 'everything')
      return isWhole ? [{ kind: 'removeIndicators' }, { kind: 'removeDrawings', howMany: 'all' }] : undefined
    }),
  ],
  view: [
    row('- set change see show move', 'it degree', ({ value }) => {
      return { kind: 'view', view: value as 'in' | 'out' | 'newest' }
    }),
    // "Zoom in on the last 30 candles"
    row('- set change see show', 'bars! last', (thing) => {
      const { number } = detailsOf(thing, 'bars')[0]!
      return number === undefined ? undefined : { kind: 'view', view: { lastBars: number } }
    }),
    // "Zoom in on last month"
    row('- set change see show move', 'days! clock', (thing, { textOf }) => {
      const days = detailsOf(thing, 'days')[0]!
      const shown: UnquotedAction = { kind: 'view', view: { days: textOf(days) } }
      // "Go to February and zoom in" changes the view twice.
      const isTwice = thing.verb === 'change' && days.start < thing.start
      return isTwice ? [shown, { kind: 'view', view: thing.value as 'in' | 'out' | 'newest' }] : shown
    }),
  ],
  volume: [
    row(`${PUTS} want`, 'it pane', () => ({ kind: 'volume', isShown: true })),
    row(TAKES, 'it', () => ({ kind: 'volume', isShown: false })),
  ],
  switch: [
    row(`${PUTS} want draw`, 'it', ({ value }) => ({ kind: 'display', name: value as DisplaySwitch, isShown: true })),
    row(TAKES, 'it', ({ value }) => ({ kind: 'display', name: value as DisplaySwitch, isShown: false })),
    // "Flip the chart upside down"
    row('- change set', '', ({ value }) => {
      return value === 'invertScale' ? { kind: 'display', name: value, isShown: true } : undefined
    }),
  ],
  panel: [
    row(`${PUTS} see want change`, 'it', ({ value, charts }) => (charts ? undefined : { kind: 'panel', panel: value })),
  ],
  analysis: [
    row(`${PUTS} want draw start change`, '', ({ value }) => ({
      kind: 'analysis',
      analysis: analysisOf(value),
      isShown: true,
    })),
    row(`${TAKES} exit`, '', ({ value }) => ({ kind: 'analysis', analysis: analysisOf(value), isShown: false })),
  ],
  // Of a part that is to be seen, such as the phases, the whole analysis is opened.
  analysisPart: [
    row(`${PUTS} want draw`, 'analysis', ({ value }) => ({
      kind: 'analysis',
      analysis: analysisOf(value),
      isShown: true,
    })),
  ],
  instrument: [
    row('- show open see set change on want', 'beside it both', showInstrument),
    // AAPL不看了，从自选里去掉
    row('off hide', '', () => []),
    row('add set move', 'into!', ({ value }, { group }) => ({ kind: 'watch', instrumentIds: [value], group })),
    row('add', 'place!', showInstrument),
    row('add', 'beside!', showInstrument),
    row('add', '', (thing, spoken) => {
      if (spoken.newChart) return showInstrument(thing)
      return { kind: 'watch', instrumentIds: [thing.value], group: spoken.newGroup }
    }),
  ],
  indicator: [
    row(CHOOSES, 'number length old look! period all both it some', setIndicator),
    row('- set change', 'param! number! period it', setParam),
    row('set change', 'number length old period all both it', setIndicator),
    row('-', 'period! number!', setIndicator),
    row(
      `${PUTS} draw overlay want see`,
      'number length weeks look period pane some it param all both into',
      addIndicator,
    ),
    row(`${DELETES} without`, 'number length all both it one', (thing) => ({
      kind: 'removeIndicator',
      ...linesMeant(thing),
    })),
    // "Undo the RSI you added"
    row('undo', 'agents!', ({ value }) => ({ kind: 'removeIndicator', indicatorId: value })),
    row('hide', 'number length all both it one', (thing) => ({ kind: 'hideIndicator', ...linesMeant(thing) })),
  ],
  indicators: [
    row(`${DELETES} without`, 'all both pane rest', (thing) => ({ kind: 'removeIndicators', pane: paneOf(thing) })),
    row('hide', 'all both pane rest', (thing) => ({ kind: 'hideIndicators', pane: paneOf(thing) })),
    row('show on resume', 'all both pane rest', (thing) => ({ kind: 'showIndicators', pane: paneOf(thing) })),
  ],
  script: [row(`- ${PUTS} start want`, 'it', ({ value }) => ({ kind: 'runScript', scriptId: value }))],
  // By then, it stands for all others of the sorts that were named.
  rest: [row(`${TAKES} pause resume show keep`, 'all both', () => undefined)],
  drawing: [
    row('- set change', 'look! all both number old it some agents', (thing) => {
      // "A red line at 2100" is a new one.
      const isNew =
        thing.verb === undefined && says(thing, 'number') && detailsOf(thing, 'look')[0]!.start < thing.start
      if (isNew) return undefined
      const look = lookOf(thing)!
      // "Set the 2000 line to 2010 and color it green"
      const moved = oldNumbersOf(thing) && numbersOf(thing) && moveDrawing(thing)
      if (moved) return [moved, { kind: 'setDrawings', look, price: numbersOf(thing)![0] }]
      return drawingsMeant(thing).map((meant) => ({ kind: 'setDrawings', look, ...meant }))
    }),
    row('move change', 'number! old it some purpose all both agents', moveDrawing),
    row('set', 'number! old! it some purpose agents', moveDrawing),
    row('raise lower', 'number percent old it some purpose all both agents', shiftDrawing),
    row(
      '- draw create add see want',
      'number days field latest look name some levels purpose between agents',
      drawAsked,
    ),
    row('show open on see', 'all both it agents', (thing) => {
      return drawingsMeant(thing).map((meant) => ({ kind: 'showDrawings', ...meant }))
    }),
    row('remove clear cancel', 'number all both it some agents', (thing) => {
      return drawingsMeant(thing).map((meant) => ({ kind: 'removeDrawings', ...meant }))
    }),
    row('hide off without', 'number all both it some agents', (thing) => {
      return drawingsMeant(thing).map((meant) => ({ kind: 'hideDrawings', ...meant }))
    }),
  ],
  drawings: [
    row('- set change', 'look! all both it', (thing) => ({
      kind: 'setDrawings',
      look: lookOf(thing)!,
      howMany: 'all',
    })),
    row('move change', 'number! old it', moveDrawing),
    row('remove clear cancel', 'all both it rest agents one', (thing) => ({
      kind: 'removeDrawings',
      howMany: howManyDrawn(thing),
      ...whoseOf(thing),
    })),
    row('hide off without', 'all both it rest one', (thing) => ({
      kind: 'hideDrawings',
      howMany: howManyDrawn(thing),
    })),
    row('show open on see', 'all both it rest', () => ({ kind: 'showDrawings', howMany: 'all' })),
  ],
  levels: [
    row('move change', 'number! old it', moveDrawing),
    row(`${PUTS} draw create set want`, 'number! look some', (thing) => {
      return { kind: 'draw', type: 'horizontalLine', prices: numbersOf(thing), look: lookOf(thing) }
    }),
    row(`${PUTS} draw want see create set`, 'levels all both it some last', (thing) => {
      const isOne = thing.value !== '.' && !says(thing, 'levels')
      return { kind: 'drawLevels', side: isOne ? (thing.value as 'support' | 'resistance') : undefined }
    }),
  ],
  alerts: [
    row('change move set', 'number! old instrument it indicator all both some', (thing, spoken) => {
      const [to, ...others] = numbersOf(thing) ?? []
      const old = oldNumbersOf(thing)
      // "Set an alert at 2200" is a new one.
      const isThere = thing.verb !== 'set' || says(thing, 'it') || old !== undefined
      return to !== undefined && others.length === 0 && isThere
        ? { kind: 'moveAlert', to, ...alertsMeant(thing, spoken), prices: old }
        : undefined
    }),
    row(
      `- alert set create draw want ${PUTS}`,
      'number percent instrument relation sign indicator timeframe band field days latest levels when it some purpose repeat once',
      alertsIn,
    ),
    row('raise lower', 'number percent old instrument it indicator all both', (thing, spoken) => {
      const to = shiftOf(thing)
      return to === undefined
        ? undefined
        : { kind: 'moveAlert', to, ...alertsMeant(thing, spoken), prices: oldNumbersOf(thing) }
    }),
    row('pause off hide exit', 'instrument number all both it rest indicator', (thing, spoken) => {
      return { kind: 'pauseAlerts', ...alertsMeant(thing, spoken) }
    }),
    row('resume on start play', 'instrument number all both it rest indicator', (thing, spoken) => {
      return { kind: 'resumeAlerts', ...alertsMeant(thing, spoken) }
    }),
    row('remove cancel clear', 'instrument number all both it rest indicator some', (thing, spoken) => {
      return { kind: 'removeAlerts', ...alertsMeant(thing, spoken) }
    }),
    row('show see open', 'all', () => ({ kind: 'panel', panel: 'alerts' })),
  ],
  watchlist: [
    row('add set move follow guard', 'instrument it into all both', watch),
    row('-', 'instrument! it', watch),
    row('-', 'it!', watch),
    row('remove off cancel unfollow', 'instrument it', (thing, spoken) => {
      // "Close the watchlist" is about the panel.
      if (thing.verb === 'off' && !says(thing, 'instrument') && !says(thing, 'it')) return undefined
      return { kind: 'unwatch', instrumentIds: instrumentsMeant(thing, spoken) }
    }),
    row('clear', 'all', () => ({ kind: 'clearWatchlist' })),
    row('remove', 'all!', () => ({ kind: 'clearWatchlist' })),
    row('- show open see on', '', (thing, { instrumentIds }) => {
      // "Add BTC, to my watchlist" doesn't open it.
      const isGoal = thing.verb === undefined && thing.start > 0 && instrumentIds.length > 0
      return isGoal ? undefined : { kind: 'panel', panel: 'watchlist' }
    }),
  ],
  position: [
    row('set change move add pin', 'position instrument watchlist it', (thing, spoken) => {
      // "Move this chart to the top" is about no list.
      if (thing.charts && thing.verb === 'move') return undefined
      const instrumentIds = instrumentsMeant(thing, spoken)
      const reorder: UnquotedAction = { kind: 'reorder', position: thing.value as 'first' | 'last', instrumentIds }
      const isNew = thing.verb === 'add' && says(thing, 'watchlist')
      return isNew ? [{ kind: 'watch', instrumentIds }, reorder] : reorder
    }),
  ],
  group: [
    row('- add set move', 'name! old instrument it watchlist', (thing, spoken) => {
      // "A group called ETFs with SPY, and put AAPL in Tech" is about two.
      if (detailsOf(thing, 'name').length > 1) return undefined
      // "Add it to Tech" and "add to the Tech group" are about one that is there, and "add a group called Chips" about a new one.
      const isNamed = says(thing, 'instrument') || says(thing, 'it')
      const isThere =
        isNamed || thing.verb === 'move' || (thing.verb !== undefined && detailsOf(thing, 'name')[0]?.value)
      return isThere
        ? { kind: 'watch', group: nameOf(thing, spoken), instrumentIds: instrumentsMeant(thing, spoken) }
        : undefined
    }),
    row('- create add open on want', 'name! watchlist some', (thing, spoken) => {
      // "New group: Chips"
      const isNew = thing.verb !== undefined || thing.value === 'new'
      // 建两个组，股票和币 names two, and one of them is no name that anybody knows.
      const areMore = detailsOf(thing, 'some').some(({ value }) => value === 'several')
      const isWhole = !areMore || detailsOf(thing, 'name').length > 1
      return isNew && isWhole
        ? detailsOf(thing, 'name').map((name) => ({ kind: 'createGroup', group: spoken.textOf(name) }))
        : undefined
    }),
    row('rename change', 'name! old watchlist it', (thing, { textOf }) => {
      const names = thing.details.filter(({ role }) => role === 'name').map(textOf)
      // With only one, it is the new one.
      const [name, group = '', ...others] = names.toReversed()
      return name && others.length === 0 ? { kind: 'renameGroup', group, name } : undefined
    }),
    row('remove', 'name! instrument! watchlist', takeOut),
    row('remove', 'name! it! watchlist', takeOut),
    row('clear', 'name! watchlist', (thing, spoken) => ({ kind: 'clearGroup', group: nameOf(thing, spoken) })),
    row('remove cancel', 'name! watchlist it', (thing, spoken) => {
      return { kind: 'deleteGroup', group: nameOf(thing, spoken) }
    }),
    row('remove cancel', 'it!', (thing, spoken) => {
      const { group } = spoken
      if (group === undefined) return undefined
      // "Take it out of the group"
      const isListed = detailsOf(thing, 'it').some(({ value }) => value === 'listed')
      return isListed
        ? { kind: 'unwatch', instrumentIds: instrumentsMeant(thing, spoken), group }
        : { kind: 'deleteGroup', group }
    }),
    row('remove cancel clear', 'all!', () => ({ kind: 'deleteGroups' })),
  ],
  replay: [
    // "Back to live"
    row('change exit open', '', ({ value }) => (value === 'live' ? { kind: 'exitReplay' } : undefined)),
    row('play resume', '', () => ({ kind: 'playReplay' })),
    row(`- start add create ${SHOWS} change play`, 'days clock', (thing, { textOf }) => {
      if (thing.value === 'live') return undefined
      return { kind: 'startReplay', days: detailsOf(thing, 'days').map(textOf)[0] }
    }),
    row('pause', '', () => ({ kind: 'pauseReplay' })),
    row('exit off cancel', '', () => ({ kind: 'exitReplay' })),
    row('step move', 'bars', (thing) => ({ kind: 'stepReplay', steps: detailsOf(thing, 'bars')[0]?.number ?? 1 })),
    row('- set change play see', 'degree!', (thing) => {
      return { kind: 'replaySpeed', speed: detailsOf(thing, 'degree')[0]!.value as 'faster' | 'slower' }
    }),
  ],
  speed: [
    row('raise lower', '', ({ number, verb }) => {
      return { kind: 'replaySpeed', speed: number ?? (verb === 'raise' ? 'faster' : 'slower') }
    }),
    row('- set change', 'number degree replay', (thing) => {
      const [[number], [degree]] = [numbersOf(thing) ?? [], detailsOf(thing, 'degree')]
      const speed = number ?? thing.number ?? (degree?.value as 'faster' | 'slower' | undefined)
      return speed === undefined ? undefined : { kind: 'replaySpeed', speed }
    }),
  ],
  nextBar: [row('- show see step', 'replay', () => ({ kind: 'stepReplay', steps: 1 }))],
  undo: [
    // "Cancel that" behind an answer that has changed nothing
    row('cancel', 'it', ({ value }) => ({ kind: 'undo', of: value === '.' ? 'lastAnswer' : undefined })),
    row('- set change add show want undo restore', '', ({ value }) => {
      return value === 'look' ? { kind: 'undo', of: 'look' } : undefined
    }),
    row('redo', '', () => ({ kind: 'redo' })),
    // "Undo the theme"
    row('undo', 'word!', (thing) => {
      const of = ({ background: 'theme', color: 'look' } as const)[detailsOf(thing, 'word')[0]!.value]
      return of && { kind: 'undo', of }
    }),
    row('undo restore remove change', 'it all both', (thing) => {
      return { kind: 'undo', howMany: says(thing, 'all') || thing.value === 'all' ? 'all' : undefined }
    }),
  ],
  days: [
    row('see show change move set want', 'last all clock', (thing, { textOf }) => {
      return { kind: 'view', view: { days: textOf(thing) } }
    }),
  ],
  bars: [
    row('- see show change want', 'last!', ({ number }) => {
      return number === undefined ? undefined : { kind: 'view', view: { lastBars: number } }
    }),
  ],
}

type DisplaySwitch = (typeof DISPLAY_SWITCHES)[number] | 'showDragonMarks'

const chartTypeOf = (value: string) => (value === 'candles' ? 'candle' : value === 'bars' ? 'ohlc' : value) as ChartType
const analysisOf = (value: string) => value as AdvancedIndicatorType

function gridOf({ value, number }: AskedThing): (typeof CHART_GRIDS)[number] | undefined {
  return CHART_GRIDS.find((grid) => (value === '#charts' ? chartCountOf(grid) === number : grid === value))
}

function paneOf(thing: AskedThing): 'main' | 'sub' | undefined {
  const [pane] = detailsOf(thing, 'pane')
  return pane && (pane.value === 'main' ? 'main' : 'sub')
}

function showInstrument({ value }: AskedThing): UnquotedAction {
  return { kind: 'show', instrumentId: value }
}

/** "3 averages" tells how many. */
const SHORTEST_AVERAGE = 5

function addIndicator(thing: AskedThing): UnquotedAction | readonly UnquotedAction[] | undefined {
  const { value: indicatorId } = thing
  // "A red average" doesn't say which one, and "an average line at 2000" is none.
  const periods = AVERAGES.has(indicatorId) ? (numbersOf(thing) ?? []) : undefined
  const isOpen = periods?.length === 0 && says(thing, 'look')
  // "Add 2 averages"
  const areCounted = thing.isPlural && periods?.length === 1 && periods[0]! < SHORTEST_AVERAGE
  if (isOpen || areCounted || periods?.some((period) => period > LONGEST_AVERAGE)) return undefined
  if (!says(thing, 'param'))
    return {
      kind: 'addIndicator',
      indicatorId,
      numbers: numbersOf(thing),
      areWeeks: says(thing, 'weeks') || undefined,
      look: lookOf(thing),
      pane: paneOf(thing),
    }
  const set = setParam(thing)
  return set && [{ kind: 'addIndicator', indicatorId }, set]
}

/** "The 20-day average", "an average", "both averages" */
function linesMeant(thing: AskedThing): Pick<ActionOf<'removeIndicator'>, 'indicatorId' | 'numbers' | 'count'> {
  const numbers = numbersOf(thing)
  const count = says(thing, 'one') ? 1 : says(thing, 'both') ? 2 : undefined
  return { indicatorId: thing.value, numbers, count: numbers ? undefined : count }
}

/** "Bollinger bands with 2.5 standard deviations" */
function setParam(thing: AskedThing): UnquotedAction | undefined {
  const [param] = detailsOf(thing, 'param')
  const [value = param?.number, ...others] = numbersOf(thing) ?? []
  return param && value !== undefined && others.length === 0
    ? { kind: 'setIndicator', indicatorId: thing.value, params: { [param.value]: value } }
    : undefined
}

function setIndicator(thing: AskedThing): UnquotedAction | undefined {
  const [numbers, look] = [numbersOf(thing), lookOf(thing)]
  // 이평선 20만 may mean "only 20", and nobody wants an average of 200,000 days.
  if (AVERAGES.has(thing.value) && numbers?.some((number) => number > LONGEST_AVERAGE)) return undefined
  // "That average" is one of several, and only its period tells which.
  if (says(thing, 'some') && !oldNumbersOf(thing)) return undefined
  return numbers || look
    ? { kind: 'setIndicator', indicatorId: thing.value, numbers, old: oldNumbersOf(thing), look }
    : undefined
}

const DRAWN: Record<string, DrawingType> = {
  line: 'horizontalLine',
  horizontalLine: 'horizontalLine',
  trendLine: 'trendLine',
  rectangle: 'rectangle',
  fibonacci: 'fibonacci',
}

function drawAsked(thing: AskedThing, spoken: Spoken): UnquotedAction | UnquotedAction[] | undefined {
  const isZone = says(thing, 'between')
  // "Mark 1880 to 1920" is about all that lies between, and "a line from 1880 to 1920" is no horizontal one.
  const type = isZone && thing.start < 0 ? 'rectangle' : DRAWN[thing.value]
  if (!type || (isZone && type === 'horizontalLine')) return undefined
  const isSlanted = type === 'trendLine' || type === 'fibonacci'
  // "The levels from the low to the high" begin and end there, and else find their own.
  const prices = isSlanted ? pricesOf(thing, { ...spoken, price: undefined }) : pricesOf(thing, spoken)
  const isWhole =
    type === 'horizontalLine' ? prices.length > 0 : prices.length === 2 || (isSlanted && prices.length === 0)
  // No line begins or ends on some day: "a trend line since February", "a line at 1900 for the last three months".
  const isForDays = says(thing, 'days') && prices.every((price) => typeof price === 'number')
  if (!isWhole || isForDays) return undefined
  const labels = detailsOf(thing, 'name').map(spoken.textOf)
  const look = lookOf(thing)
  // "One at 1900 called Stop and one at 2100 called Target"
  if (labels.length > 1)
    return labels.length === prices.length
      ? prices.map((price, at) => ({ kind: 'draw', type, prices: [price], look, label: labels[at]! }))
      : undefined
  return { kind: 'draw', type, prices: prices.length > 0 ? prices : undefined, look, label: labels[0] }
}

function moveDrawing(thing: AskedThing): UnquotedAction | undefined {
  const [to, ...others] = numbersOf(thing) ?? []
  // "Change the 2000 line" doesn't say to what.
  if (thing.verb === 'change' && thing.start > (detailsOf(thing, 'number')[0]?.start ?? Infinity)) return undefined
  const type = thing.kind === 'drawing' ? drawingTypeOf(thing.value) : undefined
  const isLine = type === undefined || type === 'horizontalLine'
  return isLine && to !== undefined && others.length === 0
    ? { kind: 'moveDrawing', to, type, price: oldNumbersOf(thing)?.[0], howMany: howManyOf(thing), ...whoseOf(thing) }
    : undefined
}

/** "Move the line up 20", "raise it by 2%" */
function shiftDrawing(thing: AskedThing): UnquotedAction | undefined {
  const to = shiftOf(thing)
  const type = drawingTypeOf(thing.value)
  const isLine = type === undefined || type === 'horizontalLine'
  return isLine && to
    ? { kind: 'moveDrawing', to, type, price: oldNumbersOf(thing)?.[0], howMany: howManyOf(thing), ...whoseOf(thing) }
    : undefined
}

function shiftOf(thing: AskedThing): Move | undefined {
  const sign = thing.verb === 'raise' ? 1 : -1
  const [[by], [percent]] = [numbersOf(thing) ?? [], detailsOf(thing, 'percent')]
  if (percent) return by === undefined ? { percent: percent.number! * sign } : undefined
  return by === undefined ? undefined : { by: by * sign }
}

/** As the workspace calls them. */
const drawingTypeOf = (value: string) =>
  value === 'line' ? undefined : value === 'fibonacci' ? 'fibRetracement' : value

/** One for each price: "the lines at 2000 and 2100". */
function drawingsMeant(thing: AskedThing): DrawingsMeant[] {
  const meant = { type: drawingTypeOf(thing.value), howMany: howManyOf(thing), ...whoseOf(thing) }
  const prices = oldNumbersOf(thing) ?? numbersOf(thing)
  return prices ? prices.map((price) => ({ ...meant, price })) : [meant]
}

/** "Your marks", "the lines you drew" */
function whoseOf(thing: AskedThing): Pick<DrawingsMeant, 'whose'> {
  return says(thing, 'agents') ? { whose: 'agent' } : {}
}

const ANY_ALERTS = new Set(['.', 'one'])

function alertsMeant(thing: AskedThing, spoken: Spoken) {
  // Chosen behind "@".
  if (!ANY_ALERTS.has(thing.value)) return { alertIds: [thing.value] }
  return {
    instrumentIds: instrumentsOf(thing) ?? ownerOf(thing, spoken),
    prices: numbersOf(thing),
    indicatorId: detailsOf(thing, 'indicator')[0]?.value,
    howMany: howManyOf(thing),
  }
}

/** "Delete the alert" is one, "delete my alerts" are all, and 删掉提醒 can be either. */
function howManyOf(thing: AskedThing): HowMany {
  // "One of the alerts"
  if (says(thing, 'some')) return undefined
  const isThem = detailsOf(thing, 'it').some(({ value }) => value === 'them')
  if (isThem || says(thing, 'all') || says(thing, 'both') || thing.isPlural || thing.verb === 'clear') return 'all'
  return detailsOf(thing, 'it').some(({ value }) => value === '.') || thing.value === 'one' ? 'one' : undefined
}

/** 画的那条 is one, and "my drawings" are all. */
function howManyDrawn(thing: AskedThing): HowMany {
  if (says(thing, 'one')) return undefined
  return thing.isPlural || says(thing, 'all') || !says(thing, 'it') ? 'all' : 'one'
}

function takeOut(thing: AskedThing, spoken: Spoken): UnquotedAction {
  return { kind: 'unwatch', instrumentIds: instrumentsMeant(thing, spoken), group: nameOf(thing, spoken) }
}

function watch(thing: AskedThing, spoken: Spoken): UnquotedAction | undefined {
  const areSeveral =
    says(thing, 'all') || says(thing, 'both') || detailsOf(thing, 'it').some(({ value }) => value === 'them')
  if (areSeveral && (instrumentsMeant(thing, spoken)?.length ?? 1) < 2) return undefined
  const group = says(thing, 'into') ? spoken.group : undefined
  return { kind: 'watch', instrumentIds: instrumentsMeant(thing, spoken), group }
}

function nameOf({ details }: AskedThing, { textOf }: Spoken): string {
  return textOf(details.find(({ role }) => role === 'name')!)
}

const rowsFor = (kind: ThingKind, verb = '-') => ROWS[kind].filter(({ verbs }) => verbs.has(verb))

/** Whether a thing can have this detail beside such a verb. */
export function takes(kind: ThingKind, verb: string | undefined, detail: Role): boolean {
  return rowsFor(kind, verb).some(({ details }) => details.has(detail))
}

export function canBe(kind: ThingKind, verb: string | undefined): boolean {
  return rowsFor(kind, verb).length > 0
}

const ORDINALS = new Set(['first', 'second', 'last'])

const OF_NEW_CHART = new Set<RequestedAction['kind']>(['show', 'timeframe', 'type', 'addIndicator'])

/** What is to be done, or undefined if no row is for the thing with all of its details. */
export function actionsFor(thing: AskedThing, spoken: Spoken): readonly RequestedAction[] | undefined {
  const { quote, charts, details: said } = thing
  const roles = new Set<string>(said.map(({ role }) => role))
  // Of several lines, "the red one" can't be told from the others.
  for (const { role, isOld } of said) if (isOld) roles.add(role === 'look' ? 'oldLook' : 'old')
  if (charts) roles.add('place')
  // Nobody can tell which of those in the workspace is "the second alert".
  if (said.some(({ role, value }) => role === 'some' && ORDINALS.has(value))) return undefined
  // Several colors are for several lines.
  if (detailsOf(thing, 'look').length > 0 && !lookOf(thing)) return undefined
  for (const { details, needed, act } of rowsFor(thing.kind, thing.verb)) {
    const isWhole = [...roles].every((role) => role === 'place' || details.has(role))
    if (!isWhole || !needed.every((role) => roles.has(role))) continue
    const done = act(thing, spoken)
    if (!done) continue
    return [done].flat().map((one) => {
      // "Split the screen, gold on the right"
      if (one.kind === 'grid' || one.kind === 'addChart') return { quote, ...one } as RequestedAction
      // What follows "add a chart" is for that one.
      const its = charts ?? (spoken.newChart && OF_NEW_CHART.has(one.kind) ? [spoken.newChart] : undefined)
      return { quote, ...(its && { charts: its }), ...one } as RequestedAction
    })
  }
  return undefined
}
