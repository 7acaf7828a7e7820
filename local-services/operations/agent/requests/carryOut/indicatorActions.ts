// Opens, sets, hides and removes the indicators of the charts.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { ABOUT_LAST, NO_INDICATORS, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { styledLineCount } from '#packages/core/agent/actions/indicatorSettings.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { Around, HandlersOf } from './ActionHandler.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type {
  ActionOf,
  IndicatorAction,
  Kept,
  Look,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import {
  hasPeriods,
  linesOf,
  nameOf,
  ofLines,
  periodsOf,
  shownOfType,
  styleOf,
  type ShownIndicator,
} from './shownIndicators.ts'

/**
 * Turns requests about indicators into calls of the chart tool, or says why one can't be carried
 * out. Averages of one type share an indicator with a list of periods, so a request for one
 * average becomes a change of that list or of single lines. Handlers look up what is shown, match
 * the named periods against it, and then configure, open or close. Those that remove or hide the
 * rest also look back at earlier actions of the same request, so the order of actions matters.
 */
export const INDICATOR_ACTIONS: HandlersOf<IndicatorAction> = {
  async addIndicator(answering, action, { actions, kept, asked }) {
    const { indicatorId, numbers = periodsReplaced(action, actions, asked), areWeeks, look, pane: panel } = action
    if (areWeeks && answering.reading.request.context?.interval !== '1w') return answering.say(REFUSALS.averageOfWeeks)
    // "Show only the RSI" keeps it out of sight of what hides the others.
    const isKept = kept.indicators.some((one) => one.indicatorId === indicatorId)
    // A kept indicator is looked up in the request as asked, any other in the present one of the
    // reading.
    const [shown] = isKept ? shownOfType(asked.indicators, indicatorId) : shownIndicators(answering, indicatorId)
    const periods = shown && periodsOf(shown)
    const isSeen = shown && shown.visible !== false
    // Without numbers, this holds even if the indicator isn't shown yet. With them, all of the
    // periods have to be there.
    const areThere = numbers.length === 0 || (periods && numbers.every((period) => periods.includes(period)))
    // Single lines can be hidden while the indicator itself is visible. Those are switched on
    // again instead of opening anything.
    const hidden = isSeen ? linesOf(shown, numbers).filter((line) => shown.lines?.[line] === false) : []
    if (areThere && hidden.length > 0) {
      return configure(answering, shown!, { style: { lineVisibility: ofLines(hidden, true) } })
    }
    // Everything asked for is in view already, and no look is wanted.
    if (isSeen && areThere && !look) return
    // Adding 20 to averages of 5, 10 and 30 gives 5, 10, 20, 30. The old periods have to be in the
    // list, since it is sent as a whole.
    const all = hasPeriods(indicatorId) ? inOrder([...(periods ?? []), ...numbers]) : numbers
    const params = areThere ? undefined : paramsOf(indicatorId, all)
    // Styles go by the place of a line, so they are worked out on the periods as they will be. In
    // 5, 10, 20, 30 the new 20 has place 2, and its color is sent as null, null, color.
    const after = {
      id: indicatorId,
      params: params ?? shown?.params ?? getIndicatorMeta(indicatorId)?.defaultParams ?? {},
    }
    const style = look && styleIn(answering, look, { ...after, colors: undefined }, numbers)
    await answering.use('set_chart_indicator', { op: 'open', indicatorId, params, style, panel })
  },

  async setIndicator(answering, { indicatorId, numbers: said = [], old = [], look, params: named }, { kept }) {
    const [shown, ...others] = shownIndicators(answering, indicatorId)
    const periods = shown && periodsOf(shown)
    // "All averages in red, except the 20"
    const spared = periodsKept(kept, indicatorId)
    // Numbers that were said outright win over the exceptions.
    const isForOthers = look && said.length === 0 && spared.length > 0
    const numbers = isForOthers ? (periods ?? []).filter((period) => !spared.includes(period)) : said
    // "Make the EMA thicker" opens none.
    if (others.length > 0 || (!shown && numbers.length === 0 && !named)) return answering.say(ABOUT_LAST.which)
    // A period that is to be replaced has to be among those shown.
    if (periods && !old.every((period) => periods.includes(period))) return answering.say(ABOUT_LAST.whichAverage)
    // "MA20 in red" is about that line.
    const isOfLines = look && periods && numbers.every((period) => periods.includes(period))
    // "Make the 250-day average blue" when there is none.
    if (look && periods && old.length === 0 && numbers.length === 1 && !isOfLines)
      return answering.say(ABOUT_LAST.whichAverage)
    // When the numbers only point at lines that are there, they choose what to style and must not
    // become new periods.
    const set = isOfLines ? [] : numbers
    // "The 20-day average to 30" leaves the others.
    const left = old.length > 0 ? (periods?.filter((period) => !old.includes(period)) ?? []) : []
    // Indicators without a list of periods have their old numbers looked up among the values of
    // their parameters.
    const replaced = shown && !periods && old.length > 0 ? replacedIn(shown, old, set) : undefined
    // With 5, 10, 20 shown, "20 to 30" leaves 5 and 10 and gives 5, 10, 30. Without old numbers
    // nothing is left over, and the new ones replace the whole list.
    const wanted = hasPeriods(indicatorId) ? inOrder([...left, ...set]) : set
    // Parameters given by name come last, so they win over a number that was matched to the same
    // name.
    const params = { ...(set.length > 0 && (replaced ?? paramsOf(indicatorId, wanted))), ...named }
    const isSet = Object.keys(params).length > 0
    const after = { id: indicatorId, params: isSet ? params : (shown?.params ?? {}), colors: shown?.colors }
    // If no new number was said, the old ones tell which lines get the look.
    const style = look && styleIn(answering, look, after, numbers.length > 0 ? numbers : old)
    if (!isSet && !style) return
    // One that the chart lacks is opened with the settings that were asked for.
    await answering.use('set_chart_indicator', {
      op: isSet && !shown ? 'open' : 'configure',
      indicatorId,
      ...(isSet && { params }),
      style,
    })
  },

  async removeIndicator(answering, { indicatorId, numbers = [], count = Infinity }) {
    for (const shown of shownIndicators(answering, indicatorId)) {
      const periods = periodsOf(shown)
      // More averages are shown than the request speaks of, so it is unclear which should go.
      if (periods && periods.length > count) return answering.say(ABOUT_LAST.whichAverage)
      const left = numbers.length > 0 ? (periods?.filter((period) => !numbers.includes(period)) ?? []) : []
      // Finds periods that aren't there: of 5, 10, 20 without 30, three are left, and 3 + 1 is
      // more than 3. Without 10 it is 2 + 1, which fits.
      if (periods && left.length + numbers.length > periods.length) return answering.say(ABOUT_LAST.whichAverage)
      await close(answering, shown, left)
    }
  },

  async hideIndicator(answering, { indicatorId, numbers = [], count = Infinity }, { kept }) {
    const spared = periodsKept(kept, indicatorId)
    for (const shown of shownIndicators(answering, indicatorId)) {
      const periods = periodsOf(shown)
      const others = spared.length > 0 ? periods?.filter((period) => !spared.includes(period)) : undefined
      const lines = linesOf(shown, others ?? numbers)
      const isOpen = (periods?.length ?? 0) > count
      if (lines.length === 0 || isOpen) return answering.say(ABOUT_LAST.whichAverage)
      // If all lines are meant, the indicator is hidden as a whole and the visibility of its
      // single lines stays untouched.
      const isWhole = lines.length === linesOf(shown).length
      await configure(
        answering,
        shown,
        isWhole ? { visible: false } : { style: { lineVisibility: ofLines(lines, false) } },
      )
    }
  },

  async removeIndicators(answering, action, around) {
    const { pane } = action
    const { active = [] } = answering.reading.request.indicators ?? {}
    // What earlier actions of this request have opened or set survives "remove the rest", like
    // what the user asked to keep.
    const kept = [...around.kept.indicators, ...justAdded(action, around)]
    // "All but the 50-day average" when there is none.
    const isThere = ({ indicatorId, numbers = [] }: Kept['indicators'][number]) => {
      return shownOfType(around.asked.indicators, indicatorId).some((shown) => {
        const periods = periodsOf(shown)
        return !periods || numbers.every((period) => periods.includes(period))
      })
    }
    const added = justAdded(action, around).map(({ indicatorId }) => indicatorId)
    // An indicator that this request itself adds need not have been there when the user asked.
    const missing = around.kept.indicators.find((one) => !isThere(one) && !added.includes(one.indicatorId))
    if (missing) return answering.say(missing.numbers ? ABOUT_LAST.whichAverage : ABOUT_LAST.which)
    if (kept.length === 0) {
      if (active.length === 0) return answering.say(NO_INDICATORS)
      // With nothing to keep and no pane named, one call clears everything. A pane needs the loop
      // below, which closes its indicators one by one.
      if (!pane) return answering.use('set_chart_indicator', { op: 'clear' })
    }
    for (const shown of inPane(active, pane)) {
      const own = kept.find(({ indicatorId }) => indicatorId === shown.id)
      // Kept without numbers means kept with all its averages. So does naming as many periods as
      // there are.
      const isWhole = own && (!own.numbers?.length || own.numbers.length === periodsOf(shown)?.length)
      // Of averages 5, 10, 20 with 20 kept, the list becomes 20 alone. An indicator that isn't
      // kept has nothing left and closes.
      if (!isWhole) await close(answering, shown, inOrder(own?.numbers ?? []))
    }
  },

  async hideIndicators(answering, action, around) {
    const { active = [] } = answering.reading.request.indicators ?? {}
    const added = justAdded(action, around).map(({ indicatorId }) => indicatorId)
    if (active.length === 0 && added.length === 0) return answering.say(NO_INDICATORS)
    // Leaves out what is hidden already and what earlier actions of this request have added or
    // set.
    const seen = inPane(active, action.pane).filter(({ id, visible }) => visible !== false && !added.includes(id ?? ''))
    for (const shown of seen) await configure(answering, shown, { visible: false })
  },

  async showIndicators(answering, { pane }) {
    const { active = [] } = answering.reading.request.indicators ?? {}
    if (active.length === 0) return answering.say(NO_INDICATORS)
    // A missing flag counts as visible. Lines that were hidden singly are not brought back here.
    const hidden = inPane(active, pane).filter(({ visible }) => visible === false)
    for (const shown of hidden) await configure(answering, shown, { visible: true })
  },

  runScript: (answering, { scriptId: script }) => answering.use('run_script', { script }),
}

/** "EMA instead of MA" has the periods of the averages that it replaces. */
function periodsReplaced(
  { indicatorId, quote }: ActionOf<'addIndicator'>,
  actions: readonly RequestedAction[],
  asked: TurnRequest,
) {
  // The same quote ties the removal to the addition, wherever the two stand in the list.
  const replaced = actions.find((action) => action.kind === 'removeIndicator' && action.quote === quote)
  const [shown] = replaced && 'indicatorId' in replaced ? shownOfType(asked.indicators, replaced.indicatorId!) : []
  // Periods carry over only if both types have them. Otherwise the list is empty, and the
  // indicator opens as if no numbers were said.
  return (hasPeriods(indicatorId) && shown && periodsOf(shown)) || []
}

function periodsKept({ indicators }: Kept, indicatorId: string): readonly number[] {
  return indicators.flatMap((one) => (one.indicatorId === indicatorId ? (one.numbers ?? []) : []))
}

/** "Add an EMA of 200, and remove the rest" */
function justAdded(action: RequestedAction, { actions }: Around): Kept['indicators'] {
  // Only actions before this one count. It is found by identity, so the caller has to pass the
  // very object from the list.
  const added = actions
    .slice(0, actions.indexOf(action))
    .filter((one) => one.kind === 'addIndicator' || one.kind === 'setIndicator')
  // "MA 20 blue, MA 60 orange, rest off" keeps both.
  return added.map(({ indicatorId }) => {
    // Each entry gets the numbers of all actions on its type, so a caller that stops at the first
    // match still sees them all.
    const numbers = added.flatMap((one) => (one.indicatorId === indicatorId ? (one.numbers ?? []) : []))
    return { indicatorId, numbers: numbers.length > 0 ? numbers : undefined }
  })
}

function shownIndicators({ reading }: Answering, type: string): ShownIndicator[] {
  return shownOfType(reading.request.indicators, type)
}

function inOrder(periods: readonly number[]): number[] {
  // Drops duplicates and sorts by value: 20, 5, 10, 20 becomes 5, 10, 20. Without the comparison
  // function, 10 would come before 5.
  return [...new Set(periods)].toSorted((one, other) => one - other)
}

function inPane(active: readonly ShownIndicator[], pane: ShownIndicator['panel'] | undefined): ShownIndicator[] {
  return active.filter(({ panel }) => pane === undefined || panel === pane)
}

/** As the indicator calls them, in their order: a MACD of 12, 26 and 9. */
function paramsOf(type: string, numbers: readonly number[]): Record<string, number | number[]> {
  // The order of the default parameters decides which number gets which name.
  const names = Object.keys(getIndicatorMeta(type)?.defaultParams ?? {})
  if (hasPeriods(type)) return { periods: [...numbers] }
  // The tool refuses a number that the indicator has no name for.
  return Object.fromEntries(numbers.map((number, place) => [names[place] ?? `number ${place + 1}`, number]))
}

/** "The 12 of the MACD to 8" */
function replacedIn({ params }: ShownIndicator, old: readonly number[], numbers: readonly number[]) {
  // Each parameter whose value is an old number takes the new number at the same place. The result
  // holds just the changed ones, and is undefined if none matched, so that the caller falls back
  // on the order of the parameters.
  const set = Object.entries(params).flatMap(([name, value]) => {
    const place = old.indexOf(Number(value))
    return place < 0 || numbers[place] === undefined ? [] : [[name, numbers[place]] as const]
  })
  return set.length > 0 ? Object.fromEntries(set) : undefined
}

/** Of the averages, only the first ones have a width. */
function styleIn(
  answering: Answering,
  look: Look,
  shown: Pick<ShownIndicator, 'id' | 'params' | 'colors'>,
  numbers: readonly number[],
): ReturnType<typeof styleOf> | undefined {
  const lines = linesOf(shown, numbers)
  // The count is of all lines, not just the chosen ones. With more lines than can have a width,
  // the width is dropped and the user is told, while color and line style still apply.
  const hasWidths = linesOf(shown).length <= styledLineCount(shown.id ?? '')
  const possible = hasWidths ? look : { ...look, lineWidth: undefined }
  if (look.lineWidth && !hasWidths) answering.tellLeftOut([`${look.lineWidth} px`])
  const style = lines.length > 0 ? styleOf(possible, lines, shown) : {}
  // Undefined instead of an empty style lets setIndicator see that there is nothing to send.
  return Object.keys(style).length > 0 ? style : undefined
}

/** With periods that are left, only the other averages go. */
async function close(answering: Answering, shown: ShownIndicator, left: readonly number[]): Promise<void> {
  const { indicators } = answering.reading.request
  const indicatorId = nameOf(shown, indicators)
  // An empty list of periods means closing, so callers pass one to remove the whole indicator.
  const args = left.length > 0 ? { op: 'configure' as const, params: { periods: [...left] } } : { op: 'close' as const }
  await answering.use('set_chart_indicator', { indicatorId, ...args })
}

async function configure(
  answering: Answering,
  shown: ShownIndicator,
  change: { visible: boolean } | { style: { lineVisibility: (boolean | null)[] } },
): Promise<void> {
  const indicatorId = nameOf(shown, answering.reading.request.indicators)
  await answering.use('set_chart_indicator', { op: 'configure', indicatorId, ...change })
}
